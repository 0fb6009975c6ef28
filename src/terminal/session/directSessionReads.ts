import { backendClient } from '@/core/backendClient'
import { keepSessionPart, readSessionPart, type SessionParts } from './posSessionCache'

/*
 * The same parts for a till that runs under a person's own rights and not in a terminal's name. Whatever can't be
 * read is taken from the device: row rules answer a stranger with nothing instead of an error.
 */

type Id = string | null | undefined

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
      .select('code, name, vat_number, registration_number, stock_enforcement, is_sandbox')
      .eq('id', branchId)
      .maybeSingle()
    if (error) throw error
    return data
  })

export const readBranding = (customerId: string) =>
  orKept('branding', customerId, async () => {
    const { data, error } = await backendClient
      .from('customers')
      .select('name, business_display_name, logo_url, vat_number, registration_number')
      .eq('id', customerId)
      .maybeSingle()
    if (error) throw error
    return data
  })

export async function readLoyaltySettings(customerId: string) {
  const { data, error } = await backendClient
    .from('loyalty_settings')
    .select()
    .eq('customer_id', customerId)
    .maybeSingle()
  if (error) throw error
  return data
}

/** The branch's default, its newest, the company's default, the company's newest. */
export const readReceiptTemplate = (customerId: string, branchId: Id) =>
  orKept('receiptTemplate', customerId, async () => {
    const newest = () =>
      backendClient
        .from('receipt_templates')
        .select()
        .eq('customer_id', customerId)
        .order('created_at', { ascending: false })
        .limit(1)
    const choices = [
      ...(branchId
        ? [newest().eq('branch_id', branchId).eq('is_default', true), newest().eq('branch_id', branchId)]
        : []),
      newest().is('branch_id', null).eq('is_default', true),
      newest(),
    ]
    for (const choice of choices) {
      const { data } = await choice.maybeSingle()
      if (data) return data
    }
    return null
  })
