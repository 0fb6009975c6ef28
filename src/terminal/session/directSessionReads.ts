/*
 * Reads branch, branding, loyalty settings and receipt template straight from the tables. All but
 * the loyalty settings pass through `orKept`, which stores what was read and falls back to the
 * stored copy.
 */
import { backendClient } from '@/core/backendClient'
import { keepSessionPart, readSessionPart, type SessionParts } from '@/device/posSessionCache'
import { chooseReceiptTemplate } from '@/printing/receiptTemplate'

/*
 * The same parts for a till that runs under a person's own rights and not in a terminal's name. Whatever can't be
 * read is taken from the device: row rules answer a stranger with nothing instead of an error.
 */

type Id = string | null | undefined

/**
 * There are two ways to the kept copy: an empty answer and a failed read. After an empty answer
 * the result may still be null; after a failure with nothing kept, the error goes on to the
 * caller.
 */
async function orKept<Part extends keyof SessionParts>(
  part: Part,
  id: Id,
  read: () => Promise<SessionParts[Part] | null>,
): Promise<SessionParts[Part] | null> {
  try {
    const value = await read()
    keepSessionPart(part, id, value)
    return value ?? readSessionPart(part, id)
  } catch (error) {
    const kept = readSessionPart(part, id)
    if (kept) return kept
    throw error
  }
}

export const readBranch = (branchId: string) =>
  orKept('branch', branchId, async () => {
    const { data, error } = await backendClient
      .from('branches')
      .select(
        'code, name, is_vat_registered, vat_number, registration_number, address, contact_phone, stock_enforcement, is_sandbox, is_demo',
      )
      .eq('id', branchId)
      .maybeSingle()
    // The client hands errors back as a value. Unless it is thrown, `orKept` would take a failure
    // for an empty answer.
    if (error) throw error
    return data
  })

export const readBranding = (tenantId: string) =>
  orKept('branding', tenantId, async () => {
    const { data, error } = await backendClient
      .from('customers')
      .select('name, business_display_name, logo_url, is_vat_registered, vat_number, registration_number')
      .eq('id', tenantId)
      .maybeSingle()
    if (error) throw error
    return data
  })

/**
 * Nothing is kept of these: a failure reaches the caller, and null means that no row was found.
 */
export async function readLoyaltySettings(tenantId: string) {
  const { data, error } = await backendClient
    .from('loyalty_settings')
    .select()
    .eq('customer_id', tenantId)
    .maybeSingle()
  if (error) throw error
  return data
}

export const readReceiptTemplate = (tenantId: string, branchId: Id) =>
  orKept('receiptTemplate', tenantId, async () => {
    const { data, error } = await backendClient.from('receipt_templates').select().eq('customer_id', tenantId)
    if (error) throw error
    // All the tenant's templates are fetched, and just the one chosen for this branch is kept.
    return chooseReceiptTemplate(data, branchId)
  })
