/*
 * Turns a template and its data into one string of ESC/POS commands. Each block is rendered by
 * itself and switches its alignment, size and weight back afterwards, so blocks can stand in any
 * order. Widths are counted in normal letters and divided for larger ones before a text is broken
 * into lines.
 */
import { breakLines, padRow } from '../escpos/lines'
import { foldToPrintableAscii, printerText } from '../escpos/text'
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

const INIT = '\x1b@'
const ALIGN = { left: '\x1ba\0', center: '\x1ba\x01', right: '\x1ba\x02' }
/**
 * The high half of the size byte widens letters and the low half heightens them, so \x11 doubles
 * both and \x22 triples both. TIMES_AS_WIDE must agree with these.
 */
const SIZE = { normal: '\x1d!\0', large: '\x1d!\x11', xlarge: '\x1d!\x22' }
const TIMES_AS_WIDE = { normal: 1, large: 2, xlarge: 3 }
/** Cooks read from the other side of the pass. Letters that are taller but no wider leave the columns as they are. */
const TALL = '\x1d!\x01'
const bold = (text: string) => `\x1bE\x01${text}\x1bE\0`
const folded = (text: string | undefined) => foldToPrintableAscii(printerText(text))

/**
 * The slip as a thermal printer takes it, without the cut. Kitchens have printers of every make: only letters that
 * all of them know go there.
 */
export function renderToEscPos(
  blocks: readonly TemplateBlock[],
  { width = DEFAULT_SLIP_WIDTH, data }: RenderOptions,
): string {
  // A stored width of 0 gets past the default in the parameters, which only replaces undefined.
  const columns = width || DEFAULT_SLIP_WIDTH
  return `${INIT}${blocks.map((block) => render(block, columns, data)).join('')}\n\n\n\n`
}

function render(block: TemplateBlock, width: number, data: SlipRecord): string {
  switch (block.type) {
    case 'text':
      return styled(block, hung('', cased(block.text, block.upper), width / TIMES_AS_WIDE[sizeOf(block)]))
    case 'field': {
      const value = cased(valueAt(data, block.field), block.upper)
      // A label without a value still prints, as "TABLE:" does; only a field with neither
      // disappears.
      if (!value && !block.label) return ''
      const lead = block.label ? `${folded(block.label)} ` : ''
      return styled(block, hung(lead, value, width / TIMES_AS_WIDE[sizeOf(block)]))
    }
    case 'separator':
      return `${(block.char === '=' ? '=' : '-').repeat(width)}\n`
    case 'spacer':
      // Zero lines still feed one.
      return '\n'.repeat(Math.max(1, block.lines ?? 1))
    case 'row': {
      const value = valueAt(data, block.right) || (block.right ?? '')
      const line = `${padRow(folded(block.left), folded(value), width)}\n`
      return block.bold ? bold(line) : line
    }
    case 'items':
      // Every item ends its own last line, so the joining newline leaves a blank line between two
      // items.
      return TALL + (data.items ?? []).map((item) => itemLines(item, block, width)).join('\n') + SIZE.normal
    case 'denoms':
      return countLines(data.counts, width)
        .map((line) => `${line}\n`)
        .join('')
    // A cut block gives nothing here, as do types this renderer doesn't know.
    default:
      return ''
  }
}

type StyledBlock = Extract<TemplateBlock, { type: 'text' | 'field' }>

/**
 * Designs come from the database, so a size that SIZE lacks is possible and counts as normal.
 */
const sizeOf = ({ size }: StyledBlock) => (size && size in SIZE ? size : 'normal')

function styled(block: StyledBlock, text: string): string {
  const line = `${SIZE[sizeOf(block)]}${text}\n${SIZE.normal}`
  return (ALIGN[block.align ?? 'left'] ?? ALIGN.left) + (block.bold ? bold(line) : line) + ALIGN.left
}

/** A text that is too long for its line goes on below its own beginning, not below what stands before it. */
function hung(lead: string, text: string, width: number): string {
  // At 32 columns the lead " 2 x " takes 5 and leaves 27 for the name. In xlarge 32 / 3 is rounded
  // down to 10 letters. At least 1 remains, however long the lead is.
  const lines = breakLines(folded(text), Math.max(1, Math.floor(width) - lead.length))
  return lead + lines.replaceAll('\n', `\n${' '.repeat(lead.length)}`)
}

function itemLines(
  item: KitchenItem,
  { upper, showModifiers, showNotes }: Extract<TemplateBlock, { type: 'items' }>,
  width: number,
): string {
  // The indent is part of the lead so that wrapping counts it, then is cut off and put back
  // outside the bold text.
  const detail = (mark: string, text: string) => {
    const indent = ' '.repeat(5)
    const lines = hung(`${indent}${mark} `, cased(text, upper), width)
    return `${indent}${bold(lines.slice(indent.length))}\n`
  }
  const lines = [`${hung(itemLead(item), cased(item.productName, upper), width)}\n`]
  // An absent flag means shown; only an explicit false hides the lines.
  if (showModifiers !== false) {
    lines.push(...(item.modifiers ?? []).map((modifier) => detail('+', modifierText(modifier))))
    lines.push(...(item.removedIngredients ?? []).map((ingredient) => detail('- NO', ingredient)))
  }
  if (showNotes !== false) {
    if (item.specialNote) lines.push(detail('**', item.specialNote))
    if (item.notes) lines.push(detail('>>', item.notes))
  }
  return lines.join('')
}
