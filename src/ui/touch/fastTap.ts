import type { MouseEvent, PointerEvent } from 'react'

/** Shorter than any deliberate second tap, longer than a finger that bounces. */
const MIN_GAP_MS = 80
/** Browsers send the click some time after the finger has left; a later one is a tap of its own. */
const STRAY_CLICK_MS = MIN_GAP_MS + 250
const TILE_CLICK_MS = 400

const INTERACTIVE = [
  'button',
  'a[href]',
  ...['button', 'menuitem', 'tab', 'option'].map((role) => `[role="${role}"]`),
  ...['button', 'submit', 'reset'].map((type) => `input[type="${type}"]`),
  '[data-clickable="true"]',
].join(',')

declare global {
  interface Window {
    __fastTapLockInstalled?: boolean
  }
}

let holder: number | null = null
// Times are those at which the finger moved, not those at which a busy till got round to it: two touches that waited
// would seem to be one that bounces. They come from the monotonic clock, which nobody can set back.
let lastRelease = Number.NEGATIVE_INFINITY
/** What was touched last: a click that comes soon after the finger has left belongs there. */
let armed: Element | null = null
let lastLift = Number.NEGATIVE_INFINITY

const lastTouch = new WeakMap<Element, { at: number; pointerId: number }>()

function interactiveAt(event: Event): Element | null {
  return event.target instanceof Element ? event.target.closest(INTERACTIVE) : null
}

function drop(event: Event | MouseEvent): void {
  event.preventDefault()
  event.stopPropagation()
}

function tryAcquire(pointerId: number, at = performance.now()): boolean {
  if (typeof window === 'undefined') return true
  if (holder !== null || at - lastRelease < MIN_GAP_MS) return false
  holder = pointerId
  return true
}

/** Where the route stands in the address is the application's affair; it says so when it installs the lock. */
let currentRoute = () => ''

/** The customer display is touched by customers, at leisure: ordinary clicks apply there. */
function isTouchDisabledRoute(): boolean {
  const route = currentRoute()
  return route === '/customer-display' || route.startsWith('/customer-display/')
}

/** Whether a control should act on this pointer-down itself, at once, and not wait for the click. */
export function isInstantTouch(event: PointerEvent): boolean {
  return event.pointerType !== 'mouse' && !event.defaultPrevented && !isTouchDisabledRoute()
}

/**
 * Takes the touch for the element that handles it. False: another finger is ahead, and the touch is lost.
 * Whoever gets it cancels the event's default after acting, not before: triggers of dialogs and menus leave
 * an event alone that is cancelled already.
 */
export function claimTouch(event: PointerEvent): boolean {
  const element = event.currentTarget
  const granted =
    isRollover(event) ||
    (holder === event.pointerId && armed === element) ||
    tryAcquire(event.pointerId, event.timeStamp)
  if (!granted) {
    drop(event)
    return false
  }
  lastTouch.set(element, { at: event.timeStamp, pointerId: event.pointerId })
  return true
}

/** Drops the click that follows a touch on which the element has acted already. */
export function swallowClick(event: MouseEvent, withinMs: number): boolean {
  const touch = lastTouch.get(event.currentTarget)
  if (!touch) return false
  lastTouch.delete(event.currentTarget)
  // A finger that rests longer than the window still ends in a click of the same pointer.
  const sameTouch = (event.nativeEvent as globalThis.PointerEvent).pointerId === touch.pointerId
  if (!sameTouch && event.timeStamp - touch.at >= withinMs) return false
  drop(event)
  return true
}

/** Makes a plain element (a tile, a key of a keypad) act on the touch itself; spread the result on it. */
export function fastTapHandlers<T extends Element = HTMLElement>(action: (event: MouseEvent<T>) => void) {
  return {
    onPointerDown(event: PointerEvent<T>) {
      if (!isInstantTouch(event) || !claimTouch(event)) return
      action(event)
      event.preventDefault()
    },
    onClick(event: MouseEvent<T>) {
      if (!swallowClick(event, TILE_CLICK_MS)) action(event)
    },
  }
}

function release({ timeStamp }: Event): void {
  holder = null
  lastRelease = timeStamp
}

/**
 * Who is fast lands on the next key, tile or button before the last one is let go. What lies in `data-rollover` takes
 * each of these touches.
 */
function isRollover(event: { target: EventTarget | null }): boolean {
  return event.target instanceof Element && event.target.closest('[data-rollover]') !== null
}

/** A finger rolls as it presses. Browsers allow as much before they take it for a swipe. */
const PRESS_DRIFT_PX = 15

interface Resting {
  touch: globalThis.PointerEvent
  element: Element
}

/** Fingers that lie on something in `data-rollover`, with their click still to come. */
const resting = new Map<number, Resting>()

/** Browsers click for a finger that is alone on the screen, and for none of two. */
function clickFor({ touch, element }: Resting): void {
  resting.delete(touch.pointerId)
  const { clientX, clientY, pointerId, pointerType } = touch
  // A dialog may have come over it meanwhile, or another line to lie there.
  if (!element.contains(document.elementFromPoint(clientX, clientY))) return
  element.dispatchEvent(
    new PointerEvent('click', {
      bubbles: true,
      cancelable: true,
      detail: 1,
      clientX,
      clientY,
      pointerId,
      pointerType,
    }),
  )
}

function onPointerMove({ pointerId, clientX, clientY }: globalThis.PointerEvent): void {
  const touch = resting.get(pointerId)?.touch
  if (touch && Math.hypot(clientX - touch.clientX, clientY - touch.clientY) > PRESS_DRIFT_PX) {
    resting.delete(pointerId)
  }
}

function onPointerEnd(event: globalThis.PointerEvent): void {
  const rested = resting.get(event.pointerId)
  resting.delete(event.pointerId)
  lastLift = event.timeStamp
  // What the touch brought up may have put a keypad under the finger that holds the lock.
  if (holder === event.pointerId || (holder === null && !isRollover(event))) release(event)
  if (rested && event.type === 'pointerup' && !rested.touch.isPrimary) clickFor(rested)
}

function onPointerDown(event: globalThis.PointerEvent): void {
  if (event.pointerType === 'mouse') {
    // A swipe that began on a button has no click, and would take this one for it.
    armed = null
    return
  }
  if (isTouchDisabledRoute()) return
  // In the order in which they were pressed, and before what this finger does: it may be on its way to Pay.
  if (!event.isPrimary) for (const rested of [...resting.values()]) clickFor(rested)
  resting.clear()
  const element = interactiveAt(event)
  if (!element || element.matches(':disabled, [aria-disabled="true"]')) return
  if (isRollover(event)) {
    armed = element
    resting.set(event.pointerId, { touch: event, element })
    return
  }
  if (tryAcquire(event.pointerId, event.timeStamp)) {
    armed = element
  } else {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

function onClick(event: globalThis.MouseEvent): void {
  if (!armed || isTouchDisabledRoute()) return
  if (holder === null && event.timeStamp - lastLift >= STRAY_CLICK_MS) {
    armed = null
    return
  }
  const element = interactiveAt(event)
  if (!element) return
  if (element === armed) {
    armed = null
  } else {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

/** One touch at a time, page-wide. Called once, when the application starts. */
export function installFastTapLock(route: () => string): void {
  currentRoute = route
  if (window.__fastTapLockInstalled) return
  window.__fastTapLockInstalled = true
  window.addEventListener('pointerup', onPointerEnd, true)
  window.addEventListener('pointercancel', onPointerEnd, true)
  window.addEventListener('pointerdown', onPointerDown, true)
  window.addEventListener('pointermove', onPointerMove, true)
  window.addEventListener('click', onClick, true)
  // Not in the capture phase: there, every field that loses focus would count as the page losing it.
  window.addEventListener('blur', (event) => {
    release(event)
    armed = null
    resting.clear()
  })
}
