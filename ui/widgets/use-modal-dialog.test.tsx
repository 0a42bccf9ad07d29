// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useModalDialog } from './use-modal-dialog'

const Question = ({ open, onClose }: { open: boolean; onClose: () => void }) => {
  const { dialog, answer } = useModalDialog({ open, onClose })
  return (
    <>
      <h1 tabIndex={-1}>Titre</h1>
      <dialog ref={dialog}>
        <button type="button" onClick={() => answer(onClose)}>
          Annuler
        </button>
      </dialog>
    </>
  )
}

afterEach(cleanup)

test('a dialog is answered once for each opening, and restores the focus', () => {
  const onClose = vi.fn()
  const opener = document.body.appendChild(document.createElement('button'))
  const { rerender } = render(<Question open={false} onClose={onClose} />)
  const show = (open: boolean) => rerender(<Question open={open} onClose={onClose} />)

  opener.focus()
  show(true)
  const dialog = screen.getByRole('dialog')
  screen.getByRole('button', { name: 'Annuler' }).click()
  dialog.dispatchEvent(new Event('cancel', { cancelable: true }))
  expect(onClose).toHaveBeenCalledTimes(1)
  show(false)
  expect(document.activeElement).toBe(opener)

  show(true)
  opener.remove()
  dialog.dispatchEvent(new Event('cancel', { cancelable: true }))
  expect(onClose).toHaveBeenCalledTimes(2)
  show(false)
  expect(document.activeElement).toBe(screen.getByRole('heading'))
})
