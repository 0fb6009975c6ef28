import { type PointerEvent, type SyntheticEvent, useEffect, useRef } from 'react'

/** A mouse that trembles while it clicks drags nothing. */
const FAR_ENOUGH_PX = 6
/** A finger that moves sooner scrolls the page. */
const HOLD_MS = 300
/** So near to the edge of the window the page scrolls along, below the office's header and above its foot. */
const EDGE_PX = 80
const SCROLLED_PX = 12

interface Grip {
  tile: HTMLElement
  pointer: number
  isTouch: boolean
  /** On the page, where it was taken. */
  startX: number
  startY: number
  /** In the window, where it is. */
  x: number
  y: number
  holding?: ReturnType<typeof setTimeout>
  isCarried: boolean
  /** The tile whose place it would take. */
  over: HTMLElement | null
}

const tileAt = (element: Element | null) => element?.closest<HTMLElement>('[data-tile]') ?? null

/**
 * Tiles that are carried by mouse, pen or finger. The browser's own dragging knows no fingers. What is given goes to the
 * element around them, and each tile names itself in `data-tile`. A carried one has `data-carried`, the one below it
 * `data-over`: drawing hundreds of tiles anew with each move would be seen.
 */
export function useTileDrag(onDrop: (id: string, over: string) => void) {
  const area = useRef<HTMLDivElement>(null)
  const held = useRef<Grip | null>(null)

  useEffect(() => {
    const element = area.current
    // Once a finger carries a tile the page must stay, and React listens too late to say so.
    const keepPage = (event: TouchEvent) => held.current?.isCarried && event.preventDefault()
    element?.addEventListener('touchmove', keepPage, { passive: false })
    return () => {
      element?.removeEventListener('touchmove', keepPage)
      clearTimeout(held.current?.holding)
    }
  }, [])

  /** The area hears of the pointer from then on, wherever it goes. */
  function lift(grip: Grip) {
    grip.isCarried = true
    grip.tile.dataset.carried = ''
    area.current?.setPointerCapture(grip.pointer)
    requestAnimationFrame(scrollAlong)
  }

  function scrollAlong() {
    const grip = held.current
    if (!grip?.isCarried) return
    const step = grip.y < EDGE_PX ? -SCROLLED_PX : grip.y > window.innerHeight - EDGE_PX ? SCROLLED_PX : 0
    if (step) {
      window.scrollBy({ top: step, behavior: 'instant' })
      follow(grip)
    }
    requestAnimationFrame(scrollAlong)
  }

  function follow(grip: Grip) {
    const { tile, x, y } = grip
    tile.style.translate = `${x + window.scrollX - grip.startX}px ${y + window.scrollY - grip.startY}px`
    const below = tileAt(document.elementFromPoint(x, y))
    if (below === grip.over) return
    delete grip.over?.dataset.over
    grip.over = below
    if (below) below.dataset.over = ''
  }

  function letGo() {
    const grip = held.current
    held.current = null
    if (!grip) return
    clearTimeout(grip.holding)
    grip.tile.style.removeProperty('translate')
    delete grip.tile.dataset.carried
    delete grip.over?.dataset.over
  }

  return {
    ref: area,
    onPointerDown(event: PointerEvent) {
      const { button, isPrimary, pointerId, pointerType, pageX, pageY, clientX, clientY } = event
      const tile = tileAt(event.target as Element)
      if (!tile || button !== 0 || !isPrimary) return
      const grip: Grip = {
        tile,
        pointer: pointerId,
        isTouch: pointerType === 'touch',
        startX: pageX,
        startY: pageY,
        x: clientX,
        y: clientY,
        isCarried: false,
        over: null,
      }
      if (grip.isTouch) grip.holding = setTimeout(lift, HOLD_MS, grip)
      held.current = grip
    },
    onPointerMove({ pointerId, buttons, clientX, clientY, pageX, pageY }: PointerEvent) {
      const grip = held.current
      if (grip?.pointer !== pointerId) return
      // It was let go beside the tiles.
      if (buttons === 0) return letGo()
      if (!grip.isCarried) {
        if (Math.hypot(pageX - grip.startX, pageY - grip.startY) < FAR_ENOUGH_PX) return
        if (grip.isTouch) return letGo()
        lift(grip)
      }
      grip.x = clientX
      grip.y = clientY
      follow(grip)
    },
    onPointerUp() {
      const { tile, over } = held.current ?? {}
      letGo()
      if (tile && over) onDrop(tile.dataset.tile!, over.dataset.tile!)
    },
    onPointerCancel: letGo,
    // Pictures would be dragged by the browser.
    onDragStart: (event: SyntheticEvent) => event.preventDefault(),
    // What a long press would open in the middle of it.
    onContextMenu: (event: SyntheticEvent) => held.current?.isTouch && event.preventDefault(),
  }
}
