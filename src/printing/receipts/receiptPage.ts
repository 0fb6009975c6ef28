/*
 * Lays a receipt out as lines of fixed-width text and wraps them in an HTML page for the browser's
 * print dialog. The logo is fetched first, then the lines are composed, escaped and put into one
 * `pre` block, and the finished page goes to a hidden frame together with the function that fits
 * the logo there. Each section returns an array of lines, empty where it has nothing to say. QR
 * codes, barcodes and loyalty details, which the slip commands can carry, have no place in this
 * layout.
 */
import { namedBuyer, type ReceiptData, receiptTitle } from '@/sale/receiptData'
import { escapeHtml } from '@/shared/html'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import {
  centreReceiptText as centred,
  formatQuantity,
  formatReceiptDate,
  formatReceiptMoney as money,
  twoColumnReceiptLine as pair,
  RECEIPT_COLUMNS,
  shortOrderNumber,
  wrapReceiptText as wrapped,
} from '../escpos/lines'
import { VENDOR } from '../vendor'
import { fitReceiptLogo, inlineReceiptLogo } from './receiptLogo'

/*
 * Receipts for printers that only the browser's print dialog reaches: 32 columns of text on an 80 mm page.
 */

const THIN = '-'.repeat(RECEIPT_COLUMNS)
const THICK = '='.repeat(RECEIPT_COLUMNS)

/**
 * The lines are worked out before the condition is looked at, so they must bear missing data. That
 * is why callers write `buyer?.name` inside a check for `buyer`, and why `payment` uses
 * conditional expressions for its amounts.
 */
const when = (condition: unknown, ...lines: string[]): string[] => (condition ? lines : [])
/**
 * Wraps first and centres each piece by itself; the other way round the padding would be wrapped
 * too.
 */
const centredLines = (text: unknown) => wrapped(text).map((line) => centred(line))

/** Prints one copy. Returns once the page is made: its dialog opens a moment later. */
export async function printReceiptHtml(receipt: ReceiptData): Promise<void> {
  // Gives undefined when the logo can't be had, and the receipt is then printed without one.
  const logo = await inlineReceiptLogo(receipt.logoUrl)
  printHtmlInHiddenFrame(receiptHtml(receipt, logo), fitReceiptLogo)
}

/**
 * Both the size for a receipt that names none and the limit for the narrower frame. Padding counts
 * towards the width, so 12 px letters have 74 - 10 = 64 mm and larger ones 80 - 8 = 72 mm.
 */
const USUAL_FONT_SIZE = 12

/** All columns have to fit beside each other: large letters take as much of the paper as slip printers reach. */
const frameOf = (fontSize: number) =>
  fontSize > USUAL_FONT_SIZE ? 'width: 80mm; padding: 5mm 4mm' : 'width: 74mm; padding: 5mm'

/** Without margins of the page, for Firefox prints its title and address there, across the shop's name. */
export function receiptHtml(receipt: ReceiptData, logo?: string): string {
  const title = `${receipt.isProforma ? 'Proforma' : 'Receipt'} ${receipt.receiptNumber}`
  const image = logo
    ? `<img class="receipt-logo" src="${escapeHtml(logo)}" alt="" onerror="this.style.display='none'">`
    : ''
  const fontSize = receipt.fontSize ?? USUAL_FONT_SIZE
  // Escaping comes after the lines are laid out: "&" takes one column on paper but five characters
  // in the markup, so escaping earlier would shift the amounts. The logo sizes in these styles
  // hold until `fitReceiptLogo` sets its own as important.
  return `<!doctype html><html><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>
@page { size: 80mm auto; margin: 0 }
* { margin: 0; padding: 0; box-sizing: border-box }
body { ${frameOf(fontSize)}; font-size: ${fontSize}px }
pre { font-family: 'Courier New', Courier, monospace; white-space: pre; overflow: hidden; line-height: 1.25; tab-size: 1 }
.receipt-logo { display: block; margin: 0 auto 2mm; max-width: 120px; max-height: 60px; object-fit: contain }
@media print { .receipt-logo { width: 25mm; max-height: 12mm } }
</style></head><body>${image}<pre>${escapeHtml(receiptText(receipt).join('\n'))}</pre></body></html>`
}

/** The lines of the receipt, each as wide as the page at most. */
export function receiptText(receipt: ReceiptData): string[] {
  // An empty string is a blank row. `payment` checks for its method itself, while the proforma and
  // account sections are decided here.
  return [
    ...head(receipt),
    ...order(receipt),
    ...items(receipt),
    ...totals(receipt),
    ...payment(receipt),
    ...when(receipt.isProforma, '', pair('TIP AMOUNT:', BLANK), pair('TOTAL + TIP:', BLANK)),
    ...when(receipt.paymentMethod?.toLowerCase() === 'account', ...accountSignature(receipt)),
    ...when(receipt.footerText, '', ...centredLines(receipt.footerText)),
    '',
    centred('Thank you for your business!'),
    ...when(receipt.copyLabel, '', centred(`*** ${receipt.copyLabel} ***`)),
    THIN,
    centred('Software driven by:'),
    centred(VENDOR.name),
    ...when(VENDOR.website, centred(VENDOR.website)),
    '',
  ]
}

/**
 * Room for handwriting: with "TOTAL + TIP:" it takes 22 of the 32 columns.
 */
const BLANK = '_'.repeat(10)

function head(receipt: ReceiptData): string[] {
  const { isProforma, tableNumber } = receipt
  return [
    ...when(isProforma, centred('*** PROFORMA ***'), centred('NOT A TAX INVOICE'), ''),
    ...when(isProforma && tableNumber, centred(`TABLE: ${tableNumber}`), ''),
    centred(receipt.businessName.toUpperCase()),
    ...centredLines(receipt.businessAddress),
    '',
    ...when(receipt.businessPhone, centred(`Tel: ${receipt.businessPhone}`)),
    ...centredLines(receipt.businessEmail),
    ...when(receipt.taxNumber, centred(`VAT No: ${receipt.taxNumber}`)),
    THICK,
    ...when(!isProforma, centred(receiptTitle(receipt))),
  ]
}

function order(receipt: ReceiptData): string[] {
  const { isRefund, originalOrderNumber, refundReason } = receipt
  const buyer = namedBuyer(receipt)
  // A refund's reason goes below its label, wrapped over as many lines as it needs, because free
  // text may not fit beside it.
  return [
    '',
    centred(isRefund ? 'REFUND #' : 'ORDER #'),
    centred(shortOrderNumber(receipt.orderNumber || receipt.receiptNumber)),
    '',
    ...when(isRefund && originalOrderNumber, pair('ORIGINAL ORDER:', originalOrderNumber)),
    ...when(isRefund && refundReason, 'REASON:', ...wrapped(refundReason)),
    pair('DATE:', formatReceiptDate(receipt.date)),
    pair('RECEIPT:', receipt.receiptNumber),
    ...when(buyer, '', 'BILL TO:', ...wrapped(buyer?.name)),
    ...when(buyer?.address, ...wrapped(buyer?.address)),
    ...when(buyer?.vat_number, `VAT No: ${buyer?.vat_number}`),
    ...when(receipt.headerText, '', ...centredLines(receipt.headerText)),
  ]
}

function items(receipt: ReceiptData): string[] {
  const count = receipt.items.reduce((sum, { quantity }) => sum + quantity, 0)
  // One item gives several lines, hence `flatMap`: its wrapped name, its quantity and amount, and
  // a line for each serial number.
  return [
    THICK,
    pair('ITEM', 'AMOUNT'),
    THIN,
    ...receipt.items.flatMap(({ name, variant, quantity, unitPrice, subtotal, serials = [] }) => [
      ...wrapped(variant ? `${name} (${variant})` : name),
      pair(`${formatQuantity(quantity)} x ${money(unitPrice)}`, money(subtotal)),
      ...serials.map((serial) => `    SN: ${serial}`),
    ]),
    THIN,
    pair('ITEMS:', formatQuantity(count)),
    THIN,
  ]
}

function totals({ discountAmount = 0, tipAmount = 0, ...receipt }: ReceiptData): string[] {
  // A VAT rate of 0 counts as none: the subtotal, the VAT and their rule go together, and the
  // total changes its label.
  return [
    ...when(discountAmount > 0, pair('DISCOUNT:', `-${money(discountAmount)}`)),
    ...when(
      receipt.vatRate,
      pair('SUBTOTAL (excl. VAT):', money(receipt.subtotal)),
      pair(`VAT (${receipt.vatRate}%):`, money(receipt.vatAmount)),
      THICK,
    ),
    pair(receipt.vatRate ? 'TOTAL (incl. VAT):' : 'TOTAL:', money(receipt.total)),
    THICK,
    ...when(tipAmount > 0, pair('TIP:', money(tipAmount))),
  ]
}

function payment({ paymentMethod, cashTendered, changeGiven }: ReceiptData): string[] {
  // Narrows the type as well, so that `toUpperCase` below needs no check. An amount of 0 is still
  // printed, as only null and undefined leave out a row.
  if (!paymentMethod) return []
  return [
    '',
    centred('PAYMENT DETAILS'),
    THIN,
    pair('METHOD:', paymentMethod.toUpperCase()),
    ...(cashTendered == null ? [] : [pair('CASH TENDERED:', money(cashTendered))]),
    ...(changeGiven == null ? [] : [pair('CHANGE:', money(changeGiven))]),
    THIN,
  ]
}

function accountSignature({ loyaltyMember }: ReceiptData): string[] {
  // Fills the row to its end: "Signature: " is followed by 21 underscores.
  const toFillIn = (label: string) => label.padEnd(RECEIPT_COLUMNS, '_')
  // The first two lines of the acknowledgement, of 41 and 38 characters, are wider than the 32
  // columns, so each is wrapped and centred by itself.
  return [
    '',
    THIN,
    centred('CHARGED TO ACCOUNT'),
    THIN,
    ...when(loyaltyMember?.name, pair('CLIENT:', loyaltyMember?.name?.toUpperCase())),
    '',
    toFillIn('Signature: '),
    '',
    toFillIn('Print name: '),
    '',
    toFillIn('Date: '),
    THIN,
    ...[
      'I acknowledge receipt of the goods listed',
      'above and agree to settle this account',
      'per the agreed terms.',
    ].flatMap(centredLines),
  ]
}
