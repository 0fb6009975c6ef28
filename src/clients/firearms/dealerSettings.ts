/*
 * Holds the form schema of the firearms dealer settings and reads and saves their row. A row
 * belongs to a store or, with a null branch, to the whole company, and reading and saving use the
 * same pair of tenant and branch to find it. Numbers emptied in the form are replaced by fixed
 * values on the way to saveRow.
 */
import { backendClient } from '@/core/backendClient'
import { type Insert, saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

const text = z.string()
/**
 * Null stands for an emptied field and passes; 0 passes too, while 2.5 and -1 don't.
 */
const whole = z.nullable(z.number('Enter a whole number').check(z.int('Enter a whole number'), z.minimum(0)))

export const dealerSettingsSchema = z.object({
  is_active: z.boolean(),
  dealer_licence_no: text,
  dealer_licence_issued_at: text,
  dealer_licence_expires_at: text,
  licensed_premises_address: text,
  holds_gunsmith_licence: z.boolean(),
  gunsmith_licence_no: text,
  holds_s20_business_licence: z.boolean(),
  s20_licence_no: text,
  is_accredited_range: z.boolean(),
  range_accreditation_no: text,
  dfo_office_name: text,
  dfo_contact: text,
  cfr_return_mode: text,
  cfr_return_email: z.union([z.literal(''), z.email('Enter an e-mail address')]),
  ammo_per_transaction_cap: whole,
  retention_years: whole,
})

export const DEFAULT_DEALER_SETTINGS = {
  is_active: false,
  cfr_return_mode: 'weekly_exempt',
  ammo_per_transaction_cap: 200,
  retention_years: 10,
}

/** Of the store, or of the whole company where none is chosen. */
export async function readDealerSettings(tenantId: string, branchId: string | null) {
  const rows = backendClient.from('fc_dealer_settings').select().eq('tenant_id', tenantId)
  // In SQL nothing equals null, so the company's row has to be asked for with "is". No row gives
  // null, more than one is an error.
  const { data } = await (branchId ? rows.eq('branch_id', branchId) : rows.is('branch_id', null))
    .maybeSingle()
    .throwOnError()
  return { settings: data }
}

type Values = z.output<typeof dealerSettingsSchema>

/** An emptied cap is none, and records are kept for at least ten years unless somebody says otherwise. */
const EMPTIED = { ammo_per_transaction_cap: 0, retention_years: 10 }

export const saveDealerSettings =
  (tenantId: string, branchId: string | null) => (change: RecordChange<Values>) => {
    // Only a field that was changed to null is filled. One that wasn't touched is undefined here
    // and stays out of the save: { retention_years: null } becomes 10, and the cap is left as
    // stored. The filled values are spread last so that they win over the nulls.
    const filled = Object.entries(EMPTIED).filter(([name]) => change.changes[name as keyof Values] === null)
    return saveRow('fc_dealer_settings', { tenant_id: tenantId, branch_id: branchId })({
      ...change,
      changes: { ...change.changes, ...Object.fromEntries(filled) } as Partial<Insert<'fc_dealer_settings'>>,
    })
  }
