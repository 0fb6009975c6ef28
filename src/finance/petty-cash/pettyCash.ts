import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** Cash boxes are filled from the bank or by a till's drawer; the backend posts what moves and keeps the balance. */
export const pettyCashOf = (bookId: string) => ({
  queryKey: ['petty_cash_accounts', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('petty_cash_accounts')
      .select('id, name, float_amount, current_balance, linked_gl_account_id')
      .eq('book_id', bookId)
      .eq('is_active', true)
      .order('name')
      .order('id')
      .throwOnError()
    return data
  },
})
export type PettyCashBox = Awaited<ReturnType<ReturnType<typeof pettyCashOf>['queryFn']>>[number]

const LOW_SHARE = 0.2

export const isLow = ({ current_balance, float_amount }: PettyCashBox) =>
  current_balance < float_amount * LOW_SHARE

export const movementsOf = (boxId: string) => () =>
  backendClient
    .from('petty_cash_transactions')
    .select('*, account:accounts(account_code, name)')
    .eq('petty_cash_account_id', boxId)
export type Movement = RowOf<ReturnType<typeof movementsOf>>

/** What a movement does to the balance. */
export const changeOf = ({ transaction_type, amount }: Movement) =>
  transaction_type === 'expense' ? -amount : amount

export const boxSchema = z.object({ name: z.string(), float_amount: z.nullable(z.number()) })

export const createPettyCashAccount =
  (bookId: string) => async (change: RecordChange<z.output<typeof boxSchema>>) => {
    const { data: account } = await backendClient
      .from('accounts')
      .select('id')
      .eq('book_id', bookId)
      .eq('account_code', '1020')
      .maybeSingle()
      .throwOnError()
    const float = change.values.float_amount ?? 0
    const columns = { float_amount: float, current_balance: float, linked_gl_account_id: account?.id }
    return saveRow('petty_cash_accounts', { book_id: bookId })({
      ...change,
      changes: { name: change.values.name, ...columns },
    })
  }

export const MOVEMENT_TYPES = [
  { value: 'expense', label: 'Expense' },
  { value: 'replenishment', label: 'Replenishment' },
]

export const movementSchema = z.object({
  transaction_type: z.string(),
  description: z.string(),
  amount: z.nullable(z.number()),
  receipt_number: z.string(),
  expense_account_id: z.string(),
})

export const recordPettyCashTransaction =
  (boxId: string) => (change: RecordChange<z.output<typeof movementSchema>>) => {
    const { transaction_type, expense_account_id, amount } = change.values
    // What was chosen before the type was changed is out of sight.
    const account = (transaction_type === 'expense' && expense_account_id) || null
    return saveRow('petty_cash_transactions', { petty_cash_account_id: boxId, tax_code: 'STD' })({
      ...change,
      changes: { ...change.changes, amount: amount ?? 0, expense_account_id: account },
    })
  }
