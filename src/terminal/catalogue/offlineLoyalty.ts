import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row, TableName } from '@/core/writes'

/*
 * What members have: their points, their accounts and the vouchers that were used lately. The till reads these while
 * it has no line. An update leaves alone what this device hasn't sent yet.
 */

export interface PatronPointsEntry {
  patron_id: string
  customer_id: string
  balance: number
  lifetime: number
  tier: string | null
  updated_at: string
}

export interface PatronAccountBalanceEntry {
  patron_id: string
  customer_id: string
  balance: number
  credit_limit: number
  status: string | null
  updated_at: string
}

export interface VoucherRedemptionEntry {
  voucher_code: string
  voucher_id: string | null
  tenant_id: string
  branch_id: string | null
  patron_id: string | null
  sale_client_id: string | null
  discount_amount: number
  redeemed_at_local: string
  redeemed_by: string | null
  /** "pending" until the backend has it. */
  status: 'pending' | 'sent'
  attempts: number
  /** Made for the first attempt to send it, so that the backend recognises a second. */
  redemption_id?: string
  /** The voucher was taken off again, and gets its money back. */
  is_returned?: true
  last_error?: string
  /** The backend had nothing to take: another till was first. It is asked again, for that one may give it back. */
  is_refused?: boolean
}

export async function writePatronPointsCache(entries: readonly PatronPointsEntry[]): Promise<number> {
  await offlineStorage.bulkSet(STORES.PATRON_POINTS_CACHE, entries)
  return entries.length
}

export async function writePatronAccountBalanceCache(
  entries: readonly PatronAccountBalanceEntry[],
): Promise<number> {
  await offlineStorage.bulkSet(STORES.PATRON_ACCOUNT_BALANCE_CACHE, entries)
  return entries.length
}

export async function writeVoucherRedemptionCacheFromServer(
  entries: readonly VoucherRedemptionEntry[],
): Promise<number> {
  const byCode = new Map<IDBValidKey, VoucherRedemptionEntry>(
    entries.map((entry) => [entry.voucher_code, { ...entry, status: 'sent' }]),
  )
  await offlineStorage.update<VoucherRedemptionEntry>(
    STORES.VOUCHER_REDEMPTION_CACHE,
    [...byCode.keys()],
    (known, code) => (known?.status === 'pending' ? undefined : byCode.get(code)),
  )
  return entries.length
}

const REMEMBER_REDEMPTIONS_MS = 90 * 86_400_000

/** Reads all of a company's rows, each table once. */
type ReadTable = <Table extends TableName>(table: Table) => Promise<Row<Table>[]>

export async function cachePatronPoints(read: ReadTable): Promise<number> {
  const updated_at = new Date().toISOString()
  const patrons = await read('patrons')
  return writePatronPointsCache(
    patrons.map(({ id, customer_id, loyalty_points, lifetime_points, tier }) => ({
      patron_id: id,
      customer_id,
      balance: loyalty_points,
      lifetime: lifetime_points,
      tier,
      updated_at,
    })),
  )
}

export async function cachePatronAccountBalances(read: ReadTable): Promise<number> {
  const updated_at = new Date().toISOString()
  const accounts = await read('patron_accounts')
  return writePatronAccountBalanceCache(
    accounts.map(({ patron_id, customer_id, balance, credit_limit, status }) => ({
      patron_id,
      customer_id,
      balance,
      credit_limit,
      status,
      updated_at,
    })),
  )
}

/** A voucher that is no longer active isn't taken offline anyway, so its uses need no remembering. */
export async function cacheRecentRedemptions(read: ReadTable): Promise<number> {
  const since = new Date(Date.now() - REMEMBER_REDEMPTIONS_MS).toISOString()
  const codes = new Map((await read('vouchers')).map(({ id, code }) => [id, code]))
  const redemptions = await read('voucher_redemptions')
  const entries = redemptions.flatMap((row): VoucherRedemptionEntry[] => {
    const voucher_code = codes.get(row.voucher_id ?? '')
    if (!voucher_code || new Date(row.redeemed_at).toISOString() < since) return []
    return [
      {
        voucher_code,
        voucher_id: row.voucher_id,
        tenant_id: row.tenant_id,
        branch_id: row.branch_id,
        patron_id: row.patron_id,
        sale_client_id: null,
        discount_amount: row.discount_amount,
        redeemed_at_local: row.redeemed_at,
        redeemed_by: row.redeemed_by,
        status: 'sent',
        attempts: 0,
      },
    ]
  })
  return writeVoucherRedemptionCacheFromServer(entries)
}
