/** Longer than the pause within a double tap. */
const DOUBLE_TAP_MS = 400
/** A finger doesn't hit the same pixel twice. */
const SAME_PLACE_PX = 20

/**
 * Many people tap everything twice. When the first tap has opened or closed something, the second lands on whatever has
 * come up under the finger: it would strike out an ingredient, or close the payment again. Such a tap is dropped; two on
 * the same thing are two, and so are they on what says the same, which carries `data-same-again`. Gives the way to end it.
 */
export function ignoreSecondTaps(): () => void {
  let first: { event: PointerEvent; element: Element } | null = null
  let dropped: number | null = null

  function isSecond(event: PointerEvent): boolean {
    if (!first) return false
    const { clientX: x, clientY: y, timeStamp } = first.event
    const isSoon = event.timeStamp - timeStamp < DOUBLE_TAP_MS
    const isThere = Math.hypot(event.clientX - x, event.clientY - y) < SAME_PLACE_PX
    const inFront = document.elementFromPoint(x, y)
    return isSoon && isThere && !first.element.contains(inFront) && !inFront?.closest('[data-same-again]')
  }
  function drop(event: Event) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  function remember(event: PointerEvent) {
    if (event.target instanceof Element) {
      first = { event, element: event.target.closest('button') ?? event.target }
    }
  }
  function onPointerDown(event: PointerEvent) {
    dropped = null
    if (isSecond(event)) {
      dropped = event.pointerId
      drop(event)
    } else remember(event)
  }
  function onClick(event: MouseEvent) {
    const click = event as PointerEvent
    if (dropped !== null && click.pointerId === dropped) drop(click)
    // A touch that was held back on its way here may still end in a click that counts.
    else if (click.pointerId !== first?.event.pointerId) remember(click)
  }
  window.addEventListener('pointerdown', onPointerDown, true)
  window.addEventListener('click', onClick, true)
  return () => {
    window.removeEventListener('pointerdown', onPointerDown, true)
    window.removeEventListener('click', onClick, true)
  }
}
