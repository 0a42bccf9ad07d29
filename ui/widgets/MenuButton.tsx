import { ArrowUpRight, type LucideIcon } from 'lucide-react'
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { endAll } from '../lib/ticker'
import { Icon } from './Icon'

const margin = 8

type Size = { width: number; height: number }

/** Above the anchor when there is room, else below it; always inside the viewport. */
export const placeMenu = (anchor: { left: number; top: number; bottom: number }, menu: Size, viewport: Size) => {
  const clamp = (value: number, room: number) => Math.max(margin, Math.min(value, room - margin))
  const above = anchor.top - menu.height - margin
  return {
    left: clamp(anchor.left, viewport.width - menu.width),
    top: clamp(above >= margin ? above : anchor.bottom + margin, viewport.height - menu.height),
  }
}

/** Listens in the capture phase, which also sees events that do not bubble. */
const capture = (type: string, handler: (event: Event) => void) => {
  window.addEventListener(type, handler, true)
  return () => window.removeEventListener(type, handler, true)
}

const enabledItems = (menu: HTMLElement | null) => [
  ...(menu?.querySelectorAll<HTMLElement>('[role=menuitem]:not(:disabled)') ?? []),
]

type MenuProps = {
  id: string
  anchor: RefObject<HTMLButtonElement | null>
  /** 0 for the first item, -1 for the last. */
  firstFocus: number
  onClose: () => void
  children: ReactNode
}

const Menu = ({ id, anchor, firstFocus, onClose, children }: MenuProps) => {
  const menu = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const [element, button] = [menu.current, anchor.current]
    if (!element || !button) return
    const place = () => {
      const viewport = { width: innerWidth, height: innerHeight }
      const { left, top } = placeMenu(button.getBoundingClientRect(), element.getBoundingClientRect(), viewport)
      Object.assign(element.style, { left: `${left}px`, top: `${top}px` })
    }
    place()
    const observer = new ResizeObserver(place)
    observer.observe(element)
    return endAll([() => observer.disconnect(), capture('resize', place), capture('scroll', place)])
  }, [anchor])

  useEffect(() => enabledItems(menu.current).at(firstFocus)?.focus(), [firstFocus])

  useEffect(() => {
    const closeIfOutside = ({ target }: Event) => {
      if (target instanceof Node && !menu.current?.contains(target) && !anchor.current?.contains(target)) onClose()
    }
    return endAll([capture('pointerdown', closeIfOutside), capture('focusin', closeIfOutside)])
  }, [anchor, onClose])

  const leave = () => {
    anchor.current?.focus()
    onClose()
  }
  const handleKey = (event: KeyboardEvent) => {
    // Tab keeps its default action, which then starts from the menu's button.
    if (event.key === 'Tab') return leave()
    if (event.key === 'Escape') {
      event.stopPropagation()
      return leave()
    }
    const items = enabledItems(menu.current)
    const at = items.indexOf(event.target as HTMLElement)
    const next = { ArrowDown: at + 1, ArrowUp: Math.max(at, 0) - 1, Home: 0, End: -1 }[event.key]
    if (next === undefined) return
    event.preventDefault()
    items.at(next % items.length)?.focus()
  }

  return createPortal(
    <div
      ref={menu}
      id={id}
      className="floating menu"
      role="menu"
      tabIndex={-1}
      aria-labelledby={`${id}-button`}
      onKeyDown={handleKey}
      // In the capture phase, so that a dialog opened by the item returns the focus to the button.
      onClickCapture={({ target }) => (target as Element).closest('[role=menuitem]') && anchor.current?.focus()}
      onClick={({ target }) => (target as Element).closest('[role=menuitem]') && onClose()}
    >
      {children}
    </div>,
    document.body,
  )
}

/** A button that opens `menu`, a list of `MenuItem`s, with the keys of the ARIA menu button pattern. */
export const MenuButton = ({ menu, ...props }: ComponentProps<'button'> & { menu: ReactNode }) => {
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  const [firstFocus, setFirstFocus] = useState<number>()
  const isOpen = firstFocus !== undefined
  const close = () => setFirstFocus(undefined)

  const toggle = () => {
    button.current?.focus()
    setFirstFocus(isOpen ? undefined : 0)
  }
  const handleKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') close()
    const item = { ArrowDown: 0, ArrowUp: -1 }[event.key]
    if (item === undefined) return
    event.preventDefault()
    setFirstFocus(item)
    enabledItems(document.getElementById(id)).at(item)?.focus()
  }
  return (
    <>
      <button
        {...props}
        ref={button}
        type="button"
        id={`${id}-button`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={toggle}
        onKeyDown={handleKey}
      />
      {isOpen && (
        <Menu id={id} anchor={button} firstFocus={firstFocus} onClose={close}>
          {menu}
        </Menu>
      )}
    </>
  )
}

type MenuItemProps = ComponentProps<'button'> & { icon: LucideIcon; turning?: boolean; external?: boolean }

export const MenuItem = ({ icon, turning, external, children, ...props }: MenuItemProps) => (
  <button {...props} type="button" role="menuitem" tabIndex={-1}>
    <Icon of={icon} turning={turning} />
    {children}
    {external && <Icon of={ArrowUpRight} small />}
  </button>
)
