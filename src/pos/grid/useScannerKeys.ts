import { useEffect, useLayoutEffect, useRef } from 'react'
import { isAmount } from '../payment/typedAmount'

/** Codes are longer; whoever leans on a key is not a scanner. */
const SHORTEST_CODE = 4
/** Even a slow wireless scanner types faster. What came before a longer pause belongs to something else. */
const LONGEST_PAUSE_MS = 500
/** In a field, keys may be somebody's typing: slower than this, or a word. A kiosk's voucher begins with a bracket. */
const SCANNER_PACE_MS = 100
const SCANNED_IN_FIELD = /^(?=.*\d{4}|\{").{6,}$/

const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'
const DIALOG = '[role="dialog"], [role="alertdialog"]'

/** Put on a field of the till into which nobody means to scan, such as the search. */
export const SCANS_PASS_THROUGH = { 'data-scans-pass': '' }
/** Put on a dialog whose fields are for amounts: what is scanned into one would count as money. */
export const TAKES_NO_SCANS = { 'data-no-scans': '' }

interface Burst {
  code: string
  lastAt: number
  /** The field that the keys went into, and what it held before. */
  field: HTMLInputElement | null
  textBefore: string
}

function fieldOf(event: KeyboardEvent): HTMLInputElement | null | 'other' {
  const target = event.target instanceof Element ? event.target.closest(EDITABLE) : null
  if (!target) return null
  const passes = target.closest(DIALOG)
    ? target.closest('[data-no-scans]')
    : target.matches('[data-scans-pass]')
  return target instanceof HTMLInputElement && passes ? target : 'other'
}

function isScan({ code, field }: Burst, isAsking: boolean): boolean {
  if (isAsking) return SCANNED_IN_FIELD.test(code) && !(field && isAmount(code))
  return field ? SCANNED_IN_FIELD.test(code) : code.length >= SHORTEST_CODE
}

/** As if the keys had never been typed. The field's own handlers hear of it. */
function restore(field: HTMLInputElement, text: string): void {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * A scanner is a keyboard: it types the code and presses Enter, wherever the focus is. On a tile that Enter would sell
 * the tile's product, and in the search the code would end up behind what stands there. This hook takes such codes
 * from the whole page and leaves all other typing alone. While a dialog asks something, a scan is no answer: its Enter
 * would press whatever button has the focus. Only a field of the dialog's own may want it.
 */
export function useScannerKeys(onScan: (code: string) => void, onRefused?: () => void): void {
  const latest = useRef({ onScan, onRefused })
  useLayoutEffect(() => {
    latest.current = { onScan, onRefused }
  })
  useEffect(() => {
    let burst: Burst | null = null
    function onKeyDown(event: KeyboardEvent) {
      if (event.ctrlKey || event.altKey || event.metaKey || event.isComposing) return
      const field = fieldOf(event)
      if (field === 'other') {
        burst = null
        return
      }
      const isAsking = document.querySelector(DIALOG) !== null
      // The event's own time: a busy till handles the keys late, and all at once.
      const at = event.timeStamp
      const longestPause = field || isAsking ? SCANNER_PACE_MS : LONGEST_PAUSE_MS
      if (burst && (burst.field !== field || at - burst.lastAt > longestPause)) burst = null
      if (event.key === 'Enter') {
        const scanned = burst
        burst = null
        if (!scanned || !isScan(scanned, isAsking)) return
        event.preventDefault()
        event.stopPropagation()
        if (scanned.field) restore(scanned.field, scanned.textBefore)
        if (isAsking) latest.current.onRefused?.()
        else latest.current.onScan(scanned.code)
      } else if (event.key.length === 1) {
        burst ??= { code: '', lastAt: at, field, textBefore: field?.value ?? '' }
        burst.code += event.key
        burst.lastAt = at
        // On a button a blank is a press.
        if (!field && event.key === ' ' && burst.code.trim()) event.preventDefault()
      }
    }
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [])
}
