import { backendClient } from '@/core/backendClient'
import { saveRow, updateExpected } from '@/core/writes'
import { numbersLike } from '@/shared/phone'
import { z } from '@/shared/zod'
import { contains } from '@/ui/dataTable/backendRows'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { LookupOption } from '@/ui/fields/LookupField'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const accountsOf = (tenantId: string) => () =>
  backendClient.from('house_accounts').select('*').eq('customer_id', tenantId)

export type HouseAccount = RowOf<ReturnType<typeof accountsOf>>

export async function readAccount(id: string): Promise<HouseAccount | null> {
  const { data } = await backendClient
    .from('house_accounts')
    .select('*')
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  return data
}

export const movementsOf = (accountId: string) => () =>
  backendClient.from('patron_account_transactions').select('*').eq('account_id', accountId)

export type AccountMovement = RowOf<ReturnType<typeof movementsOf>>

export const ACCOUNT_STATES: Record<string, string> = {
  active: 'Active',
  suspended: 'Suspended',
  closed: 'Closed',
}

const FOUND_MEMBERS = 10

/** The members whose name or number holds what was typed. */
export async function findMembers(tenantId: string, text: string): Promise<LookupOption[]> {
  const numbers = numbersLike(text).map((number) => contains('phone_number', number))
  const { data } = await backendClient
    .from('patrons')
    .select('id, name, phone_number')
    .eq('customer_id', tenantId)
    .eq('is_active', true)
    .or([contains('name', text), ...numbers].join())
    .order('name')
    .limit(FOUND_MEMBERS)
    .throwOnError()
  return data.map(({ id, name, phone_number }) => ({
    value: id,
    label: name || phone_number,
    detail: phone_number,
  }))
}

export const accountSchema = z.object({
  patron_id: z.string().check(z.minLength(1, 'Choose a patron')),
  credit_limit: z.nullable(z.number()),
  payment_terms_days: z.nullable(z.number()),
})

const DEFAULT_TERMS = 30

export const NEW_ACCOUNT = { credit_limit: 1000, payment_terms_days: DEFAULT_TERMS }

export const termsSchema = z.object({
  credit_limit: z.number('Enter an amount'),
  payment_terms_days: z.number('Enter a number of days').check(z.positive('At least one day')),
})

const DUPLICATE = '23505'

export const openAccount =
  (tenantId: string) =>
  async ({ values, ...change }: RecordChange<z.output<typeof accountSchema>>) => {
    const account_number = `ACC-${Date.now().toString(36).toUpperCase()}`
    try {
      return await saveRow('patron_accounts', { customer_id: tenantId, account_number })({
        ...change,
        changes: {
          patron_id: values.patron_id,
          credit_limit: values.credit_limit ?? 0,
          payment_terms_days: values.payment_terms_days || DEFAULT_TERMS,
        },
      })
    } catch (error) {
      if ((error as { code?: string }).code !== DUPLICATE) throw error
      throw new Error('This patron already has an account', { cause: error })
    }
  }

export const setStatus = ({ id, status }: HouseAccount, next: 'active' | 'suspended') =>
  updateExpected('patron_accounts', id, { status }, { status: next })

/** A till may have charged it since the page was read: then it stays open. */
export const closeAccount = ({ id, status, balance }: HouseAccount) =>
  updateExpected(
    'patron_accounts',
    id,
    { status, balance },
    { status: 'closed', closed_at: new Date().toISOString() },
  )

export const PAYMENT_METHODS = [
  { value: 'cash', label: 'Cash' },
  { value: 'card', label: 'Card' },
  { value: 'eft', label: 'EFT' },
]

export const paymentSchema = z.object({
  amount: z.number('Enter an amount').check(z.positive('Amount must be positive')),
  method: z.string(),
  reference: z.string().check(z.trim(), z.maxLength(200)),
  branch_id: z.string(),
})

export interface PaymentResult {
  balance: number
  /** Why the books could not take it. The payment stands all the same. */
  unposted: string | null
}

/** The id is the form's own, so a payment that was sent twice counts once. */
export const recordPayment =
  (accountId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof paymentSchema>>) => {
    const { data } = await backendClient
      .rpc('record_account_payment', {
        _id: id,
        _account_id: accountId,
        _amount: values.amount,
        _method: values.method,
        _reference: values.reference || undefined,
        _branch_id: values.branch_id || undefined,
      })
      .throwOnError()
    return data as unknown as PaymentResult
  }
