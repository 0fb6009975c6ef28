/*
 * Turns receipt data into one string of ESC/POS commands for a slip printer. The paper's width is
 * bound once into a few drawing helpers, which are handed to the parts that lay out text; each
 * part returns its own piece, and the pieces are joined in the order of printing. A printer keeps
 * its alignment and bold until told otherwise, so a part that changes them sets them back, or the
 * next one sets its own. Amounts of money are printed as they arrive, without being added up or
 * checked here.
 */
import {
  namedBuyer,
  type ReceiptData,
  type ReceiptItem,
  type ReceiptLoyaltyMember,
  receiptTitle,
} from '@/sale/receiptData'
import { ESC_POS } from '../escpos/commands'
import {
  breakLines,
  formatQuantity,
  formatReceiptDate,
  getReceiptWidth,
  lastNumberSegment,
  maskAlternateCharacters,
  formatReceiptMoney as money,
  receiptPair,
  receiptRule,
  slipStart,
} from '../escpos/lines'
import { qrCode } from '../escpos/qrCode'
import { foldToPrintableAscii, printerText } from '../escpos/text'
import { VENDOR } from '../vendor'

const { ALIGN_CENTER, ALIGN_LEFT, BOLD_OFF, BOLD_ON } = ESC_POS

/** Tabs and other leftovers of a pasted text would be commands to a printer. */
const folded = (text: string | null | undefined) => foldToPrintableAscii(printerText(text))
/**
 * The codes are there even around an empty text, but they bring no newline, so a missing text
 * leaves no blank row.
 */
const bold = (text: string) => BOLD_ON + text + BOLD_OFF
/** One line, or none for a text that isn't there. */
const line = (text: string | null | undefined, before = '') => (text ? `${before}${text}\n` : '')

/**
 * An empty text stays empty: a missing phone number takes its "Tel: " with it, and `line` then
 * prints no row.
 */
const labelled = (label: string, text: string) => text && label + text

/** What every part of a receipt is drawn with, at the width of this terminal's printer. */
function pen(width: number) {
  // These close over `width` and don't use `this`, so the parts can destructure just the ones they
  // need.
  return {
    width,
    // Brings no newline of its own: `line` or the caller adds it, whereas `rule` and `pair` end
    // their rows themselves.
    text: (text: string) => breakLines(text, width),
    rule: (character = '-') => `${receiptRule(character, width)}\n`,
    pair: (left: string, right: unknown) =>
      `${receiptPair(left, printerText(right).replace(/\n/g, ' '), width)}\n`,
  }
}
type Pen = ReturnType<typeof pen>

/** A receipt, a credit note or a proforma bill as printer commands, one character for each byte. */
export function generateReceiptCommands(data: ReceiptData, width = getReceiptWidth()): string {
  const draw = pen(width)
  // The order here is the order on paper. The checks of the payment method and the loyalty fields
  // also guard the parts behind them, which rely on those values being there. The drawer gets its
  // pulses for any method with "cash" or "split" in its name, in upper or lower case, unless it is
  // open already. The feed has to come before the cut, so that the last lines are past the knife.
  return [
    slipStart(draw.width),
    data.isProforma ? proformaHead(data) : '',
    business(data, draw),
    `\n${ALIGN_LEFT}`,
    draw.rule('='),
    orderHead(data, draw),
    buyer(data, draw),
    line(draw.text(folded(data.headerText)), `\n${ALIGN_CENTER}`),
    items(data, draw),
    totals(data, draw),
    data.paymentMethod ? payment(data, draw) : '',
    data.isProforma ? tipBlanks(draw) : '',
    data.showQRCode ? `\n${receiptQrCode(data)}` : '',
    data.loyaltyMember ? loyalty(data.loyaltyMember, draw) : '',
    data.loyaltyJoinUrl ? loyaltyInvitation(data.loyaltyJoinUrl, draw) : '',
    data.paymentMethod?.toLowerCase() === 'account' ? accountSignature(data, draw) : '',
    line(draw.text(printerText(data.footerText)), `\n${ALIGN_CENTER}`),
    `\n${ALIGN_CENTER}Thank you for your business!\n`,
    data.copyLabel ? `\n${ALIGN_CENTER}${bold(`*** ${printerText(data.copyLabel)} ***\n`)}` : '',
    `\n${ALIGN_LEFT}${draw.rule()}${ALIGN_CENTER}`,
    line(draw.text(labelled('Software driven by: ', printerText(VENDOR.name)))),
    line(draw.text(printerText(VENDOR.website))),
    !data.isDrawerOpen && /cash|split/i.test(data.paymentMethod ?? '')
      ? ESC_POS.CASH_DRAWER_KICK + ESC_POS.CASH_DRAWER_KICK_PIN5
      : '',
    ESC_POS.FEED_LINES(4),
    ESC_POS.CUT_PAPER_FEED,
  ].join('')
}

/**
 * Stands above the shop's name. In return `orderHead` leaves out its title, so that a bill marked
 * as no tax invoice isn't headed as a receipt further down.
 */
function proformaHead({ tableNumber }: ReceiptData): string {
  const table = tableNumber ? `${bold(`TABLE: ${printerText(tableNumber)}\n`)}\n` : ''
  return `${ALIGN_CENTER}${bold('*** PROFORMA ***\nNOT A TAX INVOICE\n')}\n${table}`
}

function business(data: ReceiptData, { text }: Pen): string {
  return [
    ALIGN_CENTER,
    bold(line(text(folded(data.businessName).toUpperCase()))),
    line(text(folded(data.businessAddress))),
    line(text(labelled('Tel: ', folded(data.businessPhone)))),
    line(text(folded(data.businessEmail))),
    line(text(labelled('VAT No: ', folded(data.taxNumber)))),
    line(text(labelled('Reg No: ', folded(data.registrationNumber)))),
  ].join('')
}

function orderHead(data: ReceiptData, { pair }: Pen): string {
  const { isRefund, originalOrderNumber, refundReason } = data
  // An empty order number falls back to the receipt number as well. Just the last segment is
  // printed large; the RECEIPT row below has the whole number.
  const number = lastNumberSegment(printerText(data.orderNumber || data.receiptNumber))
  return [
    ALIGN_CENTER,
    data.isProforma ? '' : bold(`${receiptTitle(data)}\n`),
    '\n',
    bold(
      `${ESC_POS.DOUBLE_SIZE_ON}${isRefund ? 'REFUND #' : 'ORDER #'}${number}\n${ESC_POS.DOUBLE_WIDTH_OFF}`,
    ),
    ALIGN_LEFT,
    isRefund && originalOrderNumber ? pair('ORIGINAL ORDER:', originalOrderNumber) : '',
    isRefund && refundReason ? pair('REASON:', refundReason) : '',
    '\n',
    pair('DATE:', formatReceiptDate(data.date)),
    pair('RECEIPT:', data.receiptNumber),
  ].join('')
}

function buyer(data: ReceiptData, { text }: Pen): string {
  const client = namedBuyer(data)
  if (!client) return ''
  return [
    `\n${bold('BILL TO:')}\n`,
    line(text(folded(client.name))),
    line(text(folded(client.address))),
    line(text(labelled('VAT No: ', folded(client.vat_number)))),
  ].join('')
}

function items(data: ReceiptData, draw: Pen): string {
  // Counts quantities and not rows: 2 of one item and 1.5 of another make 3.5.
  const count = data.items.reduce((sum, { quantity }) => sum + quantity, 0)
  return [
    `\n${ALIGN_LEFT}`,
    draw.rule('='),
    bold(draw.pair('ITEM', 'AMOUNT')),
    draw.rule(),
    ...data.items.map((item) => itemLines(item, draw) + (data.showBarcode ? barcode(item) : '')),
    draw.rule(),
    draw.pair('ITEMS:', formatQuantity(count)),
    draw.rule(),
  ].join('')
}

function itemLines(
  { name, variant, quantity, unitPrice, subtotal, serials }: ReceiptItem,
  draw: Pen,
): string {
  const title = folded(variant ? `${name} (${variant})` : name)
  return [
    `${draw.text(title)}\n`,
    draw.pair(`  ${formatQuantity(quantity)} x ${money(unitPrice)}`, money(subtotal)),
    ...(serials ?? []).map((serial) => `    SN: ${folded(serial)}\n`),
  ].join('')
}

/** Anything but digits would end the command early and print as text. */
function barcode({ barcode: digits }: ReceiptItem): string {
  // Takes exactly thirteen digits. A missing code counts as empty and one of twelve is too short:
  // such an item is printed without bars. Passing this test is also what makes `digits!` hold
  // below.
  if (!/^\d{13}$/.test(digits ?? '')) return ''
  // Height, width and the place of the digits apply to barcodes that come after them, so they go
  // in front of the code.
  const size = ESC_POS.BARCODE_HEIGHT(50) + ESC_POS.BARCODE_WIDTH(2) + ESC_POS.BARCODE_POSITION(2)
  return `${ALIGN_CENTER}${size}${ESC_POS.BARCODE_EAN13(digits!)}\n${ALIGN_LEFT}`
}

/** In the order in which a customer adds up: the subtotal has the discount in it, and the total has no tip. */
function totals(data: ReceiptData, { pair, rule }: Pen): string {
  const { discountAmount = 0, tipAmount = 0 } = data
  // A discount of 0 has no row. Without a VAT rate, or with one of 0, the subtotal and VAT rows
  // drop out with their rule, and the last label is a plain TOTAL.
  return [
    '\n',
    discountAmount > 0 ? pair('DISCOUNT:', `-${money(discountAmount)}`) : '',
    data.vatRate ? pair('SUBTOTAL (excl. VAT):', money(data.subtotal)) : '',
    data.vatRate ? pair(`VAT (${data.vatRate}%):`, money(data.vatAmount)) : '',
    data.vatRate ? rule('=') : '',
    bold(pair(data.vatRate ? 'TOTAL (incl. VAT):' : 'TOTAL:', money(data.total))),
    rule('='),
    tipAmount > 0 ? pair('TIP:', money(tipAmount)) : '',
  ].join('')
}

function payment({ paymentMethod, cashTendered, changeGiven }: ReceiptData, { pair, rule }: Pen): string {
  // Comparing with null keeps zeros: change of 0 is printed, while an amount that wasn't given has
  // no row.
  return [
    `\n${ALIGN_CENTER}${bold('PAYMENT DETAILS\n')}${ALIGN_LEFT}`,
    rule(),
    pair('METHOD:', paymentMethod!.toUpperCase()),
    cashTendered == null ? '' : pair('CASH TENDERED:', money(cashTendered)),
    changeGiven == null ? '' : bold(pair('CHANGE:', money(changeGiven))),
    rule(),
  ].join('')
}

function tipBlanks({ pair, rule }: Pen): string {
  const blank = '_'.repeat(11)
  return `\n${rule()}${pair('TIP AMOUNT:', blank)}\n${pair('TOTAL + TIP:', blank)}${rule()}`
}

/**
 * Receipt 1042 with a total of 99.5 is encoded as RECEIPT:1042:99.50.
 */
const receiptQrCode = ({ receiptNumber, total }: ReceiptData) =>
  ALIGN_CENTER + qrCode(`RECEIPT:${receiptNumber}:${total.toFixed(2)}`, 6) + ALIGN_LEFT

function loyalty(member: ReceiptLoyaltyMember, { pair, rule }: Pen): string {
  // Name and phone are masked on the slip. Points earned or redeemed appear above 0 only, but a
  // balance of 0 is printed, since just a missing one is left out.
  const { name, phone, tier, pointsEarned = 0, pointsRedeemed = 0, pointsBalance } = member
  const unit = member.programType === 'stamp_card' ? 'Stamps' : 'Points'
  return [
    `\n${rule()}${ALIGN_CENTER}${bold('LOYALTY MEMBER\n')}${ALIGN_LEFT}`,
    name ? pair('Member:', maskAlternateCharacters(name)) : '',
    phone ? pair('Phone:', maskAlternateCharacters(phone)) : '',
    tier ? pair('Tier:', tier.toUpperCase()) : '',
    pointsEarned > 0 ? pair(`${unit} Earned:`, `+${pointsEarned}`) : '',
    pointsRedeemed > 0 ? pair(`${unit} Redeemed:`, `-${pointsRedeemed}`) : '',
    pointsBalance == null ? '' : bold(pair(`${unit} Balance:`, pointsBalance)),
  ].join('')
}

function loyaltyInvitation(url: string, { rule }: Pen): string {
  const title = bold('JOIN OUR LOYALTY PROGRAM\n')
  return `\n${rule()}${ALIGN_CENTER}${title}Scan to register or check points\n\n${qrCode(url, 8)}${ALIGN_LEFT}`
}

const ACKNOWLEDGEMENT =
  'I acknowledge receipt of the goods listed\nabove and agree to settle this account\nper the agreed terms.'
/**
 * As long as the first line of the acknowledgement. On narrower paper its fixed breaks become
 * spaces and the text is broken anew, or short scraps would be left between the lines. Change the
 * wording and this number together.
 */
const SIGNATURE_LINE = 41

function accountSignature({ loyaltyMember }: ReceiptData, { width, text, pair, rule }: Pen): string {
  // Underscores fill what the label leaves: "Date: " gets 35 of them on 48 columns and 26 on 32.
  const toFillIn = (label: string) => `${label.padEnd(Math.min(SIGNATURE_LINE, width), '_')}\n`
  // Printed in full, unlike the masked name in `loyalty`; without a member the CLIENT row is left
  // out.
  const client = folded(loyaltyMember?.name).toUpperCase()
  return [
    `\n${rule()}${ALIGN_CENTER}${bold('CHARGED TO ACCOUNT\n')}${ALIGN_LEFT}`,
    client ? pair('CLIENT:', client) : '',
    `\n${toFillIn('Signature: ')}\n${toFillIn('Print name: ')}\n${toFillIn('Date: ')}`,
    rule(),
    `${ALIGN_CENTER}${text(width < SIGNATURE_LINE ? ACKNOWLEDGEMENT.replaceAll('\n', ' ') : ACKNOWLEDGEMENT)}\n${ALIGN_LEFT}`,
  ].join('')
}
