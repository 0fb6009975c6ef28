/*
 * Gathers returned containers into lines, values them and has the backend issue a voucher for
 * them. The lines belong to the caller: adding to them gives back a new array, which can then be
 * totalled or sent off with an id and a customer name. A separate query reads a branch's latest
 * returns.
 */
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { multiplyMoney, roundCents } from '@/shared/money'
import type { DepositItem } from './deposits'

export interface ReturnedItem {
  depositItemId: string
  name: string
  unitAmount: number
  qty: number
}

export const worthOf = ({ unitAmount, qty }: ReturnedItem) => multiplyMoney(unitAmount, qty)

export const totalOf = (items: readonly ReturnedItem[]) =>
  roundCents(items.reduce((sum, item) => sum + worthOf(item), 0))

/** One line for each kind of container, however often it is counted. */
export function addReturned(items: readonly ReturnedItem[], item: DepositItem, qty: number): ReturnedItem[] {
  if (items.some(({ depositItemId }) => depositItemId === item.id)) {
    // Counting a kind again raises its quantity alone: 3 and then 2 more make one line of 5, at
    // the unit amount taken when the line was first added.
    return items.map((line) => (line.depositItemId === item.id ? { ...line, qty: line.qty + qty } : line))
  }
  return [...items, { depositItemId: item.id, name: item.name, unitAmount: item.deposit_amount ?? 0, qty }]
}

export interface EmptiesVoucher {
  voucher_code: string
  amount: number
  expires_at: string
  items: { name: string; qty: number; total_amount: number }[]
}

export interface EmptiesReturn {
  /** The voucher's, which stays the same until its answer is there. */
  id: string
  items: readonly ReturnedItem[]
  customerName: string
}

export async function issueEmptiesVoucher(
  { tenantId, branchId }: PartialPlace,
  { id, items, customerName }: EmptiesReturn,
): Promise<EmptiesVoucher> {
  // Both checks come before the request, so without a full place or any item nothing is sent.
  if (!tenantId || !branchId) throw new Error('Branch context required')
  if (!items.length) throw new Error('Add at least one item')
  // Ids and quantities go out, but not the unit amounts held here, so the voucher's amount is the
  // one in the answer and not a total sent along.
  const { data } = await backendClient
    .rpc('issue_empties_voucher', {
      _id: id,
      _branch_id: branchId,
      _items: items.map(({ depositItemId, qty }) => ({ deposit_item_id: depositItemId, qty })),
      _customer_name: customerName,
    })
    .throwOnError()
  return data as unknown as EmptiesVoucher
}

const RECENT = 20

/**
 * The second sort, by id, settles the order of returns with the same created_at; without it the
 * cut at 20 could fall differently from one read to the next.
 */
export const recentReturnsQuery = (branchId: string) => ({
  queryKey: ['empties_returns', branchId],
  async queryFn() {
    const { data } = await backendClient
      .from('empties_returns')
      .select('id, qty, total_amount, created_at, deposit_items(name), refund_vouchers(voucher_code)')
      .eq('branch_id', branchId)
      .order('created_at', { ascending: false })
      .order('id')
      .limit(RECENT)
      .throwOnError()
    return data
  },
})

export type RecentReturn = Awaited<ReturnType<ReturnType<typeof recentReturnsQuery>['queryFn']>>[number]
