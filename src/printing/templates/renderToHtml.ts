/*
 * Turns a template and its data into an HTML fragment in monospace, where a column is one ch wide
 * and padded rows line up as on paper. Text passes through line, which escapes it, and the
 * surrounding pre-wrap keeps its spaces and newlines. Unlike the paper renderer it doesn't fold
 * letters to ASCII.
 */
import { escapeHtml } from '@/shared/html'
import { padRow } from '../escpos/lines'
import {
  cased,
  countLines,
  itemLead,
  type KitchenItem,
  modifierText,
  type RenderOptions,
  type SlipRecord,
  valueAt,
} from './slipRecord'
import { DEFAULT_SLIP_WIDTH, type TemplateBlock } from './slipTemplates'

const FONT_SIZES = { normal: 12, large: 18, xlarge: 26 }

/** For terminals that print in the browser's dialog, with every letter as it was typed. */
export function renderToHtml(
  blocks: readonly TemplateBlock[],
  { width = DEFAULT_SLIP_WIDTH, data }: RenderOptions,
): string {
  // Catches a width of 0 as well, which the default in the parameters lets through.
  const columns = width || DEFAULT_SLIP_WIDTH
  const lines = blocks.map((block) => render(block, columns, data)).join('')
  return `<div style="width:${columns}ch;font:12px/1.25 monospace;white-space:pre-wrap">${lines}</div>`
}

/**
 * The style isn't escaped, so it may only be built from fixed words and numbers, as styleOf does.
 */
const line = (text: string, style = '') => `<div${style && ` style="${style}"`}>${escapeHtml(text)}</div>`
const BOLD = 'font-weight:bold'

function render(block: TemplateBlock, width: number, data: SlipRecord): string {
  switch (block.type) {
    case 'text':
      return line(cased(block.text, block.upper), styleOf(block))
    case 'field': {
      const value = cased(valueAt(data, block.field), block.upper)
      const text = block.label ? `${block.label} ${value}` : value
      // A field without label and value leaves no empty line behind.
      return text.trim() ? line(text, styleOf(block)) : ''
    }
    case 'separator':
      return line((block.char === '=' ? '=' : '-').repeat(width))
    case 'spacer':
      // Zero or absent lines count as one, so the gap is at least 12px for anything but a negative
      // number.
      return `<div style="height:${12 * (block.lines || 1)}px"></div>`
    case 'row':
      return line(
        padRow(block.left ?? '', valueAt(data, block.right) || (block.right ?? ''), width),
        block.bold ? BOLD : '',
      )
    case 'items':
      // All items share one div; the double newline shows as a blank line between them.
      return line((data.items ?? []).map((item) => itemText(item, block)).join('\n\n'))
    case 'denoms':
      return line(countLines(data.counts, width).join('\n'))
    case 'cut':
      return '<div style="border-top:1px dashed;text-align:center">— cut —</div>'
    default:
      return ''
  }
}

function styleOf({ align, size, bold }: Extract<TemplateBlock, { type: 'text' | 'field' }>): string {
  // A stored size that isn't in the table falls back to 12px.
  const fontSize = FONT_SIZES[size ?? 'normal'] ?? FONT_SIZES.normal
  // Larger letters are bold here even where the design doesn't ask for it.
  const isBold = bold || fontSize > FONT_SIZES.normal
  // Only known words reach the style attribute, whatever the stored design holds.
  const side = align === 'center' || align === 'right' ? align : 'left'
  return `text-align:${side};font-size:${fontSize}px${isBold ? `;${BOLD}` : ''}`
}

function itemText(item: KitchenItem, options: Extract<TemplateBlock, { type: 'items' }>): string {
  const { upper, showModifiers, showNotes } = options
  const lines = [itemLead(item) + cased(item.productName, upper)]
  if (showModifiers !== false) {
    for (const modifier of item.modifiers ?? []) lines.push(`     + ${cased(modifierText(modifier), upper)}`)
  }
  if (showNotes !== false && item.notes) lines.push(`     >> ${cased(item.notes, upper)}`)
  return lines.join('\n')
}
