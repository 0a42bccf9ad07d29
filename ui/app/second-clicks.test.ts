// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { ignoreSecondClicks } from './second-clicks'

document.body.innerHTML = '<main></main><i class="wizard"></i><dialog></dialog><dialog id="next"></dialog>'
ignoreSecondClicks()

let start = 0
beforeEach(() => {
  start += 10_000
})

/** Returns whether the click reaches its target. */
const click = (selector: string, at: number, screenX = 100, detail = 1): boolean => {
  const event = new MouseEvent('click', { bubbles: true, cancelable: true, screenX, detail })
  Object.defineProperty(event, 'timeStamp', { value: start + at })
  let isReached = false
  const target = document.querySelector(selector)
  target?.addEventListener('click', () => (isReached = true), { once: true })
  target?.dispatchEvent(event)
  expect(event.defaultPrevented).toBe(!isReached)
  return isReached
}

test.each([
  ['.wizard', '.wizard', 600, 3, false],
  ['main', 'dialog', 200, 0, false],
  ['dialog', '#next', 200, 0, false],
  ['dialog', 'main', 200, 0, false],
  ['main', 'main', 100, 0, true],
  ['dialog', 'dialog', 100, 0, true],
  ['dialog', '#next', 1000, 0, true],
  ['main', 'dialog', 300, 60, true],
])(
  'after a click on %s, one on %s, %i ms later and %i px away, counts: %s',
  (first, second, pause, distance, counts) => {
    expect(click(first, 0)).toBe(true)
    expect(click(second, pause, 100 + distance)).toBe(counts)
  },
)

test('steady clicks through the wizard get on, and the keyboard is never held up', () => {
  expect([0, 500, 1000, 1500].map((at) => click('.wizard', at))).toEqual([true, false, true, false])
  expect(click('.wizard', 1600, 100, 0)).toBe(true)
})
