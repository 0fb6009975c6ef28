import type { Tables } from '@/core/database.types'
import { storedJson } from '@/shared/stored'
import type { TerminalKind } from './terminalSession'

/*
 * What a till knows of its branch and company, kept for a start without a connection. Receipt template, branding
 * and loyalty programme are the company's, the settings are the terminal's, the rest is the branch's.
 */

export type BranchData = Pick<
  Tables<'branches'>,
  'code' | 'name' | 'vat_number' | 'registration_number' | 'stock_enforcement' | 'is_sandbox'
> &
  // A backend or a stored part of an earlier release lacks them.
  Partial<Pick<Tables<'branches'>, 'address' | 'contact_phone' | 'is_demo' | 'is_vat_registered'>>
export type CustomerBranding = Pick<
  Tables<'customers'>,
  'name' | 'business_display_name' | 'logo_url' | 'vat_number' | 'registration_number'
> &
  Partial<Pick<Tables<'customers'>, 'is_vat_registered'>>

/** What the office has set for this terminal. */
export interface OfficeSettings {
  kind: TerminalKind
  isScanOnly: boolean
}

export interface SessionParts {
  terminal: OfficeSettings
  branch: BranchData
  branding: CustomerBranding
  receiptTemplate: Tables<'receipt_templates'>
  loyaltySettings: Tables<'loyalty_settings'>
  receiptPrinters: Tables<'branch_printers'>[]
}

const keyOf = (part: keyof SessionParts, id: string | null | undefined) =>
  `tillora.posSession.${part}.${id || 'none'}`

export function readSessionPart<Part extends keyof SessionParts>(
  part: Part,
  id: string | null | undefined,
): SessionParts[Part] | null {
  return storedJson<SessionParts[Part] | null>(keyOf(part, id), null)
}

export function keepSessionPart<Part extends keyof SessionParts>(
  part: Part,
  id: string | null | undefined,
  value: SessionParts[Part] | null | undefined,
): void {
  if (!id || !value) return
  try {
    localStorage.setItem(keyOf(part, id), JSON.stringify(value))
  } catch {
    // The till has it until it is closed.
  }
}
