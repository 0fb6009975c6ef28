/*
 * Reads app members and their wallets, and sends manual credit to the backend. foundMembers and
 * walletOf return options for useQuery, while creditsOf returns a source for a table. A balance is
 * not read from a column but summed from the posted ledger rows. loadCredit leaves the posting to
 * one database function, which gets the idempotency key along with the checked amount.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { roundCents } from '@/shared/money'
import { numbersLike } from '@/shared/phone'
import { contains } from '@/ui/dataTable/backendRows'
import { type CreditRequest, validateAdminCreditInput } from './creditInput'

export type AppMember = Pick<
  Row<'patron_app_profiles'>,
  'id' | 'customer_id' | 'full_name' | 'member_code' | 'phone' | 'email' | 'status'
>

/** What is shorter finds half the members. */
export const SHORTEST_SEARCH = 2
/**
 * With more matches than this, the first 20 by name come back.
 */
const MOST_FOUND = 20

export const foundMembers = (customerId: string, search: string) => ({
  queryKey: ['patron_app_profiles', 'found', customerId, search],
  enabled: search.length >= SHORTEST_SEARCH,
  async queryFn(): Promise<AppMember[]> {
    // One condition for each text column and one for each number that numbersLike makes of the
    // search. They are joined with commas for or, so one match is enough, but always within the
    // customer.
    const ways = [
      ...['member_code', 'full_name', 'email'].map((column) => contains(column, search)),
      ...numbersLike(search).map((number) => contains('phone', number)),
    ]
    const { data } = await backendClient
      .from('patron_app_profiles')
      .select('id, customer_id, full_name, member_code, phone, email, status')
      .eq('customer_id', customerId)
      .or(ways.join())
      .order('full_name')
      .order('id')
      .limit(MOST_FOUND)
      .throwOnError()
    return data
  },
})

/** A wallet holds the sum of its posted rows. Null for a member who has none yet. */
export const walletOf = ({ id, customer_id }: AppMember) => ({
  queryKey: ['patron_wallets', 'of', id],
  async queryFn() {
    const { data: wallet } = await backendClient
      .from('patron_wallets')
      .select('id, currency, status')
      .eq('customer_id', customer_id)
      .eq('patron_id', id)
      .maybeSingle()
      .throwOnError()
    // Null and not undefined, which a query function may not return and which MemberCredit takes
    // for a wallet not read yet.
    if (!wallet) return null
    // Read page by page, since a sum over a cut-off result would be wrong. The id settles equal
    // times, so that rows keep their place from one page to the next.
    const posted = await readAllPages((from, to) =>
      backendClient
        .from('patron_wallet_transactions')
        .select('amount')
        .eq('wallet_id', wallet.id)
        .eq('status', 'posted')
        .order('created_at')
        .order('id')
        .range(from, to),
    )
    // Adding fractions drifts, as 0.1 + 0.2 gives 0.30000000000000004, so the sum is rounded once
    // at the end. No rows give 0.
    return { ...wallet, balance: roundCents(posted.reduce((sum, { amount }) => sum + amount, 0)) }
  },
})

/**
 * Limited to manual credits, whatever their status; order is left to the table.
 */
export const creditsOf = (walletId: string) => () =>
  backendClient
    .from('patron_wallet_transactions')
    .select('id, amount, status, reason, created_at, metadata, author:profiles(full_name)')
    .eq('wallet_id', walletId)
    .eq('transaction_type', 'admin_credit')

/** The same key loads only once, however often it is sent. */
export async function loadCredit(request: CreditRequest & { key: string }) {
  // The request carries the text as typed, so it is checked again here for the number that is
  // sent: "12.5" goes out as 12.5, in rand.
  const checked = validateAdminCreditInput(request)
  if (!checked.ok) throw new Error(checked.error)
  const { data } = await backendClient
    .rpc('admin_load_patron_wallet_credit', {
      _customer_id: request.customerId,
      _profile_id: request.profileId,
      _amount: checked.amount,
      _reason: request.reason.trim(),
      _idempotency_key: request.key,
      _reference: request.reference?.trim() || undefined,
    })
    .throwOnError()
  return data as { balance: number; replayed: boolean }
}
