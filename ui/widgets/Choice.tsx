import { ChevronDown } from 'lucide-react'
import { Icon } from './Icon'

type ChoiceProps = {
  label: string
  value: string
  options: readonly (readonly [value: string, text: string])[]
  onChange: (value: string) => void
  describedBy?: string
}

/** A drop-down list whose label only a screen reader gets. */
export const Select = ({ label, value, options, onChange, describedBy }: ChoiceProps) => (
  <span className="select">
    <select
      className="field"
      value={value}
      aria-label={label}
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
)

/** The same under a visible label. */
export const Choice = (props: ChoiceProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: Select renders the control
  <label className="labelled">
    <span>{props.label}</span>
    <Select {...props} />
  </label>
)
