type SegmentsProps<Value> = {
  label: string
  value: Value
  options: readonly { value: Value; text: string; className?: string }[]
  onChange: (value: Value) => void
}

/** A row of buttons that filter a list; one of them is pressed. */
export const Segments = <Value extends string>({ label, value, options, onChange }: SegmentsProps<Value>) => (
  <div className="segments" role="group" aria-label={label}>
    {options.map((option) => (
      <button
        key={option.value}
        type="button"
        className={option.className}
        aria-pressed={option.value === value}
        onClick={() => onChange(option.value)}
      >
        {option.text}
      </button>
    ))}
  </div>
)
