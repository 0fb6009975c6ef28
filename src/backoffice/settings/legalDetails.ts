import { z } from '@/shared/zod'

interface VatDetails {
  /** Null where a branch goes by its company. */
  is_vat_registered: boolean | null
  vat_number: string
}

/** Slips and invoices of whoever charges VAT must name the number. */
export const vatNumberRule = z.refine<VatDetails>(
  ({ is_vat_registered, vat_number }) => !is_vat_registered || vat_number.trim() !== '',
  { path: ['vat_number'], message: 'VAT number is required when VAT registered' },
)

interface LegalDetails<Registered> {
  contact_email: string
  contact_phone: string
  address: string
  registered_name: string
  trading_as: string
  registration_number: string
  is_vat_registered: Registered
  vat_number: string
  complaint_contact_name: string
  complaint_contact_email: string
  complaint_contact_phone: string
}

/** As the server functions call them that add a company or a branch. */
export const sentDetails = <Registered>(values: LegalDetails<Registered>) => ({
  contactEmail: values.contact_email,
  contactPhone: values.contact_phone,
  address: values.address,
  registeredName: values.registered_name,
  tradingAs: values.trading_as,
  registrationNumber: values.registration_number,
  isVatRegistered: values.is_vat_registered,
  vatNumber: values.vat_number,
  complaintContactName: values.complaint_contact_name,
  complaintContactEmail: values.complaint_contact_email,
  complaintContactPhone: values.complaint_contact_phone,
})
