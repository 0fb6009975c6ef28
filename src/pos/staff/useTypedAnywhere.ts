import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { typeOnKeypad } from '@/device/staff/PinKeypad'

/** Scanners send a key every few milliseconds, the slowest wireless ones every 100; few people type like that. */
const SCANNER_GAP_MS = 150
/** More than the on-screen pad takes, for codes of an older system. */
const LONGEST_CODE = 32
/**
 * A till that locks after each sale is met by the next customer's goods. Their barcodes must not count as wrong codes,
 * or the fifth bottle of milk would shut everybody out.
 */
const LONGEST_SCANNED_CODE = 8

/** What people type in while it is open. A message that they have just closed is nothing of the kind. */
const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]'

interface TypedAnywhere {
  /** Keys count wherever the focus is, but not in a menu or a dialog above it. */
  screen: RefObject<HTMLElement | null>
  code: string
  onChange: (code: string) => void
  onSubmit: () => void
  /** A scanner has typed something that is no plain code. */
  onScan: (text: string) => void
}

/**
 * Takes a code, or a scanned badge, wherever the focus is: nobody aims at a field with a badge in his hand. What else
 * would act on these keys, such as the scan field of the till below, doesn't get them.
 */
export function useTypedAnywhere({ screen, code, onChange, onSubmit, onScan }: TypedAnywhere): void {
  const burst = useRef({ text: '', at: 0 })

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const { key } = event
    const target = event.target as Element
    const layer = target.closest<HTMLElement>(LAYERS)
    // The payment that has just closed still fades, with the focus in it, when the next code is typed.
    const isAbove = layer !== null && layer !== screen.current && layer.dataset.state !== 'closed'
    if (isAbove || event.ctrlKey || event.metaKey || event.altKey) return
    const isBurst = event.timeStamp - burst.current.at < SCANNER_GAP_MS
    const scanned = isBurst ? burst.current.text : ''
    const isOnButton = target.closest('button') !== null

    if (key === 'Enter') {
      burst.current = { text: '', at: 0 }
      const isCode = /^\d*$/.test(scanned) && scanned.length <= LONGEST_SCANNED_CODE
      if (isOnButton && !scanned) return
      take(event)
      if (event.repeat) return
      if (isCode) onSubmit()
      else onScan(scanned)
      return
    }
    if (key.length === 1) burst.current = { text: scanned + key, at: event.timeStamp }
    if (key === ' ' && isOnButton && !scanned) return
    const typed = typeOnKeypad(code, key, LONGEST_CODE)
    if (typed === null && key.length > 1) return
    take(event)
    // A key that is held down repeats itself: wanted for deleting, never for digits.
    if (typed !== null && (!event.repeat || typed.length < code.length)) onChange(typed)
  })

  // Before it is drawn: who knows his code by heart types it the moment the screen changes.
  useLayoutEffect(() => {
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])
}

function take(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
