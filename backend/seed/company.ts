/*
 * Seeds three companies with their books, branches, payment methods and receipt templates, and
 * exports the ids by which other seeds refer to them. The ids are computed from names and codes as
 * the module loads, so they can be used before any row exists. `seedCompanies` inserts owners
 * ahead of what belongs to them: customers, then books, regions and franchisees, then branches,
 * and last what hangs on a branch or company.
 */
import type { Sql } from '../db/database'
import { at, idOf, insertRows } from './rows'

/**
 * Carries the ids of its company and its book, so that a seed can write rows for a branch without
 * looking anything up. Branches of one company may share a book.
 */
export interface SeededBranch {
  id: string
  tenantId: string
  code: string
  name: string
  bookId: string
}

/**
 * The text is what the id is made from, not just a label: changing it changes the id wherever it
 * is used.
 */
export const DEMO_TENANT_ID = idOf('Tillora Demo')
/** A second company: nobody of the first may see anything of it. */
export const NEIGHBOUR_TENANT_ID = idOf('Karoo Padstal')

/** A company of its own, for it has pages that no other needs. */
export const GUN_SHOP_TENANT_ID = idOf('Limpopo Arms')

/**
 * The extra first word keeps a book's id apart from that of the company with the same name.
 */
export const DEMO_BOOK_ID = idOf('book', 'Tillora Demo')
export const NEIGHBOUR_BOOK_ID = idOf('book', 'Karoo Padstal')
const GUN_SHOP_BOOK_ID = idOf('book', 'Limpopo Arms')

export const FRANCHISEE_ID = idOf('franchisee', 'Highveld Stores')

/**
 * The id depends on the code alone, not on the company, so codes must be unique across all
 * companies.
 */
function branch(tenantId: string, bookId: string, code: string, name: string): SeededBranch {
  return { id: idOf('branch', code), tenantId, bookId, code, name }
}

/**
 * These constants are also compared by identity, as when the catalogue asks whether a branch is
 * the restaurant, so use them as they are and do not copy them.
 */
export const RESTAURANT = branch(DEMO_TENANT_ID, DEMO_BOOK_ID, 'CPT', 'Tillora Kitchen Cape Town')
export const SHOP = branch(DEMO_TENANT_ID, DEMO_BOOK_ID, 'PTA', 'Tillora Market Pretoria')
export const PADSTAL = branch(NEIGHBOUR_TENANT_ID, NEIGHBOUR_BOOK_ID, 'GRT', 'Padstal Graaff-Reinet')
export const GUN_SHOP = branch(GUN_SHOP_TENANT_ID, GUN_SHOP_BOOK_ID, 'PLK', 'Limpopo Arms Polokwane')
export const GUN_STORE = branch(GUN_SHOP_TENANT_ID, GUN_SHOP_BOOK_ID, 'TZN', 'Limpopo Arms Tzaneen')

export async function seedCompanies(sql: Sql): Promise<void> {
  await insertRows(sql, 'customers', [
    {
      id: DEMO_TENANT_ID,
      name: 'Tillora Demo',
      code: 'TILLORA',
      business_display_name: 'Tillora',
      trading_as: 'Tillora Kitchen & Market',
      registered_name: 'Tillora Demo Trading (Pty) Ltd',
      registration_number: '2019/000001/07',
      is_vat_registered: true,
      vat_number: '4000000019',
      paye_reference: '7000000011',
      uif_reference: 'U000000011',
      contact_email: 'office@demo.tillora.test',
      contact_phone: '+27210000100',
      address: '12 Harbour Street, Cape Town, 8001',
      complaint_contact_name: 'Naledi Khumalo',
      complaint_contact_email: 'owner@demo.tillora.test',
      complaint_contact_phone: '+27210000100',
      business_type: 'restaurant',
      menu_control_level: 'branch',
      created_at: at(-400, '09:00'),
    },
    {
      id: NEIGHBOUR_TENANT_ID,
      name: 'Karoo Padstal',
      code: 'KAROO',
      is_vat_registered: false,
      contact_email: 'padstal@demo.tillora.test',
      contact_phone: '+27490000100',
      address: '3 Church Street, Graaff-Reinet, 6280',
      business_type: 'retail',
      created_at: at(-120, '09:00'),
    },
    {
      id: GUN_SHOP_TENANT_ID,
      name: 'Limpopo Arms',
      code: 'LIMARMS',
      registration_number: '2021/000002/07',
      is_vat_registered: true,
      vat_number: '4000000027',
      contact_email: 'guns@demo.tillora.test',
      contact_phone: '+27150000100',
      address: '21 Voortrekker Street, Polokwane, 0699',
      business_type: 'retail',
      created_at: at(-90, '09:00'),
    },
  ])

  // Must come before the branches, which refer to a book. Each company has one, so the demo's two
  // branches post to the same accounts.
  await insertRows(sql, 'accounting_books', [
    { id: DEMO_BOOK_ID, customer_id: DEMO_TENANT_ID, name: 'Tillora Demo' },
    { id: NEIGHBOUR_BOOK_ID, customer_id: NEIGHBOUR_TENANT_ID, name: 'Karoo Padstal' },
    { id: GUN_SHOP_BOOK_ID, customer_id: GUN_SHOP_TENANT_ID, name: 'Limpopo Arms' },
  ])
  // Runs for all books in the table, not just a chosen one, and therefore has to wait until the
  // three are inserted.
  await sql.query('select seed_default_coa(id) from accounting_books')

  // The branches compute these region ids again from the same words, so a code changed here must
  // be changed there too.
  await insertRows(sql, 'regions', [
    { id: idOf('region', 'WC'), customer_id: DEMO_TENANT_ID, name: 'Western Cape', code: 'WC' },
    { id: idOf('region', 'GP'), customer_id: DEMO_TENANT_ID, name: 'Gauteng', code: 'GP' },
  ])
  await insertRows(sql, 'franchisees', [
    {
      id: FRANCHISEE_ID,
      customer_id: DEMO_TENANT_ID,
      name: 'Highveld Stores',
      contact_email: 'franchisee@demo.tillora.test',
      contact_phone: '+27120000100',
      address: '48 Jacaranda Avenue, Hatfield, Pretoria, 0083',
    },
  ])

  // Translates the fields of a `SeededBranch` into column names. What differs between branches,
  // such as region, owner and address, is added beside it.
  const place = ({ id, tenantId, bookId, code, name }: SeededBranch) => ({
    id,
    customer_id: tenantId,
    book_id: bookId,
    code,
    name,
  })
  // The two demo branches cover both kinds of ownership: the restaurant is the company's own,
  // while the shop belongs to a franchisee and so carries `franchisee_id`. No branch is older than
  // its company; the restaurant, for one, begins half an hour after it.
  await insertRows(sql, 'branches', [
    {
      ...place(RESTAURANT),
      region_id: idOf('region', 'WC'),
      ownership_type: 'corporate',
      contact_email: 'manager@demo.tillora.test',
      contact_phone: '+27210000101',
      address: '12 Harbour Street, Cape Town, 8001',
      latitude: -33.9145,
      longitude: 18.4226,
      created_at: at(-400, '09:30'),
    },
    {
      ...place(SHOP),
      region_id: idOf('region', 'GP'),
      franchisee_id: FRANCHISEE_ID,
      ownership_type: 'franchise',
      contact_email: 'shop@demo.tillora.test',
      contact_phone: '+27120000101',
      address: '48 Jacaranda Avenue, Hatfield, Pretoria, 0083',
      latitude: -25.7487,
      longitude: 28.238,
      created_at: at(-320, '09:30'),
    },
    {
      ...place(PADSTAL),
      ownership_type: 'corporate',
      address: '3 Church Street, Graaff-Reinet, 6280',
      created_at: at(-120, '09:30'),
    },
    ...[GUN_SHOP, GUN_STORE].map((store) => ({
      ...place(store),
      ownership_type: 'corporate',
      created_at: at(-90, '09:30'),
    })),
  ])

  // Five branches times six methods makes 30 rows. A new branch constant has to be added to this
  // list as well, or it gets no payment methods from here.
  await insertRows(
    sql,
    'branch_payment_methods',
    [RESTAURANT, SHOP, PADSTAL, GUN_SHOP, GUN_STORE].flatMap(({ id }) =>
      ['cash', 'card', 'eft', 'voucher', 'account', 'wallet'].map((payment_method) => ({
        branch_id: id,
        payment_method,
      })),
    ),
  )
  // Repeats the VAT number of the demo company, as the template below repeats its registration
  // number; keep them equal to the customer's row.
  const trading = { customer_id: DEMO_TENANT_ID, business_name: 'Tillora', tax_number: '4000000019' }
  await insertRows(sql, 'receipt_templates', [
    {
      ...trading,
      template_name: 'Standard slip',
      is_default: true,
      business_email: 'office@demo.tillora.test',
      registration_number: '2019/000001/07',
      vat_rate: 15,
      header_text: 'Welcome, welkom, wamkelekile!',
      footer_text: 'Thank you, dankie, enkosi!',
      show_barcode: true,
    },
    {
      customer_id: NEIGHBOUR_TENANT_ID,
      template_name: 'Slip',
      is_default: true,
      business_name: 'Karoo Padstal',
      vat_rate: 15,
    },
  ])
}
