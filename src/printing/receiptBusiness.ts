import { getPublicOrigin } from '@/auth/publicOrigin'
import type { Row } from '@/core/writes'
import type { ReceiptData } from '@/sale/receiptData'
import { addressOnReceipt, type ReceiptTemplate } from './receiptTemplate'

/*
 * Who sells, as receipts say it. Tills and the preview of whoever designs the receipt ask here, so that both say the same.
 */

export interface Seller {
  template: ReceiptTemplate | null
  branch: Partial<
    Pick<
      Row<'branches'>,
      'name' | 'address' | 'contact_phone' | 'is_vat_registered' | 'vat_number' | 'registration_number'
    >
  > | null
  company: Partial<
    Pick<
      Row<'customers'>,
      | 'name'
      | 'business_display_name'
      | 'logo_url'
      | 'is_vat_registered'
      | 'vat_number'
      | 'registration_number'
    >
  > | null
  tenantId: string | null | undefined
  branchId: string | null | undefined
  /** Whether guests can join a programme. */
  hasLoyalty: boolean
}

/** Customers know the shop by its own name, whatever the company is called. */
export const businessNameOf = ({
  template,
  branch,
  company,
}: Omit<Seller, 'tenantId' | 'branchId' | 'hasLoyalty'>) =>
  branch?.name ||
  template?.business_name ||
  company?.business_display_name ||
  company?.name ||
  'Point of Sale'

/**
 * Only who is registered may name a VAT number. A branch that says nothing goes by its company. Where neither is known, from
 * a backend or a till's memory of an earlier release, the number is printed as it was then.
 */
export const isVatRegistered = ({ branch, company }: Pick<Seller, 'branch' | 'company'>): boolean =>
  branch?.is_vat_registered ?? company?.is_vat_registered ?? true

const STANDARD_VAT = 15

/** In per cent, of standard-rated goods; 0 where VAT may not be charged. `internal.charges_vat` is its twin. */
export const sellerVatPercent = (seller: Pick<Seller, 'template' | 'branch' | 'company'>): number =>
  isVatRegistered(seller) ? Number(seller.template?.vat_rate) || STANDARD_VAT : 0

export function businessOnReceipt(seller: Seller) {
  const { template, branch, company, tenantId, branchId, hasLoyalty } = seller
  const joinPath = [tenantId, branchId].filter(Boolean).join('/')
  // An application that was opened from a file may not know where it is published.
  const origin = getPublicOrigin()
  const showsJoin = hasLoyalty && origin && tenantId && template?.show_loyalty_qr !== false
  return {
    businessName: businessNameOf(seller),
    ...addressOnReceipt(template, branch, branchId),
    businessEmail: template?.business_email || undefined,
    taxNumber:
      (isVatRegistered(seller) && (template?.tax_number || branch?.vat_number || company?.vat_number)) ||
      undefined,
    registrationNumber:
      template?.registration_number ||
      branch?.registration_number ||
      company?.registration_number ||
      undefined,
    vatRate: sellerVatPercent(seller),
    headerText: template?.header_text || undefined,
    footerText: template?.footer_text || undefined,
    logoUrl: template?.show_logo === false ? undefined : template?.logo_url || company?.logo_url || undefined,
    loyaltyJoinUrl: showsJoin ? `${origin}/join/${joinPath}` : undefined,
    showBarcode: Boolean(template?.show_barcode),
    showQRCode: Boolean(template?.show_qr_code),
    fontSize: template?.font_size ?? undefined,
  } satisfies Partial<ReceiptData>
}
