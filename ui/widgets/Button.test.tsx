// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Button } from './Button'

test('a disabled button stays focusable, but neither acts nor submits', () => {
  const act = vi.fn()
  render(
    <form onSubmit={act}>
      <Button type="submit" disabled onClick={act} />
    </form>,
  )
  const button = screen.getByRole('button')
  button.focus()
  fireEvent.click(button)
  expect(document.activeElement).toBe(button)
  expect(button.getAttribute('aria-disabled')).toBe('true')
  expect(act).not.toHaveBeenCalled()
})
