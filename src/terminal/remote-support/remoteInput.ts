import type { RemoteInput, RemoteInputResult } from '@/core/support/remoteSupport'
import { SECRET_FIELDS } from './secrets'

/** An element that carries one of these, or lies in one, is touched by nobody but who stands before it. */
export const REMOTE_INPUT_BLOCKED_SELECTORS = [
  '[data-remote-block]',
  '[data-payment-confirm]',
  '[data-day-end]',
  'a[href]',
  '[data-navigation]',
]

export function findRemoteTarget(selector: string | undefined): Element | null {
  try {
    return selector ? document.querySelector(selector) : null
  } catch {
    return null
  }
}

export function checkRemoteInputBlocked(element: Element): { blocked: boolean; reason?: string } {
  const blocking = REMOTE_INPUT_BLOCKED_SELECTORS.find((selector) => element.closest(selector))
  return blocking ? { blocked: true, reason: `selector_blocked:${blocking}` } : { blocked: false }
}

export function applyRemoteInput(input: RemoteInput): RemoteInputResult {
  if (input.kind === 'scroll') {
    window.scrollTo({ left: input.x ?? 0, top: input.y ?? 0, behavior: 'instant' })
    return { applied: true }
  }
  // The agent still sees the page as it was before, and would press what lies under a PIN pad, or its "Authorize".
  if (document.querySelector(SECRET_FIELDS)) {
    return { applied: false, blocked: true, reason: 'selector_blocked:[data-secret]' }
  }
  const target = findRemoteTarget(input.selector)
  if (!target) return { applied: false, reason: 'target_not_found' }
  const check = checkRemoteInputBlocked(target)
  if (check.blocked) return { applied: false, ...check }
  if (input.kind === 'click') click(target)
  else if (input.kind === 'key') {
    const { key, code } = input
    target.dispatchEvent(new KeyboardEvent('keydown', { key, code, bubbles: true, cancelable: true }))
  } else if (input.kind === 'text') write(target, input.value ?? '')
  else return { applied: false, reason: 'unknown_kind' }
  return { applied: true }
}

/** Drawings, such as the picture on a button, have no click of their own. */
function click(target: Element): void {
  if (target instanceof HTMLElement) target.click()
  else target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
}

/** A page that follows its fields has put a property of its own on each, which would take this for its own change. */
function write(target: Element, value: string): void {
  const property = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(target), 'value')
  property?.set?.call(target, value)
  for (const type of ['input', 'change']) target.dispatchEvent(new Event(type, { bubbles: true }))
}
