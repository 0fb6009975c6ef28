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
let armed: Element | null = null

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
let currentRoute = () => window.location.pathname

/** The customer display is touched by customers, at leisure: ordinary clicks apply there. */
function isTouchDisabledRoute(): boolean {
  const route = currentRoute()
  return route === '/customer-display' || route.startsWith('/customer-display/')
}

export const fastTapLock = { tryAcquire, isTouchDisabledRoute }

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
    (holder === event.pointerId && armed === element) || tryAcquire(event.pointerId, event.timeStamp)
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

/** Who types fast lands on the next key, or on the button after it, before the last key is let go. */
function isTypedOn(event: Event): boolean {
  return event.target instanceof Element && event.target.closest('[data-rollover]') !== null
}

function onPointerEnd(event: globalThis.PointerEvent): void {
  // What the touch brought up may have put a keypad under the finger that holds the lock.
  if (holder === event.pointerId || (holder === null && !isTypedOn(event))) release(event)
}

function onPointerDown(event: globalThis.PointerEvent): void {
  if (event.pointerType === 'mouse' || isTouchDisabledRoute()) return
  const element = interactiveAt(event)
  if (!element || element.matches(':disabled, [aria-disabled="true"]')) return
  if (isTypedOn(event)) {
    armed = null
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
  if (holder === null && event.timeStamp - lastRelease >= STRAY_CLICK_MS) {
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
export function installFastTapLock(route = currentRoute): void {
  currentRoute = route
  if (window.__fastTapLockInstalled) return
  window.__fastTapLockInstalled = true
  window.addEventListener('pointerup', onPointerEnd, true)
  window.addEventListener('pointercancel', onPointerEnd, true)
  window.addEventListener('pointerdown', onPointerDown, true)
  window.addEventListener('click', onClick, true)
  // Not in the capture phase: there, every field that loses focus would count as the page losing it.
  window.addEventListener('blur', (event) => {
    release(event)
    armed = null
  })
}
