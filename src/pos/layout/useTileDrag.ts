import { type PointerEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'

/** A mouse that trembles while it clicks drags nothing. */
const FAR_ENOUGH_PX = 6
/** A finger that moves sooner scrolls the page. */
const HOLD_MS = 300

export interface Drag {
  id: string
  /** How far it has been carried. */
  x: number
  y: number
  /** The tile whose place it would take. */
  over: string | null
}

interface Grip {
  id: string
  startX: number
  startY: number
  pointer: number
  isTouch: boolean
  holding?: ReturnType<typeof setTimeout>
}

const tileAt = (x: number, y: number) =>
  document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-tile]') ?? null

/**
 * Tiles that are carried by mouse, pen or finger. The browser's own dragging knows no fingers. Give `area` to the element
 * around them, and `grip` to each tile, which names itself in `data-tile`.
 */
export function useTileDrag(onDrop: (id: string, over: string) => void) {
  const area = useRef<HTMLDivElement>(null)
  const held = useRef<Grip | null>(null)
  const [drag, setDrag] = useState<Drag | null>(null)
  const current = useRef<Drag | null>(null)

  // Once a finger carries a tile the page must stay, and React listens too late to say so.
  useEffect(() => {
    const element = area.current
    const keepPage = (event: TouchEvent) => current.current && event.preventDefault()
    element?.addEventListener('touchmove', keepPage, { passive: false })
    return () => element?.removeEventListener('touchmove', keepPage)
  }, [])

  /** The area hears of the pointer from then on, wherever it goes. */
  function carry(next: Drag, pointer: number) {
    if (!current.current) area.current?.setPointerCapture(pointer)
    current.current = next
    setDrag(next)
  }

  function letGo() {
    clearTimeout(held.current?.holding)
    held.current = null
    current.current = null
    setDrag(null)
  }

  function move({ pointerId, clientX, clientY, pageX, pageY }: PointerEvent) {
    const grip = held.current
    if (grip?.pointer !== pointerId) return
    const [x, y] = [pageX - grip.startX, pageY - grip.startY]
    if (!current.current) {
      if (Math.hypot(x, y) < FAR_ENOUGH_PX) return
      if (grip.isTouch) return letGo()
    }
    const below = tileAt(clientX, clientY)
    // Carried to the edge of the window, the next row comes into view.
    below?.scrollIntoView({ block: 'nearest' })
    carry({ id: grip.id, x, y, over: below?.dataset.tile ?? null }, pointerId)
  }

  return {
    area,
    drag,
    areaHandlers: {
      onPointerMove: move,
      onPointerUp() {
        const { id, over } = current.current ?? {}
        letGo()
        if (id && over && over !== id) onDrop(id, over)
      },
      onPointerCancel: letGo,
      // Pictures would be dragged by the browser.
      onDragStart: (event: SyntheticEvent) => event.preventDefault(),
      // What a long press would open in the middle of it.
      onContextMenu: (event: SyntheticEvent) => held.current?.isTouch && event.preventDefault(),
    },
    grip: (id: string) => ({
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0 || !event.isPrimary) return
        const isTouch = event.pointerType === 'touch'
        const grip: Grip = {
          id,
          startX: event.pageX,
          startY: event.pageY,
          pointer: event.pointerId,
          isTouch,
        }
        if (isTouch) grip.holding = setTimeout(carry, HOLD_MS, { id, x: 0, y: 0, over: null }, grip.pointer)
        held.current = grip
      },
    }),
  }
}
