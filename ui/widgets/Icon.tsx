import type { LucideIcon } from 'lucide-react'

type IconProps = { of: LucideIcon; small?: boolean; turning?: boolean }

/** Decoration only: what an icon means stands beside it in words, or in the name of its button. */
export const Icon = ({ of: Drawing, small, turning }: IconProps) => (
  <Drawing className={['icon', small && 'small', turning && 'turning'].filter(Boolean).join(' ')} aria-hidden />
)
