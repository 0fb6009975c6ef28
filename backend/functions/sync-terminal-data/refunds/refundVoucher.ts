import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { jsonRows } from '../rows'

export type RefundVoucher = Row<'refund_vouchers'>

/** The customer has shown his slip at this branch. */
export async function noteShown(sql: Sql, { branchId }: Place, voucherId: string): Promise<void> {
  await sql.query(
    'insert into internal.shown_vouchers (voucher_id, branch_id) values ($1, $2) on conflict do nothing',
    [voucherId, branchId],
  )
}

/** Refuses who knows no more of a voucher than its id. */
export async function requireShown(sql: Sql, { branchId }: Place, voucherId: string): Promise<void> {
  const { rows } = await sql.query(
    'select from internal.shown_vouchers where voucher_id = $1 and branch_id = $2',
    [voucherId, branchId],
  )
  if (!rows.length) throw new Refusal('Please enter the code of this voucher first.', { code: 'INVALID' })
}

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
  if (voucher?.status !== 'active') {
    throw new Refusal('Voucher not found or already redeemed', { code: 'VOUCHER_SPENT' })
  }
  if (voucher.expires_at && Date.parse(voucher.expires_at) < Date.now()) {
    throw new Refusal('This voucher has expired', { code: 'VOUCHER_SPENT' })
  }
  return voucher
}
