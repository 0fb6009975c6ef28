import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'

export type Account = Row<'accounts'>

/** Each list of some accounts below narrows this one, so that a book's accounts are read once. */
export const chartOf = (bookId: string) => ({
  queryKey: ['accounts', 'chart', bookId],
  queryFn: () =>
    readAllPages<Account>((from, to) =>
      backendClient
        .from('accounts')
        .select('*')
        .eq('book_id', bookId)
        .order('account_code')
        .order('id')
        .range(from, to),
    ),
})

export const isHeading = ({ sub_type }: Pick<Account, 'sub_type'>) => sub_type === 'header'

/** Whose balance above zero is a debit. */
export const isDebitType = (type: string) => type === 'asset' || type === 'expense'

export const accountLabel = ({ account_code, name }: Pick<Account, 'account_code' | 'name'>) =>
  `${account_code} - ${name}`

export const accountOptions = (accounts: readonly Account[]) =>
  accounts.map((account) => ({ value: account.id, label: accountLabel(account) }))

const open = (accounts: readonly Account[]) =>
  accounts.filter((account) => account.is_active && !isHeading(account))

/** What can be posted to. */
export const postingAccountsOf = (bookId: string) => ({ ...chartOf(bookId), select: open })

const spent = (accounts: readonly Account[]) =>
  open(accounts).filter(({ account_type }) => account_type === 'expense')

const invoiced = (accounts: readonly Account[]) =>
  open(accounts).filter(
    ({ account_type, sub_type }) => account_type === 'expense' || sub_type === 'fixed_asset',
  )

/** What money may be spent on beside goods. */
export const expenseAccountsOf = (bookId: string) => ({ ...chartOf(bookId), select: spent })

/** A supplier's invoice may also be for something that lasts for years. */
export const invoicedAccountsOf = (bookId: string) => ({ ...chartOf(bookId), select: invoiced })
