/**
 * Describes slips as lists of blocks and holds the built-in list for each type of slip. Renderers
 * go through a list from top to bottom and look up the paths in the slip's data, so a list fixes
 * order and wording while the till supplies the values. The constants hold blocks and styles that
 * several lists share; they are spread into a block beside its own id, and where both name a
 * property the later one wins. A new type needs a list here, because DEFAULT_TEMPLATES is keyed by
 * all of them.
 */
export type SlipType = 'kitchen' | 'bar' | 'cashup'

/**
 * The look of text and field blocks. Everything is optional, and both renderers take a missing or
 * unknown alignment as left and a missing or unknown size as normal.
 */
interface LineStyle {
  align?: 'left' | 'center' | 'right'
  /** Twice and three times as wide and tall as usual. */
  size?: 'normal' | 'large' | 'xlarge'
  /**
   * On the page, large and xlarge are bold even without it.
   */
  bold?: boolean
  /**
   * In a field this changes the value only; the label prints as it is written. Capitals are made
   * before paper folds its letters, so "Zoë" becomes "ZOË" and then "ZOE".
   */
  upper?: boolean
}

/** One piece of a slip as companies design it. Where a value comes from is a path such as "patron.name". */
export type TemplateBlock = { id: string } & (
  | ({ type: 'text'; text?: string } & LineStyle)
  | ({ type: 'field'; field?: string; label?: string } & LineStyle)
  | { type: 'separator'; char?: string }
  | { type: 'spacer'; lines?: number }
  /** `right` is a path, or a text of its own where no value has that name. */
  | { type: 'row'; left?: string; right?: string; bold?: boolean }
  | { type: 'items'; showModifiers?: boolean; showNotes?: boolean; upper?: boolean }
  | { type: 'denoms' }
  | { type: 'cut' }
)

/**
 * What loadTemplate returns, whether designed or built in. The order of the blocks is the order on
 * paper.
 */
export interface SlipTemplate {
  blocks: readonly TemplateBlock[]
  /** Characters in a line. */
  width: number
}

/**
 * Also used by loadTemplate and both renderers when a stored width is 0 or missing.
 */
export const DEFAULT_SLIP_WIDTH = 32

/**
 * Twice the width leaves 16 letters in a line of 32, so "NEW ORDER" fits, while a longer business
 * name goes on in the next line. The constants are const so that "center" keeps its literal type
 * and fits a TemplateBlock.
 */
const TITLE = { align: 'center', size: 'large', bold: true } as const
/**
 * Three times the width leaves 10 letters of 32. "# 0042" takes 6 of them, the space coming from
 * the renderer.
 */
const CALLED_OUT = { align: 'center', size: 'xlarge', bold: true } as const
const CENTRED = { align: 'center' } as const

/** The labels are as long as each other, so that the values stand below each other. */
const TABLE = { type: 'field', field: 'tableNumber', label: 'TABLE: ' } as const
const STAFF = { type: 'field', field: 'waiterName', label: 'STAFF: ', upper: true } as const
/**
 * Two spaces bring "TIME:" to the 7 characters of "TABLE: ". The renderer adds one more, so each
 * value starts in the ninth column, as in "TIME:   13:05".
 */
const TIME = { type: 'field', field: 'time', label: 'TIME:  ' } as const
/**
 * Leaving out the two show flags would have the same effect, since only false hides lines.
 * Capitals, however, have to be asked for.
 */
const ITEMS = { type: 'items', showModifiers: true, showNotes: true, upper: true } as const

/** For companies that have designed none of their own, and for tills without a connection. */
export const DEFAULT_TEMPLATES: Record<SlipType, readonly TemplateBlock[]> = {
  kitchen: [
    { id: 'a', type: 'text', text: 'NEW ORDER', ...TITLE },
    { id: 'b', type: 'field', field: 'orderNumberDisplay', label: '#', ...CALLED_OUT },
    { id: 'c', type: 'spacer', lines: 1 },
    { id: 'd', type: 'separator', char: '=' },
    { id: 'e', type: 'field', field: 'stationName', align: 'center', upper: true, bold: true },
    { id: 'f', type: 'separator', char: '=' },
    { id: 'g', ...TABLE },
    { id: 'h', type: 'field', field: 'orderType', label: 'TYPE:  ', upper: true },
    { id: 'i', ...STAFF },
    { id: 'j', ...TIME },
    { id: 'k', type: 'separator', char: '-' },
    { id: 'l', ...ITEMS },
    { id: 'm', type: 'separator', char: '=' },
    { id: 'n', type: 'cut' },
  ],
  bar: [
    { id: 'a', type: 'text', text: 'BAR ORDER', ...TITLE },
    { id: 'b', type: 'field', field: 'orderNumberDisplay', label: '#', ...CALLED_OUT },
    { id: 'c', type: 'spacer', lines: 1 },
    { id: 'd', type: 'separator', char: '=' },
    { id: 'e', ...TABLE },
    { id: 'f', ...STAFF },
    { id: 'g', ...TIME },
    { id: 'h', type: 'separator', char: '-' },
    { id: 'i', ...ITEMS },
    { id: 'j', type: 'separator', char: '=' },
    { id: 'k', type: 'cut' },
  ],
  cashup: [
    { id: 'a', type: 'field', field: 'businessName', ...TITLE, upper: true },
    { id: 'b', type: 'text', text: 'Z-REPORT & CASH-UP', align: 'center', bold: true },
    { id: 'c', type: 'field', field: 'dateTime', ...CENTRED },
    { id: 'd', type: 'field', field: 'terminalShort', label: 'Terminal:', ...CENTRED },
    { id: 'e', type: 'field', field: 'cashUpByName', label: 'Cashed Up By:', ...CENTRED },
    { id: 'f', type: 'separator', char: '=' },
    { id: 'g', type: 'text', text: '-- SALES SUMMARY --', ...CENTRED },
    { id: 'h', type: 'row', left: 'Transactions:', right: 'txCount' },
    { id: 'i', type: 'row', left: 'TOTAL REVENUE:', right: 'totalRevenueR', bold: true },
    { id: 'j', type: 'separator', char: '-' },
    { id: 'k', type: 'text', text: '-- PAYMENT BREAKDOWN --', ...CENTRED },
    { id: 'l', type: 'row', left: 'Cash:', right: 'cashSalesR' },
    { id: 'm', type: 'row', left: 'Card:', right: 'cardSalesR' },
    { id: 'n', type: 'row', left: 'Split:', right: 'splitSalesR' },
    { id: 'o', type: 'separator', char: '-' },
    { id: 'p', type: 'row', left: 'VAT (15%):', right: 'totalVatR' },
    { id: 'q', type: 'row', left: 'Discounts:', right: 'totalDiscountsR' },
    { id: 'r', type: 'row', left: 'Refunds:', right: 'totalRefundsR' },
    { id: 's', type: 'separator', char: '=' },
    { id: 't', type: 'text', text: '-- CASH-UP COUNT --', ...CENTRED },
    { id: 'u', type: 'denoms' },
    { id: 'v', type: 'separator', char: '-' },
    { id: 'w', type: 'row', left: 'TOTAL COUNTED:', right: 'totalCountedR', bold: true },
    { id: 'wf', type: 'row', left: 'Opening Float:', right: 'openingFloatR' },
    { id: 'x', type: 'row', left: 'Expected Cash:', right: 'expectedR' },
    { id: 'xn', type: 'text', text: '  (incl. float)', align: 'left' },
    { id: 'y', type: 'row', left: 'CASH VARIANCE:', right: 'varianceR', bold: true },
    { id: 'gs', type: 'separator', char: '=' },
    { id: 'gh', type: 'text', text: '-- ALL TENDERS RECON --', ...CENTRED },
    { id: 'gc', type: 'row', left: 'Cash Counted:', right: 'totalCountedR' },
    { id: 'gcd', type: 'row', left: 'Card Captured:', right: 'cardCountedR' },
    { id: 'go', type: 'row', left: 'Other Captured:', right: 'otherCountedR' },
    { id: 'gt', type: 'row', left: 'TOTAL CAPTURED:', right: 'grandCountedR', bold: true },
    { id: 'ge', type: 'row', left: 'Turnover + Float:', right: 'grandExpectedR' },
    { id: 'gv', type: 'row', left: 'GRAND VARIANCE:', right: 'grandVarianceR', bold: true },
    { id: 'z', type: 'separator', char: '=' },
    { id: 'cut', type: 'cut' },
  ],
}

/**
 * The outer object is new for each call, but the blocks are the shared list itself. Changing them
 * would change every later slip of that type, which is why they are readonly.
 */
export const defaultTemplate = (type: SlipType): SlipTemplate => ({
  blocks: DEFAULT_TEMPLATES[type],
  width: DEFAULT_SLIP_WIDTH,
})
