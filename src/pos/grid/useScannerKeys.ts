import { useEffect, useLayoutEffect, useRef } from 'react'

/** Codes are longer; whoever leans on a key is not a scanner. */
const SHORTEST_CODE = 4
/** Even a slow wireless scanner types faster. What came before a longer pause belongs to something else. */
const LONGEST_PAUSE_MS = 500
/** In a field, keys may be somebody's typing: slower than this, or a word. */
const SCANNER_PACE_MS = 100
const SCANNED_IN_FIELD = /^(?=.*\d{4}).{6,}$/

const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'
const DIALOG = '[role="dialog"], [role="alertdialog"]'

/** Put on a field of the till into which nobody means to scan, such as the search. */
export const SCANS_PASS_THROUGH = { 'data-scans-pass': '' }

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
  return target instanceof HTMLInputElement && target.matches('[data-scans-pass]') ? target : 'other'
}

const isScan = ({ code, field }: Burst) =>
  field ? SCANNED_IN_FIELD.test(code) : code.length >= SHORTEST_CODE

/** As if the keys had never been typed. The field's own handlers hear of it. */
function restore(field: HTMLInputElement, text: string): void {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * A scanner is a keyboard: it types the code and presses Enter, wherever the focus is. On a tile that Enter would sell
 * the tile's product, and in the search the code would end up behind what stands there. This hook takes such codes
 * from the whole page and leaves all other typing alone. While a dialog is open, the keys are the dialog's.
 */
export function useScannerKeys(onScan: (code: string) => void): void {
  const latest = useRef(onScan)
  useLayoutEffect(() => {
    latest.current = onScan
  })
  useEffect(() => {
    let burst: Burst | null = null
    function onKeyDown(event: KeyboardEvent) {
      if (event.ctrlKey || event.altKey || event.metaKey || event.isComposing) return
      const field = fieldOf(event)
      if (field === 'other' || document.querySelector(DIALOG)) {
        burst = null
        return
      }
      // The event's own time: a busy till handles the keys late, and all at once.
      const at = event.timeStamp
      const longestPause = field ? SCANNER_PACE_MS : LONGEST_PAUSE_MS
      if (burst && (burst.field !== field || at - burst.lastAt > longestPause)) burst = null
      if (event.key === 'Enter') {
        const scanned = burst
        burst = null
        if (!scanned || !isScan(scanned)) return
        event.preventDefault()
        event.stopPropagation()
        if (scanned.field) restore(scanned.field, scanned.textBefore)
        latest.current(scanned.code)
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
