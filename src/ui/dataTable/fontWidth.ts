/** What columns mostly hold, and how wide the office's own font writes it. Their widths are given for that one. */
const SAMPLE = 'Sale 31 Dec 2026, 18:44 R1 234.50'
const USUAL_WIDTH = 229

let known: { font: string; factor: number } | undefined

/** How much more room the company's font takes: half a day or half an amount would read like another one. */
export function fontWidth(): number {
  const font = getComputedStyle(document.body).fontFamily
  if (known?.font === font) return known.factor
  const pen = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  if (!pen || !font) return 1
  pen.font = `14px ${font}`
  const factor = Math.max(1, pen.measureText(SAMPLE).width / USUAL_WIDTH)
  // Until its file has come, another font stands in.
  if (document.fonts.status === 'loaded') known = { font, factor }
  return factor
}
