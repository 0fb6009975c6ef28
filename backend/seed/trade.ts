/*
 * Fills the books with suppliers, clients, a quote, a purchase order, opening balances and the
 * invoices for goods received. Ids are derived from names, so separate steps, and other seeds, can
 * refer to the same client or account without passing ids around. Within seedTrade the order
 * counts: the ledger step creates the bank account from which the creditors step then pays. That
 * last step also reads goods received vouchers, which have to be in the database by then.
 */
import { roundCents } from '../../src/shared/money'
import type { Sql } from '../db/database'
import { productNamed } from './catalogue'
import { DEMO_BOOK_ID, DEMO_TENANT_ID, RESTAURANT, SHOP } from './company'
import { GROUPS, supplierIdOf } from './departments'
import { staffOf } from './people'
import { WHOLESALE_ID } from './priceLevels'
import { day, idOf, insertRows } from './rows'

/**
 * Named like the columns, so that rows can take them in shorthand.
 */
const tenant_id = DEMO_TENANT_ID
const book_id = DEMO_BOOK_ID

/**
 * The same name gives the same id, so a misspelt name would point to a client that does not exist.
 */
export const clientIdOf = (name: string) => idOf('client', name)
const BANK = idOf('bank account')
const PETTY_CASH = idOf('petty cash')

export async function seedSuppliers(sql: Sql): Promise<void> {
  // Several groups may share a supplier and some have none: the empty list drops the latter, the
  // set keeps each name once.
  const names = [...new Set([...GROUPS.values()].flatMap(({ supplier }) => supplier ?? []))]
  // Account numbers and phones follow the place in the list: the first supplier gets TIL001 and a
  // phone ending in 100. Another order of the groups would hand them out differently.
  await insertRows(
    sql,
    'fin_suppliers',
    names.map((name, index) => ({
      id: supplierIdOf(name),
      tenant_id,
      book_id,
      name,
      contact_person: 'Accounts',
      email: `${name.toLowerCase().replaceAll(' ', '.')}@suppliers.test`,
      phone: `+27110000${100 + index}`,
      city: /Cape|Bay|Atlantic/.test(name) ? 'Cape Town' : 'Pretoria',
      country: 'South Africa',
      account_number: `TIL${String(index + 1).padStart(3, '0')}`,
    })),
  )
}

export async function seedTrade(sql: Sql): Promise<void> {
  await seedClients(sql)
  await seedPurchaseOrder(sql)
  await seedLedger(sql)
  await seedCreditors(sql)
}

async function seedClients(sql: Sql): Promise<void> {
  // What is passed in more comes last and wins over the defaults, which is how the second client
  // becomes a trade client instead of an account client.
  const client = (number: number, name: string, more: object) => ({
    id: clientIdOf(name),
    tenant_id,
    book_id,
    client_code: `CL-${String(number).padStart(6, '0')}`,
    name,
    phone: `+2760000040${number}`,
    email: `accounts${number}@clients.test`,
    client_type: 'account',
    ...more,
  })
  await insertRows(sql, 'fin_customers', [
    client(1, 'Hatfield High School', { credit_limit: 15_000, address: 'Hatfield, Pretoria, 0083' }),
    client(2, "Mama Joyce's Spaza", {
      credit_limit: 8000,
      price_level_id: WHOLESALE_ID,
      client_type: 'trade',
    }),
    client(3, 'Harbour Conference Centre', { credit_limit: 40_000, address: 'Foreshore, Cape Town, 8001' }),
    client(4, 'Sunset Guest House', { credit_limit: 5000, is_on_hold: true, hold_reason: '60 days overdue' }),
  ])
  // Contacts, addresses, notes and identifiers refer to clients, so the clients have to be in
  // first.
  await seedClientPapers(sql)
  // Their codes are taken: the next client gets the fifth.
  await sql.query(`select next_document_number($1, null, 'client', 'CL') from generate_series(1, 4)`, [
    tenant_id,
  ])

  const platter = productNamed('Biltong and blue cheese springbok rolls')
  // The platter's price contains VAT and is divided by 1.15; the delivery fee is already without
  // it. Each line is rounded to cents before anything is added up.
  const lines = [
    { product_id: platter.id, description: platter.name, quantity: 20, unit_price: platter.price / 1.15 },
    { description: 'Delivery and set-up', quantity: 1, unit_price: 450 },
  ].map((line) => ({ ...line, excl: roundCents(line.quantity * line.unit_price) }))
  const subtotal = lines.reduce((sum, { excl }) => sum + excl, 0)
  // VAT is rounded for each line and then added, as the items below store it, so the quote's VAT
  // equals the sum of its items. The delivery fee of 450 carries 67.50.
  const vat = lines.reduce((sum, { excl }) => sum + roundCents(excl * 0.15), 0)
  const quote = idOf('quote', '1')
  // The quote number is drawn within the insert itself, from the tenant and branch that are also
  // stored.
  await sql.query(
    `insert into quotes (
       id, tenant_id, branch_id, client_id, quote_number, customer_name, valid_until, subtotal, vat_amount,
       total_amount, created_by
     ) values ($1, $2, $3, $4, next_document_number($2, $3, 'quote', 'QUO'), $5, $6, $7, $8, $9, $10)`,
    [
      quote,
      tenant_id,
      RESTAURANT.id,
      clientIdOf('Harbour Conference Centre'),
      'Harbour Conference Centre',
      day(21),
      roundCents(subtotal),
      roundCents(vat),
      roundCents(subtotal + vat),
      staffOf(RESTAURANT, 'branch_manager')[0]!.id,
    ],
  )
  // The helper field excl is taken out of the row and stored as subtotal. That amount comes from
  // the unrounded price, while the unit price is kept to four decimals.
  await insertRows(
    sql,
    'quote_items',
    lines.map(({ excl, ...line }, index) => ({
      ...line,
      quote_id: quote,
      line_no: index + 1,
      unit_price: Number(line.unit_price.toFixed(4)),
      vat_rate: 15,
      vat_amount: roundCents(excl * 0.15),
      subtotal: excl,
    })),
  )
}

async function seedClientPapers(sql: Sql): Promise<void> {
  const school = { tenant_id, client_id: clientIdOf('Hatfield High School') }
  await insertRows(sql, 'client_contacts', [
    { ...school, full_name: 'Naledi Dlamini', role: 'Bursar', phone: '+27600000411', is_primary: true },
    { ...school, full_name: 'Pieter Botha', role: 'Tuck shop', phone: '+27600000412' },
  ])
  // The same street twice, for different uses: the default address has the postal code, the
  // delivery address has the instructions for the driver.
  await insertRows(sql, 'client_addresses', [
    { ...school, line1: '1 Park Street', city: 'Pretoria', postal_code: '0083', is_default: true },
    {
      ...school,
      address_type: 'delivery',
      line1: '1 Park Street',
      city: 'Pretoria',
      delivery_instructions: 'Gate 2, before 07:00',
    },
  ])
  await insertRows(sql, 'client_notes', [{ ...school, body: 'Orders for the term in the first week.' }])
  const held = (client: string, identifier_type: string, identifier_value: string, more: object) => ({
    tenant_id,
    party_type: 'client',
    party_id: clientIdOf(client),
    identifier_type,
    identifier_value,
    ...more,
  })
  // The two expiry dates lie on either side of today, one thirty days ahead and one twelve days
  // past, so that both a valid and an expired paper can be seen.
  await insertRows(sql, 'party_identifiers', [
    held('Hatfield High School', 'company_registration', 'EMIS 700400123', { print_on_documents: true }),
    held('Hatfield High School', 'bee_certificate', 'BEE-4410', { expires_at: day(30) }),
    held("Mama Joyce's Spaza", 'sa_id_number', '8001015009087', { is_verified: true }),
    held("Mama Joyce's Spaza", 'tax_clearance', 'TCS-88213', { expires_at: day(-12) }),
  ])
}

async function seedPurchaseOrder(sql: Sql): Promise<void> {
  const order = idOf('purchase order', '1')
  // Each product is ordered 24 times at its catalogue cost, so a cost of 12.50 makes a line of
  // 300.00.
  const lines = ['Brown sugar 1 kg', 'Baked beans 410 g', 'Spaghetti 500 g', 'Tomato sauce 700 ml'].map(
    (name) => {
      const { id, cost } = productNamed(name)
      return {
        product_id: id,
        description: name,
        quantity: 24,
        unit_cost: cost,
        subtotal: roundCents(cost * 24),
      }
    },
  )
  // Rounded once more after adding, since sums of cents in floating point can carry tiny
  // remainders. The VAT is not part of this total and is stored beside it.
  const total = roundCents(lines.reduce((sum, { subtotal }) => sum + subtotal, 0))
  // Sent yesterday and expected in two days.
  await sql.query(
    `insert into purchase_orders (
       id, tenant_id, branch_id, supplier_id, po_number, order_date, expected_delivery_date, status,
       total_amount, total_vat, created_by
     ) values ($1, $2, $3, $4, next_document_number($2, $3, 'purchase_order', 'PO'), $5, $6, 'sent', $7, $8, $9)`,
    [
      order,
      tenant_id,
      SHOP.id,
      supplierIdOf('Gauteng Grocers Wholesale'),
      day(-1),
      day(2),
      total,
      roundCents(total * 0.15),
      staffOf(SHOP, 'branch_manager')[0]!.id,
    ],
  )
  // Nothing has been received yet, so the whole quantity of each line is still to come.
  await insertRows(
    sql,
    'purchase_order_items',
    lines.map((line) => ({
      ...line,
      purchase_order_id: order,
      vat_amount: roundCents(line.subtotal * 0.15),
      quantity_received: 0,
    })),
  )
}

/**
 * An amount stands on one side and the other is zero. A missing tax code is left out of the JSON
 * and arrives in the database as null.
 */
type Posting = [account: string, debit: number, credit: number, taxCode?: string]

/**
 * The journal's id comes from its description, so two postings with the same description would
 * collide. The caller has to see to it that debits and credits are equal; nothing here adds them
 * up.
 */
async function post(sql: Sql, dayOffset: number, description: string, postings: Posting[]): Promise<void> {
  const id = idOf('journal', description)
  await insertRows(sql, 'journal_entries', [
    { id, book_id, entry_date: day(dayOffset), description, source_module: 'manual' },
  ])
  // Account codes are turned into ids of this book by the join. A code that the book lacks drops
  // its line without an error, which would leave the entry out of balance.
  await sql.query(
    `insert into journal_lines (journal_entry_id, account_id, debit, credit, tax_code)
     select $1, accounts.id, debit, credit, tax_code
     from jsonb_to_recordset($2) as line (code text, debit numeric, credit numeric, tax_code text)
     join accounts on account_code = code and book_id = $3`,
    [
      id,
      JSON.stringify(postings.map(([code, debit, credit, tax_code]) => ({ code, debit, credit, tax_code }))),
      book_id,
    ],
  )
}

/** What the company began with and pays each month; the tills' takings are posted by the backend. */
async function seedLedger(sql: Sql): Promise<void> {
  // The row is built from ledger account 1100, so the chart of accounts must exist first: without
  // that account nothing is inserted, and the bank transactions below would have no account to
  // refer to.
  await sql.query(
    `insert into bank_accounts (id, book_id, name, bank_name, account_number, branch_code, linked_gl_account_id)
     select $1, $2, 'Business account', 'Demo Bank', '1000000001', '000001', id
     from accounts where book_id = $2 and account_code = '1100'`,
    [BANK, book_id],
  )
  await sql.query(
    `insert into petty_cash_accounts (id, book_id, name, float_amount, linked_gl_account_id)
     select $1, $2, 'Office petty cash', 1000, id from accounts where book_id = $2 and account_code = '1020'`,
    [PETTY_CASH, book_id],
  )
  // The other end of the 1000 that leaves the bank on the same day, and equal to the float set
  // above.
  await insertRows(sql, 'petty_cash_transactions', [
    {
      petty_cash_account_id: PETTY_CASH,
      description: 'Float',
      amount: 1000,
      transaction_type: 'replenishment',
      transaction_date: day(-59),
    },
  ])
  // The sign decides the type: money in is a deposit, anything else a payment.
  const moved = (offset: number, description: string, amount: number) => ({
    bank_account_id: BANK,
    transaction_date: day(offset),
    description,
    amount,
    transaction_type: amount > 0 ? 'deposit' : 'payment',
  })
  await insertRows(sql, 'bank_transactions', [
    moved(-60, 'Capital', 900_000),
    moved(-59, 'Petty cash', -1000),
    moved(-28, 'Rent', -32_200),
    moved(-7, 'Salaries', -96_000),
  ])
  // 900 000 in the bank and 180 000 in equipment stand against 1 080 000 of capital.
  await post(sql, -60, 'Opening balances', [
    ['1100', 900_000, 0],
    ['1180', 180_000, 0],
    ['3100', 0, 1_080_000],
  ])
  // The three purchase costs, 96 000, 54 000 and 30 000, add up to the 180 000 posted to account
  // 1180 above. Changing one means changing that posting and its counter-entry too.
  await insertRows(
    sql,
    'fixed_assets',
    [
      ['FA-001', 'Espresso machines', 96_000, 72],
      ['FA-002', 'Fridges and freezers', 54_000, 72],
      ['FA-003', 'Tills and printers', 30_000, 36],
    ].map(([asset_code, name, purchase_cost, useful_life_months]) => ({
      book_id,
      asset_code,
      name,
      purchase_cost,
      useful_life_months,
      purchase_date: day(-60),
    })),
  )
  // The bank pays 32 200: 28 000 of rent and 15% VAT of 4200. The amount has to match the bank
  // transaction of the same day.
  await post(sql, -28, 'Rent', [
    ['6200', 28_000, 0, 'INP'],
    ['1400', 4200, 0, 'INP'],
    ['1100', 0, 32_200],
  ])
  await post(sql, -7, 'Salaries', [
    ['6100', 96_000, 0],
    ['1100', 0, 96_000],
  ])
}

/** Each delivery came with an invoice; the first ones are paid. */
async function seedCreditors(sql: Sql): Promise<void> {
  // Invoices, entries and lines are written in one statement and pass their rows on through
  // returning, since its parts cannot see each other's changes in the tables. Goods for 1000 with
  // 150 VAT debit 2400 with 1000 and 1400 with 150, and credit 2100 with 1150. Where there is no
  // VAT, the last condition drops the empty line. VAT is rounded for each delivery line before it
  // is added.
  await sql.query(
    `with delivery as (
       select grv_headers.id, supplier_id, supplier_invoice_number, received_date::date as received,
         sum(round(quantity_received * unit_cost, 2)) as excl,
         sum(round(quantity_received * unit_cost * vat_rate / 100, 2)) as vat
       from grv_headers join grv_lines on grv_id = grv_headers.id join branches on branches.id = branch_id
       where not is_demo
       group by grv_headers.id
     ),
     invoice as (
       insert into purchase_invoices (
         book_id, supplier_id, invoice_number, invoice_date, total_cost, vat_amount, tax_code
       )
       select $1, supplier_id, supplier_invoice_number, received, excl + vat, vat, 'STD' from delivery
       returning id, invoice_number, invoice_date, total_cost, vat_amount
     ),
     entry as (
       insert into journal_entries (
         book_id, entry_date, description, reference, source_module, source_type, source_id
       )
       select $1, invoice_date, 'Supplier invoice', invoice_number, 'sales', 'purchase_invoice', id
       from invoice
       returning id, source_id
     )
     insert into journal_lines (journal_entry_id, account_id, debit, credit, tax_code)
     select entry.id, accounts.id, debit, credit, tax_code
     from entry
     join invoice on invoice.id::text = source_id
     cross join lateral (values
       ('2400', total_cost - vat_amount, 0, case when vat_amount > 0 then 'INP' end), ('1400', vat_amount, 0, 'INP'),
       ('2100', 0, total_cost, null)
     ) line (code, debit, credit, tax_code)
     join accounts on account_code = code and book_id = $1
     where debit + credit > 0`,
    [book_id],
  )
  // Runs as a statement of its own because only now are the new invoices visible. Supplier and
  // invoice number together lead back to the delivery.
  await sql.query(
    `update grv_headers set purchase_invoice_id = invoice.id
     from purchase_invoices as invoice
     where invoice.supplier_id = grv_headers.supplier_id and invoice_number = supplier_invoice_number
       and book_id = $1`,
    [book_id],
  )
  // One payment for each supplier covers all invoices dated more than thirty days ago; younger
  // ones stay open.
  const { rows } = await sql.query<{ supplier_id: string; amount: number }>(
    `insert into creditor_payments (book_id, supplier_id, amount, method, reference, payment_date)
     select book_id, supplier_id, sum(total_cost), 'eft', 'Statement', $1
     from purchase_invoices where invoice_date < $2 group by book_id, supplier_id
     returning supplier_id, amount`,
    [day(-5), day(-30)],
  )
  // The suppliers' payments leave the bank as a single movement, so their sum is taken from the
  // rows just written.
  const paid = roundCents(rows.reduce((sum, { amount }) => sum + amount, 0))
  await insertRows(sql, 'bank_transactions', [
    {
      bank_account_id: BANK,
      transaction_date: day(-5),
      description: 'Suppliers',
      amount: -paid,
      transaction_type: 'payment',
    },
  ])
}
