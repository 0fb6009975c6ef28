import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { saveRow } from '@/core/writes'
import { randomText } from '@/shared/ids'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { orElse } from '../menus/fields'

export const vouchersOf = (tenantId: string) => () =>
  backendClient.from('vouchers').select('*').eq('tenant_id', tenantId)

export const campaignsOf = (tenantId: string) => () =>
  backendClient.from('loyalty_campaigns').select('*').eq('tenant_id', tenantId)

export const redemptionsOf =
  ({ tenantId, branchId }: PartialPlace) =>
  () => {
    const query = backendClient
      .from('voucher_redemptions')
      .select('id, redeemed_at, discount_amount')
      .eq('tenant_id', tenantId ?? '')
    return branchId ? query.eq('branch_id', branchId) : query
  }

export const VOUCHER_TYPES = [
  { value: 'fixed', label: 'Fixed Amount (R)' },
  { value: 'percentage', label: 'Percentage (%)' },
]

const day = z.string()

export const voucherSchema = z
  .object({
    code: z.string().check(z.trim(), z.toUpperCase()),
    voucher_type: z.string(),
    value: orElse(0),
    valid_from: day,
    valid_until: day,
    max_uses: orElse(1),
    min_order_amount: orElse(0),
  })
  .check((context) => {
    const { voucher_type, value, max_uses, valid_from, valid_until } = context.value
    const refuse = (field: string, message: string) =>
      context.issues.push({ code: 'custom', path: [field], message, input: context.value })
    if (voucher_type === 'percentage' && value > 100) refuse('value', 'Enter 100 or less')
    if (max_uses < 1) refuse('max_uses', 'Enter 1 or more')
    if (valid_until && valid_until < valid_from) refuse('valid_until', 'It would end before it begins')
  })

export const NEW_VOUCHER = () => ({
  voucher_type: 'fixed',
  value: 0,
  max_uses: 1,
  min_order_amount: 0,
  valid_from: sastDateString(),
})

/** Whoever guesses a code takes the discount. */
const CODE_LENGTH = 6

export const createVoucher =
  (tenantId: string, userId: string | undefined) =>
  ({ changes, values, ...change }: RecordChange<z.output<typeof voucherSchema>>) =>
    saveRow('vouchers', { tenant_id: tenantId, created_by: userId })({
      ...change,
      changes: { ...changes, code: values.code || `V-${randomText(CODE_LENGTH).toUpperCase()}` },
    })

export const campaignSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  description: z.string(),
  start_date: day,
  end_date: day,
})
