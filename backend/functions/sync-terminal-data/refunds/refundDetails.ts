import type { Sql } from '../../../db/database'
import type { Place } from '../../runtime/terminals'

/** What one refund returned of a sale, and what became of its money. */
export interface RefundDetails {
  refundId: string
  refundNumber: string
  /** What the goods are worth, which is what the customer gets or spends on others. */
  totalAmount: number
  tender: 'cash' | 'card' | 'voucher'
  reason: string
  createdAt: string
  saleId: string | null
  orderNumber: string | null
  customerName: string | null
  patronId: string | null
  /** The sale below zero in which it was paid out. Null while the customer waits for it. */
  paidSaleId: string | null
  /** How much of it goes back to where the sale was paid from, before anybody gets cash. */
  credits: { account: number; wallet: number; voucher: number }
  /** Worth nothing until the refund is paid out. Null for refunds that need none. */
  voucher: RefundSlip | null
  lines: RefundedLine[]
}

export interface RefundSlip {
  code: string
  amount: number
  left: number
  status: 'waiting' | 'active' | 'redeemed'
  expiresAt: string | null
}

export interface RefundedLine {
  id: string
  saleItemId: string | null
  productId: string | null
  /** Of a combo that came back, so that its category gives the money back too. */
  comboId: string | null
  name: string
  quantity: number
  /** Of the whole line, with VAT, as a positive amount. */
  amount: number
  vatType: string | null
  barcode: string | null
}

export async function refundDetails(
  sql: Sql,
  place: Pick<Place, 'branchId'>,
  refundId: string,
): Promise<RefundDetails | null> {
  const { rows } = await sql.query<{ refund: RefundDetails }>(
    'select internal.refund_details(id) as refund from refunds where id = $1 and branch_id = $2',
    [refundId, place.branchId],
  )
  return rows[0]?.refund ?? null
}
