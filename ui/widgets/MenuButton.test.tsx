// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Info } from 'lucide-react'
import { afterEach, expect, test } from 'vitest'
import { MenuButton, MenuItem, placeMenu } from './MenuButton'

afterEach(cleanup)

test.each([
  ['above when there is room', { left: 12, top: 500, bottom: 540 }, { left: 12, top: 192 }],
  ['below near the top', { left: 0, top: 40, bottom: 80 }, { left: 8, top: 88 }],
  ['inside the window when neither fits', { left: 900, top: 300, bottom: 340 }, { left: 752, top: 332 }],
])('the menu opens %s', (_, anchor, place) => {
  expect(placeMenu(anchor, { width: 200, height: 300 }, { width: 960, height: 640 })).toEqual(place)
})

test('arrows wrap and skip disabled items; Escape and a choice return the focus', async () => {
  const chosen: string[] = []
  const items = ['One', 'Two', 'Three'].map((name) => (
    <MenuItem key={name} icon={Info} disabled={name === 'Two'} onClick={() => chosen.push(name)}>
      {name}
    </MenuItem>
  ))
  render(<MenuButton menu={items}>Open</MenuButton>)
  const focusAfter = async (keys: string) => {
    await userEvent.keyboard(keys)
    return document.activeElement?.textContent
  }
  expect(await focusAfter('{Tab}{ArrowUp}')).toBe('Three')
  expect(await focusAfter('{ArrowUp}')).toBe('One')
  expect(await focusAfter('{End}{ArrowDown}')).toBe('One')
  expect(await focusAfter('{Escape}')).toBe('Open')
  expect(await focusAfter('{Enter}{ArrowDown}{Enter}')).toBe('Open')
  expect(chosen).toEqual(['Three'])

  await userEvent.keyboard('{ArrowDown}')
  await userEvent.click(document.body)
  expect(screen.queryByRole('menu')).toBeNull()
})
