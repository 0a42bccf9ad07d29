import { ChevronDown } from 'lucide-react'
import { Icon } from './Icon'

type ChoiceProps = {
  label: string
  value: string
  options: readonly (readonly [value: string, text: string])[]
  onChange: (value: string) => void
  describedBy?: string
}

/** One of several values, from a list that drops down. */
export const Choice = ({ label, value, options, onChange, describedBy }: ChoiceProps) => (
  <label className="labelled">
    <span>{label}</span>
    <span className="select">
      <select
        className="field"
        value={value}
        aria-describedby={describedBy}
        onChange={(event) => onChange(event.target.value)}
      >
        {options.map(([option, text]) => (
          <option key={option} value={option}>
            {text}
          </option>
        ))}
      </select>
      <Icon of={ChevronDown} />
    </span>
  </label>
)
