import draw from 'jsbarcode'
import { normalizeBarcode } from '@/shared/barcodes'

/** What stands blank at either side, in widths of the thinnest bar: a scanner finds the ends by it. */
const QUIET = 10
/** Wider bars are too far apart for a scanner that is held close. */
const WIDEST_MM = 0.5

interface Drawn {
  encodings?: { data: string }[]
}

/** One digit for each place, 1 for black. Null for a text that no bars can say. */
function placesOf(code: string): string | null {
  // The retailers' own form is shorter. It takes only numbers whose last digit is right, and adds one to 12 digits.
  for (const format of code.length === 13 ? ['EAN13', 'CODE128'] : ['CODE128']) {
    const drawn: Drawn = {}
    draw(drawn, code, { format, flat: true, valid: () => {} })
    if (drawn.encodings) return drawn.encodings.map(({ data }) => data).join('')
  }
  return null
}

/** A barcode as a picture that fills its line. Nothing for a product without one: no till finds it by another number. */
export function bars(barcode: string | null): string {
  const code = normalizeBarcode(barcode)
  const places = code && placesOf(code)
  if (!places) return ''
  const width = places.length + 2 * QUIET
  const path = [...places.matchAll(/1+/g)].map(
    ({ index, 0: { length } }) => `M${index + QUIET} 0h${length}v1h-${length}z`,
  )
  return `<svg class="bars" style="max-width:${width * WIDEST_MM}mm" viewBox="0 0 ${width} 1" preserveAspectRatio="none" shape-rendering="crispEdges"><path d="${path.join('')}"/></svg>`
}
