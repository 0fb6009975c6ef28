import { escapeHtml } from '@/shared/html'
import { printHtmlInWindow } from '@/shared/printPage'
import { bars } from './bars'
import type { LabelledProduct, LabelTemplate } from './labels'

export type LabelLayout = Pick<
  LabelTemplate,
  'width_mm' | 'height_mm' | 'show_name' | 'show_barcode' | 'show_price' | 'show_date'
>

/** Browsers scale a page to the paper unless its size is left to them, and Firefox prints its title into the page's margins. */
const STYLE = `
@page { size: auto; margin: 0 }
body { margin: 5mm }
.label {
  display: inline-flex; flex-direction: column; box-sizing: border-box; overflow: hidden; vertical-align: top;
  margin: 2mm; padding: 4mm; border: 1px solid #ddd; font: 8pt sans-serif; break-inside: avoid;
}
.label div { flex: none; overflow-wrap: anywhere }
/* A long name gives way: a label without its price is worth nothing. */
.label .name { flex: 0 1 auto; min-height: 1.2em; overflow: hidden; margin-bottom: 2mm; font: bold 9pt/1.2 sans-serif }
/* The bars take what the lines leave. */
.label .bars { flex: 1 0.01 5mm; width: 100%; min-height: 2.5mm; max-height: 12mm; margin-bottom: 0.5mm }
.label .name:has(+ .bars) { margin-bottom: 0.5mm }
.code { margin-bottom: 1mm; font: 10pt monospace }
.bars + .code { margin-bottom: 0 }
.price { font-size: 12pt; font-weight: bold }
.date { color: #666; font-size: 7pt }
`

/** A page with one label for each product, at the size that they have on paper. */
export function labelSheet(layout: LabelLayout, products: readonly LabelledProduct[]): string {
  const today = new Date().toLocaleDateString()
  const size = `width:${layout.width_mm || 50}mm;height:${layout.height_mm || 30}mm`
  const line = (isShown: boolean, name: string, text: string) =>
    isShown ? `<div class="${name}">${escapeHtml(text)}</div>` : ''
  const labels = products.map(
    ({ name, sku, barcode, price }) =>
      `<div class="label" style="${size}">${[
        line(layout.show_name, 'name', name),
        layout.show_barcode ? bars(barcode) : '',
        line(layout.show_barcode, 'code', sku || barcode || '—'),
        line(layout.show_price, 'price', `R${price.toFixed(2)}`),
        line(layout.show_date, 'date', today),
      ].join('')}</div>`,
  )
  return `<!doctype html><html><head><meta charset="utf-8"><title>Labels - Tillora</title><style>${STYLE}</style></head><body>${labels.join('')}</body></html>`
}

/** False where the browser has blocked the window. */
export const printLabelSheet = (layout: LabelLayout, products: readonly LabelledProduct[]): boolean =>
  printHtmlInWindow(labelSheet(layout, products))
