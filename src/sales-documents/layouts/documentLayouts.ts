import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { z } from '@/shared/zod'
import { DEFAULT_ACCENT, DOCUMENT_TITLES } from '../paper/a4Document'

export type LayoutType = keyof typeof DOCUMENT_TITLES

export const LAYOUT_TYPES = Object.entries(DOCUMENT_TITLES) as [LayoutType, string][]

export const isLayoutType = (type: string | null): type is LayoutType =>
  type !== null && Object.hasOwn(DOCUMENT_TITLES, type)

export const layoutSchema = z.object({
  name: z.string(),
  accent_colour: z.string().check(z.regex(/^#[0-9a-f]{6}$/i, 'Enter a colour such as #2a78d6')),
  logo_url: z.union([
    z.literal(''),
    z.string().check(z.regex(/^https?:\/\/\S+$/i, 'Enter an address that begins with https://')),
  ]),
  header_note: z.string(),
  footer_note: z.string(),
  terms_text: z.string(),
  show_banking: z.boolean(),
  bank_account_id: z.string(),
  seller_identifier_types: z.array(z.string()),
  buyer_identifier_types: z.array(z.string()),
  show_unit_serials: z.boolean(),
  show_batch_expiry: z.boolean(),
})

/** What the form begins with until somebody saves a layout of this type. */
export const defaultDocumentLayout = (type: LayoutType) => ({
  name: `Default ${type.replace('_', ' ')}`,
  accent_colour: DEFAULT_ACCENT,
  show_banking: type !== 'delivery_note',
  show_unit_serials: true,
  show_batch_expiry: true,
})

export interface LayoutPage {
  /** Null until one is saved. */
  layout: Row<'document_layouts'> | null
  books: Pick<Row<'accounting_books'>, 'id' | 'name'>[]
  accounts: Pick<Row<'bank_accounts'>, 'id' | 'name' | 'account_number'>[]
}

/** The layout of all branches that have none of their own, and the accounts into which clients may pay. */
export async function readLayoutPage(tenantId: string, type: LayoutType): Promise<LayoutPage> {
  const [{ data: layout }, { data: books }, { data: accounts }] = await Promise.all([
    backendClient
      .from('document_layouts')
      .select()
      .match({ tenant_id: tenantId, doc_type: type, is_default: true })
      .is('branch_id', null)
      .order('created_at')
      .order('id')
      .limit(1)
      .maybeSingle()
      .throwOnError(),
    backendClient
      .from('accounting_books')
      .select('id, name')
      .eq('customer_id', tenantId)
      .order('name')
      .throwOnError(),
    backendClient
      .from('bank_accounts')
      .select('id, name, account_number, accounting_books!inner()')
      .eq('accounting_books.customer_id', tenantId)
      .order('name')
      .throwOnError(),
  ])
  return { layout, books, accounts }
}
