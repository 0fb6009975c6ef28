import type { Row } from '@/core/writes'
import type { AppliedVoucher, CartState } from './cart/cart'
import type { CartLine } from './cart/cartLine'
import type { ActivePriceLevel } from './cart/priceLevel'
import type { SaleTotals } from './cart/totals'
import type { OpenOrder } from './openOrder'
import type { SplitSale } from './splitSale'

/**
 * Whoever the sale is for: a member, a member registered on this terminal while it was offline (his id begins
 * with "local-"), or a debtor of the company's books.
 */
export interface SelectedPatron {
  id: string
  name: string | null
  phone_number?: string | null
  email?: string | null
  loyalty_points?: number | null
  lifetime_points?: number | null
  tier?: string | null
  last_visit?: string | null
  price_level_id?: string | null
  /** "fin_customer" marks a debtor; the fields below are his. */
  source?: string
  fin_customer_id?: string
  client_code?: string | null
  credit_limit?: number
  credit_status?: string
  is_on_hold?: boolean
  address?: string | null
  vat_number?: string | null
}

export const isDebtor = (patron: Pick<SelectedPatron, 'source'>) => patron.source === 'fin_customer'

/** The account that the patron may buy on. */
export interface TillPatronAccount {
  /** Of a debtor "fc:" and his id. */
  id: string
  account_number: string
  /** What he owes, as last known. */
  balance: number
  /** At 0 nothing is sold on account. */
  credit_limit: number
  status: string
  patronName: string | null
  kind?: 'debtor'
}

/** The member's wallet in the customer app. */
export interface TillAppWallet {
  id: string
  status: string
  balance: number
  memberName: string | null
  memberPhone: string | null
}

/** Who signed in at the till's launcher. */
export interface SignedInStaff {
  id: string
  full_name: string | null
  waiter_code?: string | null
}

/** A table of the floor plan, or only the number of one. */
export interface SelectedTable {
  id?: string | null
  table_number?: string | null
  guest_count?: number | null
}

/** As terminal sign-in keeps it under `terminal_session`. */
export interface SaleTerminal {
  terminal_id: string | null
  branch_id: string
  customer_id: string | null
  user_id?: string | null
}

export type LoyaltySettings = Row<'loyalty_settings'>

/** The sale as it stood when its payment was accepted. The till is empty by then and may ring up the next one. */
export interface SaleSnapshot {
  clientSaleId: string
  /** The shift whose drawer takes the cash, by the backend's id or the device's own. */
  cashSessionId?: string | null
  cart: CartLine[]
  totals: SaleTotals
  discountReason: string | null
  selectedTable: SelectedTable | null
  orderType: string
  selectedPatron: SelectedPatron | null
  patronAccount: TillPatronAccount | null
  priceLevel: ActivePriceLevel | null
  activeWaiter: SignedInStaff | null
  loyaltySettings: LoyaltySettings | null
  /** The stored order that is being paid. Missing in snapshots of an earlier release. */
  openOrder?: OpenOrder | null
  /** Set when several people pay, each his own bill. */
  split?: SplitSale | null
  /** What a refund voucher has paid already. */
  voucherAmount?: number
  voucher?: AppliedVoucher | null
  session: SaleTerminal
}

/** The cart of a sale that failed, to be put back into the till and paid again under the same id. */
export function cartOfSnapshot(snapshot: SaleSnapshot, chargedTender: CartState['chargedTender']): CartState {
  const { tipAmount, loyaltyDiscount, discountAmount } = snapshot.totals
  return {
    lines: snapshot.cart,
    tipAmount,
    loyaltyDiscount,
    discountAmount,
    discountReason: snapshot.discountReason,
    clientSaleId: snapshot.clientSaleId,
    chargedTender,
    voucher: snapshot.voucher ?? null,
  }
}
