import { ChevronLeft, ChevronRight, ChevronsLeft, ChevronsRight } from 'lucide-react'
import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { translate } from '../i18n/translate'
import { Button } from './Button'
import { Icon } from './Icon'

type PagesOptions = {
  size: number
  /** A new value leads back to the first page. */
  resetOn: string
  /** The chosen item's position, or -1; a newly chosen item brings its page and comes into sight. */
  chosen?: { id: string; position: number }
}

type Pages<Item> = {
  shown: Item[]
  page: number
  count: number
  range: string
  /** The element that scrolls the list. */
  list: RefObject<HTMLUListElement | null>
  open: (page: number) => void
}

/** Shows a long list one page at a time. */
export const usePages = <Item,>(items: readonly Item[], { size, resetOn, chosen }: PagesOptions): Pages<Item> => {
  const list = useRef<HTMLUListElement>(null)
  const chosenPage = chosen && chosen.position >= 0 ? Math.floor(chosen.position / size) : undefined
  const [wanted, setWanted] = useState({ page: chosenPage ?? 0, resetOn, chosenId: chosen?.id })
  let { page } = wanted
  const isReset = wanted.resetOn !== resetOn
  const isChosenAnew = chosen !== undefined && wanted.chosenId !== chosen.id
  if (isReset || isChosenAnew) {
    page = (isChosenAnew ? chosenPage : undefined) ?? (isReset ? 0 : page)
    setWanted({ page, resetOn, chosenId: chosen?.id })
  }

  const count = Math.max(1, Math.ceil(items.length / size))
  const current = Math.min(page, count - 1)
  const first = current * size
  const open = (next: number) => {
    setWanted({ ...wanted, page: next })
    const element = list.current
    element?.scrollTo({ top: 0 })
    if (element && element.getBoundingClientRect().top < 0) element.scrollIntoView()
  }
  const shown = useMemo(() => items.slice(first, first + size), [items, first, size])

  // biome-ignore lint/correctness/useExhaustiveDependencies: other results are read from the top
  useEffect(() => list.current?.scrollTo({ top: 0 }), [resetOn])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a newly chosen item moves the list
  useEffect(() => {
    const { scrollHeight, clientHeight } = document.documentElement
    const isPageStill = scrollHeight <= clientHeight // else it would leave what the choice has opened below the list
    if (chosen && chosenPage === current && isPageStill)
      list.current?.children[chosen.position % size]?.scrollIntoView({ block: 'nearest' })
  }, [chosen?.id])

  return {
    shown,
    page: current,
    count,
    range: `${first + 1}–${Math.min(first + size, items.length)} ${translate('sur')} ${items.length}`,
    list,
    open,
  }
}

export const Pager = ({ pages }: { pages: Pick<Pages<unknown>, 'page' | 'count' | 'range' | 'open'> }) => {
  const { page, count, range, open } = pages
  if (count === 1) return null
  const button = (name: string, of: typeof ChevronLeft, target: number) => (
    <Button
      className="icon-button"
      aria-label={translate(name)}
      disabled={target === page}
      onClick={() => open(target)}
    >
      <Icon of={of} small />
    </Button>
  )
  return (
    <div className="pager">
      <span className="range">{range}</span>
      {button('Première page', ChevronsLeft, 0)}
      {button('Page précédente', ChevronLeft, Math.max(0, page - 1))}
      <span>
        {translate('Page')} {page + 1} / {count}
      </span>
      {button('Page suivante', ChevronRight, Math.min(count - 1, page + 1))}
      {button('Dernière page', ChevronsRight, count - 1)}
    </div>
  )
}
