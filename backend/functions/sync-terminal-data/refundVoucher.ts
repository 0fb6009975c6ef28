/*
 * Finds a voucher of one company, locks its row and hands it over only while it is active and has
 * not expired, so that the caller can spend it within the same transaction.
 */
import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import { jsonRows } from './rows'

export type RefundVoucher = Row<'refund_vouchers'>

/** The company's voucher, by the column that the till knows, while it may still be spent. */
export async function spendableVoucher(
  sql: Sql,
  tenantId: string,
  column: 'id' | 'voucher_code',
  value: string,
): Promise<RefundVoucher> {
  const [voucher] = await jsonRows<RefundVoucher>(
    sql,
    `select * from refund_vouchers where tenant_id = $1 and ${column} = $2 for no key update`,
    [tenantId, value],
  )
  // A voucher that was not found is undefined and gets the same answer as a spent one.
  if (voucher?.status !== 'active') {
    throw new Refusal('Voucher not found or already redeemed', { code: 'VOUCHER_SPENT' })
  }
  // Without an expiry date it stays good.
  if (voucher.expires_at && Date.parse(voucher.expires_at) < Date.now()) {
    throw new Refusal('This voucher has expired', { code: 'VOUCHER_SPENT' })
  }
  return voucher
}
