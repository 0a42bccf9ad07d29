// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import { Dialog } from './Dialog'

const Page = ({ hasOpener }: { hasOpener: boolean }) => {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <h1 tabIndex={-1}>Titre</h1>
      {hasOpener && <input aria-label="Ouvrir" onClick={() => setOpen(true)} />}
      {isOpen && (
        <Dialog title="Question" onClose={() => setOpen(false)} footer={null}>
          Texte
        </Dialog>
      )}
    </>
  )
}

afterEach(cleanup)

test('a closed dialog returns the focus to its opener, or to the title when the opener is gone', () => {
  const { rerender } = render(<Page hasOpener />)
  const opener = screen.getByRole('textbox')
  const open = () => {
    opener.focus()
    fireEvent.click(opener)
    return screen.getByRole<HTMLDialogElement>('dialog', { name: 'Question' })
  }

  fireEvent(open(), new Event('cancel', { cancelable: true }))
  expect([screen.queryByRole('dialog'), document.activeElement]).toEqual([null, opener])

  const dialog = open()
  rerender(<Page hasOpener={false} />)
  dialog.open = false
  fireEvent(dialog, new Event('close'))
  expect(document.activeElement).toBe(screen.getByRole('heading'))
})
