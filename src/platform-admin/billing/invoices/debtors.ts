import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'

const text = z.string().check(z.trim())

export const debtorSchema = z.object({
  billing_email: z.union([z.literal(''), z.email('Enter an e-mail address')]),
  billing_contact_name: text,
  billing_phone: text,
  vat_number: text,
  billing_address: text,
  payment_method: z.string(),
  bank_name: text,
  bank_branch_code: text,
  bank_account_number: text,
  bank_account_holder: text,
  bank_account_type: text,
  debit_order_day: z.nullable(
    z.int('Enter 1 to 31').check(z.gte(1, 'Enter 1 to 31'), z.lte(31, 'Enter 1 to 31')),
  ),
  debit_order_active: z.boolean(),
  send_proforma: z.boolean(),
  send_tax_invoice: z.boolean(),
  notes: text,
})

type Profile = z.output<typeof debtorSchema>
type TextField = { [Name in keyof Profile]: Profile[Name] extends string ? Name : never }[keyof Profile]

/** A company as the operator's debtor. */
export interface Debtor extends Omit<Profile, TextField>, Record<TextField, string | null> {
  id: string
  debtor_code: string
  client: string
  mailed_to: string | null
}

export const debtors = (() =>
  backendClient
    .from('billed_companies')
    .select(
      `id, debtor_code, client, mailed_to, ${Object.keys(debtorSchema.shape).join(', ')}`,
    )) as unknown as RowSource<Debtor>

export const saveDebtor = saveRow('debtor_billing_profiles')

export const PAYMENT_METHODS = [
  { value: 'payfast', label: 'PayFast (online card)' },
  { value: 'debit_order', label: 'Debit Order' },
  { value: 'manual', label: 'Manual EFT / cash' },
  { value: 'hidden_custom', label: 'Hidden custom (admin-issued)' },
]

export const ACCOUNT_TYPES = [
  { value: 'cheque', label: 'Cheque / Current' },
  { value: 'savings', label: 'Savings' },
  { value: 'transmission', label: 'Transmission' },
]
