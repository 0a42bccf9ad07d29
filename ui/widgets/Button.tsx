import type { ComponentProps } from 'react'

/**
 * Use it for every button that can be disabled. It sets `aria-disabled` and ignores activation: the native attribute
 * would drop the keyboard focus as soon as the pressed button turns busy.
 */
export const Button = ({ disabled, onClick, ...props }: ComponentProps<'button'>) => (
  <button
    type="button"
    {...props}
    aria-disabled={disabled || undefined}
    onClick={disabled ? (event) => event.preventDefault() : onClick}
  />
)
