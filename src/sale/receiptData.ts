import { type CartLine, packNote } from './cart/cartLine'
import { lineAmount } from './cart/totals'
import { isDebtor, type SelectedPatron } from './saleSnapshot'

export interface ReceiptItem {
  name: string
  quantity: number
  unitPrice: number
  subtotal: number
  barcode?: string
  variant?: string
  /** Of the serialised units sold. */
  serials?: string[]
}

export interface ReceiptLoyaltyMember {
  name: string | null
  phone?: string | null
  tier?: string | null
  programType?: string | null
  pointsEarned?: number
  pointsRedeemed?: number
  pointsBalance?: number
}

/** A client of the books, who may claim the VAT back. */
export interface ReceiptBuyer {
  name: string | null
  address?: string | null
  vat_number?: string | null
}

/** Everything that a receipt, a credit note or a proforma bill prints; amounts with VAT. */
export interface ReceiptData {
  businessName: string
  businessAddress?: string
  businessPhone?: string
  businessEmail?: string
  taxNumber?: string
  registrationNumber?: string
  headerText?: string
  footerText?: string
  logoUrl?: string
  receiptNumber: string
  orderNumber?: string
  tableNumber?: string
  date: Date
  items: ReceiptItem[]
  /** Without VAT, after the discount. */
  subtotal: number
  /** In per cent, of standard-rated goods. 0 where nobody charges VAT: then the paper doesn't speak of it. */
  vatRate: number
  vatAmount: number
  discountAmount?: number
  /** Not in the total. */
  tipAmount?: number
  total: number
  paymentMethod?: string
  cashTendered?: number
  changeGiven?: number
  /** The drawer stands open already, or needn't: by the time the receipt prints it may be shut again. */
  isDrawerOpen?: boolean
  isProforma?: boolean
  isRefund?: boolean
  originalOrderNumber?: string
  refundReason?: string
  buyer?: ReceiptBuyer
  loyaltyMember?: ReceiptLoyaltyMember
  loyaltyJoinUrl?: string
  showBarcode?: boolean
  showQRCode?: boolean
  /** On pages of the browser. Slip printers have letters of their own. */
  fontSize?: number
  /** Where it has none, the printer gives one to each when it prints more than one. */
  copyLabel?: string
}

/** Only who charges VAT may call his paper a tax invoice. */
export function receiptTitle({ isRefund, vatRate }: ReceiptData): string {
  if (isRefund) return '*** CREDIT NOTE ***'
  return vatRate ? 'TAX INVOICE' : 'INVOICE'
}

/** In rand, with VAT. Beyond it a tax invoice counts only with the buyer's name, address and VAT number. */
const UNNAMED_UP_TO = 5000

export const namedBuyer = ({ buyer, total, vatRate, isProforma }: ReceiptData): ReceiptBuyer | undefined =>
  vatRate > 0 && !isProforma && Math.abs(total) > UNNAMED_UP_TO ? buyer : undefined

export const buyerOf = (patron: SelectedPatron | null): ReceiptBuyer | undefined =>
  patron && isDebtor(patron)
    ? { name: patron.name, address: patron.address, vat_number: patron.vat_number }
    : undefined

export function receiptItems(lines: readonly CartLine[]): ReceiptItem[] {
  return lines.map((line) => ({
    name: line.name,
    quantity: line.quantity,
    unitPrice: line.price,
    subtotal: lineAmount(line),
    barcode: line.barcode,
    // Scanned variants carry it in their name.
    variant: line.name.endsWith(`(${line.variantName})`)
      ? packNote(line)
      : (line.variantName ?? packNote(line)),
    serials: line.selectedUnitLabels?.length ? line.selectedUnitLabels : undefined,
  }))
}
