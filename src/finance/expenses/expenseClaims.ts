import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const expenseClaimsOf = (bookId: string) => () =>
  backendClient
    .from('expense_claims')
    .select(
      '*, account:accounts(account_code, name), author:profiles(full_name), supplier:fin_suppliers(name)',
    )
    .eq('book_id', bookId)
export type ExpenseClaim = RowOf<ReturnType<typeof expenseClaimsOf>>

const WEB_ADDRESS = /^https?:\/\/\S+$/i

/** Nothing else may be opened: an address can also hold a script. */
export const receiptOf = ({ receipt_url }: Pick<ExpenseClaim, 'receipt_url'>) =>
  receipt_url && WEB_ADDRESS.test(receipt_url) ? receipt_url : null

export const expenseClaimSchema = z
  .object({
    description: z.string(),
    expense_date: z.string().check(z.minLength(1, 'Enter the day')),
    amount: z.nullable(z.number()),
    vat_amount: z.nullable(z.number()),
    tax_code: z.string(),
    account_id: z.string(),
    supplier_id: z.string(),
    receipt_url: z.union([
      z.literal(''),
      z.string().check(z.regex(WEB_ADDRESS, 'Enter an address that begins with https://')),
    ]),
  })
  .check(
    z.refine(({ amount, vat_amount }) => (vat_amount ?? 0) <= (amount ?? 0), {
      path: ['vat_amount'],
      message: 'The VAT is part of the amount',
    }),
  )

export const submitExpenseClaim =
  (bookId: string) => (change: RecordChange<z.output<typeof expenseClaimSchema>>) => {
    const { amount, vat_amount } = change.values
    const amounts = { amount: amount ?? 0, vat_amount: vat_amount ?? 0 }
    return saveRow('expense_claims', { book_id: bookId })({
      ...change,
      changes: { ...change.changes, ...amounts },
    })
  }

export interface Settlement {
  id: string
  status: 'approved' | 'rejected'
  /** Of an approved claim that is rejected after all. */
  reason?: string
}

/** Approved, a claim is posted in the same moment. */
export async function setExpenseClaimStatus({ id, status, reason }: Settlement) {
  await backendClient
    .rpc('settle_expense_claim', { _claim_id: id, _status: status, _reason: reason })
    .throwOnError()
}
