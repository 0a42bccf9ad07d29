import { Search, X } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { translate } from '../i18n/translate'
import { Icon } from './Icon'

type SearchFieldProps = {
  id?: string
  label: string
  placeholder: string
  query: string
  onChange: (query: string) => void
}

/** Escape and the clear button empty it. */
export const SearchField = ({ id, label, placeholder, query, onChange }: SearchFieldProps) => {
  const field = useRef<HTMLInputElement>(null)
  const clear = () => {
    getSelection()?.removeAllRanges() // emptying a field around its caret repaints the whole window
    onChange('')
    field.current?.focus()
  }
  const clearByKey = (event: KeyboardEvent<HTMLInputElement>) => {
    const { selectionStart, selectionEnd } = event.currentTarget
    const isAllSelected = selectionStart === 0 && selectionEnd === query.length
    const deletesAll = event.key === 'Backspace' && (isAllSelected || (query.length === 1 && selectionStart === 1))
    if (query === '' || !(deletesAll || event.key === 'Escape')) return
    event.preventDefault()
    clear()
  }
  return (
    <div className="search">
      <Icon of={Search} />
      <input
        ref={field}
        id={id}
        type="search"
        className="field"
        placeholder={placeholder}
        aria-label={label}
        value={query}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={clearByKey}
      />
      <button
        type="button"
        className="icon-button"
        aria-label={translate('Effacer la recherche')}
        hidden={query === ''}
        onClick={clear}
      >
        <Icon of={X} />
      </button>
    </div>
  )
}
