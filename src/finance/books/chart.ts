import { roundCents } from '@/shared/money'
import { z } from '@/shared/zod'
import { type Account, isDebitType, isHeading } from '../ledger/accounts'

export const ACCOUNT_TYPES = [
  { value: 'asset', label: 'Asset' },
  { value: 'liability', label: 'Liability' },
  { value: 'equity', label: 'Equity' },
  { value: 'revenue', label: 'Revenue' },
  { value: 'expense', label: 'Expense' },
] as const

export interface ChartRow {
  account: Account
  /** Of a heading it is what stands below it. */
  balance: number
  rows: ChartRow[]
}

/** Above zero is the account's own side. */
const sideOf = ({ account_type }: Account) => (isDebitType(account_type) ? 1 : -1)

/** The accounts below one heading, or those that stand below none, with the figures that they show. */
export function chartTree(accounts: readonly Account[], parentId: string | null = null): ChartRow[] {
  return accounts
    .filter(({ parent_id }) => parent_id === parentId)
    .map((account) => {
      const rows = chartTree(accounts, account.id)
      const below = rows.reduce((sum, row) => sum + row.balance * sideOf(row.account), 0)
      return {
        account,
        rows,
        balance: isHeading(account) ? roundCents(below * sideOf(account)) : account.balance,
      }
    })
}

/** Where an account can stand: below any heading but itself and those that stand below it. */
export function parentsFor(accounts: readonly Account[], id: string | undefined): Account[] {
  const isWithin = ({ id: own, parent_id }: Account): boolean => {
    if (own === id) return true
    const parent = accounts.find((account) => account.id === parent_id)
    return parent !== undefined && isWithin(parent)
  }
  return accounts.filter((account) => isHeading(account) && !(id && isWithin(account)))
}

export const accountSchema = z.object({
  account_code: z.string().check(z.trim(), z.minLength(1, 'Enter a code')),
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  account_type: z.string(),
  sub_type: z.string().check(z.trim()),
  parent_id: z.string(),
  is_vat_account: z.boolean(),
})
