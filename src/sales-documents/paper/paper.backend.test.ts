import { afterAll, expect, it, vi } from 'vitest'
import { saveRow } from '@/core/writes'
import { newSale, openShop } from '../../../backend/functions/sync-terminal-data/fixtures'
import { insert as insertInto } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { readLayoutPage } from '../layouts/documentLayouts'
import { renderA4DocumentHtml } from './a4Page'
import { deleteDraft, possibleSteps, type RowDocument, voidDocument } from './documentActions'
import { mailDocument } from './mailDocument'
import { buildDeliveryNoteDoc, buildQuoteDoc, buildTaxInvoiceDoc, printTaxInvoice } from './printDocument'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)
const printer = vi.hoisted(() => ({ printHtmlInHiddenFrame: vi.fn() }))
vi.mock('@/shared/printPage', () => printer)

const backend = await startTestBackend()
afterAll(() => backend.close())
const query = async (text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Record<string, string>>(text, values)).rows
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

const shop = await openShop(backend)
const { id: tenant_id, branchId: branch_id, people } = shop.tenant
const [book] = await query(
  `with book as (insert into accounting_books (customer_id, name) values ($1, 'Books') returning id),
     seeded as (select seed_default_coa(id) from book) select id from book, seeded`,
  tenant_id,
)
await query(
  `update customers set name = 'Acme', is_vat_registered = true, vat_number = '4110', address = '1 Main Road' where id = $1`,
  tenant_id,
)
await query(`update branches set name = 'Sandton', registration_number = '2020/1' where id = $1`, branch_id)
const client = await insert('fin_customers', {
  tenant_id,
  name: 'School',
  address: '5 Oak Street',
  vat_number: '4220',
  credit_limit: 10_000,
})
const manager = await clientFor(backend, people.branch_manager)
const cashier = await clientFor(backend, people.cashier)
core.backendClient = manager

const textOf = (html: string) =>
  html
    .replace(/<style>.*<\/style>/s, '')
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ')

async function invoice(lines: object[]): Promise<string> {
  const invoiceId = crypto.randomUUID()
  const body = {
    action: 'invoice',
    invoiceId,
    bookId: book!.id,
    branchId: branch_id,
    clientId: client,
    invoiceDate: '2026-03-01',
    lines,
  }
  const { data } = await manager.functions.invoke('sales-documents', { body })
  expect(data).toMatchObject({ ok: true })
  return invoiceId
}

it('prints an invoice as it was issued: what is owed, to whom and from whom, whatever has changed since', async () => {
  const bank = await insert('bank_accounts', {
    book_id: book!.id,
    name: 'Acme Trading',
    account_number: '62 1',
  })
  await insert('document_layouts', {
    tenant_id,
    doc_type: 'tax_invoice',
    is_default: true,
    bank_account_id: bank,
    accent_colour: 'red}</style>',
    terms_text: 'Pay <b>now</b>',
  })
  const typed = { tenant_id, party_type: 'tenant', party_id: tenant_id, print_on_documents: true }
  await insert('party_identifiers', { ...typed, identifier_type: 'liquor_licence', identifier_value: 'L1' })
  await insert('party_identifiers', {
    ...typed,
    identifier_type: 'firearm_dealer_licence',
    identifier_value: 'FIREARM-7',
  })

  // By rate on the whole, VAT would be 0.31.
  const cents = { quantity: 1, unit_price_excl: 1.03, vat_rate: 15 }
  const id = await invoice([
    { ...cents, description: 'Sweet' },
    { ...cents, description: 'Sour' },
    { description: 'Bread', quantity: 10, unit_price_excl: 100, discount_percent: 10, vat_rate: 0 },
  ])
  const html = renderA4DocumentHtml(await buildTaxInvoiceDoc(id))
  expect(html.match(/<\/style>/g)).toHaveLength(1)
  const text = textOf(html).replace(/\u00a0/g, ' ')
  for (const part of [
    'Acme — Sandton 1 Main Road',
    'Vat Number: 4110 Company Registration: 2020/1 Liquor Licence: L1',
    'INV-000001 Date 01 Mar 2026',
    'Bill To School 5 Oak Street Vat Number: 4220',
    'Bread 10 90,00 900,00',
    'Subtotal (excl VAT) 902,06 VAT @ 0% 0,00 VAT @ 15% 0,30 Total (incl VAT) 902,36',
    'Account name: Acme Trading Account number: 62 1 Reference: INV-000001',
    'Pay &lt;b&gt;now&lt;/b&gt;',
  ])
    expect(text).toContain(part)
  expect(text).not.toContain('FIREARM-7')

  await query(`update fin_customers set name = 'Academy', address = 'Elsewhere' where id = $1`, client)
  await query(`update bank_accounts set account_number = '99' where id = $1`, bank)
  expect(renderA4DocumentHtml(await buildTaxInvoiceDoc(id))).toBe(html)
})

it('prints goods without their prices on a delivery note, and the units that the layout shows', async () => {
  await insert('document_layouts', { tenant_id, doc_type: 'delivery_note', show_unit_serials: false })
  const note = await insert('delivery_notes', {
    tenant_id,
    branch_id,
    customer_name: 'Thabo',
    note_number: 'DN-1',
  })
  const item = { tenant_id, delivery_note_id: note, product_id: shop.cola }
  await insert('delivery_note_items', { ...item, line_no: 2, quantity: 1.5, description: 'Second' })
  const line = await insert('delivery_note_items', { ...item, line_no: 1, quantity: 2 })
  const pick = { tenant_id, doc_type: 'delivery_note', doc_id: note, doc_line_id: line }
  const goods = { tenant_id, branch_id, product_id: shop.cola }
  const unit = await insert('stock_units', { ...goods, serial_number: 'S1' })
  const batch = await insert('stock_batches', { ...goods, batch_number: 'B7', expiry_date: '2027-01-31' })
  await insert('document_line_units', { ...pick, unit_id: unit })
  await insert('document_line_units', { ...pick, batch_id: batch, quantity: 2 })
  const text = textOf(renderA4DocumentHtml(await buildDeliveryNoteDoc(note)))
  expect(text).toMatch(/Your Ref Thabo Bill To Cash Customer/)
  expect(text).toMatch(/Qty 1 Cola Batch B7 · exp 31 Jan 2027 \S+ 2 2 Second \S+ 1.50 Received by/)
  expect(text).not.toMatch(/S1|Total|VAT @/)
})

it("takes the branch's own layout, else the company's, else any", async () => {
  core.backendClient = manager
  const quote = await insert('quotes', { tenant_id, branch_id, customer_name: 'Thabo' })
  const elsewhere = await insert('branches', { customer_id: tenant_id, name: 'Rosebank', code: 'ROS' })
  const footers = []
  for (const layout of [
    { footer_note: 'any' },
    { footer_note: 'company', is_default: true },
    { footer_note: 'elsewhere', is_default: true, branch_id: elsewhere },
    { footer_note: 'own, old', branch_id },
    { footer_note: 'own', is_default: true, branch_id },
  ]) {
    await insert('document_layouts', { tenant_id, doc_type: 'quote', ...layout })
    footers.push((await buildQuoteDoc(quote)).layout.footer_note)
  }
  expect(footers).toEqual(['any', 'company', 'company', 'company', 'own'])
})

it('opens the layout of the whole company, and lets no cashier change it', async () => {
  core.backendClient = manager
  await insert('document_layouts', { tenant_id, doc_type: 'sales_order', is_default: true, branch_id })
  expect(await readLayoutPage(tenant_id, 'sales_order')).toMatchObject({ layout: null, books: [book] })
  const save = saveRow('document_layouts', { tenant_id, doc_type: 'sales_order', is_default: true })
  const change = { id: crypto.randomUUID(), isNew: true, changes: { footer_note: 'Thanks' }, seen: {} }
  await save(change)
  expect((await readLayoutPage(tenant_id, 'sales_order')).layout).toMatchObject({ id: change.id })
  core.backendClient = cashier
  await expect(save({ ...change, isNew: false, changes: { footer_note: 'Mine' } })).rejects.toThrow(
    'you may not change this',
  )
})

it('shows a document only to who may read it', async () => {
  const id = await invoice([{ description: 'Bread', quantity: 1, unit_price_excl: 1, vat_rate: 0 }])
  const quote = await insert('quotes', { tenant_id, branch_id, customer_name: 'Thabo' })
  const stranger = (await newTenant(backend)).people.branch_manager
  core.backendClient = cashier
  await expect(buildTaxInvoiceDoc(id)).rejects.toThrow('Invoice not found')
  expect(await buildQuoteDoc(quote)).toMatchObject({ lines: [], client_reference: 'Thabo' })
  core.backendClient = await clientFor(backend, stranger)
  await expect(buildQuoteDoc(quote)).rejects.toThrow('Quote not found')
})

it('prints what a client took on account at a till as its slip', async () => {
  core.backendClient = manager
  const sale = newSale(shop, { payment_method: 'account', patron_id: client, total_amount: 60 } as never)
  const line = { id: crypto.randomUUID(), product_id: shop.cola, quantity: 1, unit_price: 60, subtotal: 60 }
  Object.assign(sale, {
    sale_items: [line],
    order_items: [],
    pos_payments: [{ id: crypto.randomUUID(), payment_method: 'account', amount: 60 }],
  })
  await shop.ask('sync_sale', { item: sale })
  const [found] = await query('select id from sales_invoices where client_sale_id = $1', sale.client_sale_id)
  vi.stubGlobal('location', { origin: backend.url, hostname: 'localhost' })
  await printTaxInvoice(found!.id!)
  expect(printer.printHtmlInHiddenFrame.mock.lastCall![0]).toMatch(/Cola.*60\.00.*COPY/s)
})

it('mails a document as the server draws it, to others only by who may read it', async () => {
  core.backendClient = manager
  const id = await invoice(
    Array.from({ length: 60 }, (_, place) => ({
      description: `Bread ${place}`,
      quantity: 1,
      unit_price_excl: 1,
      vat_rate: 0,
    })),
  )
  const paper = await buildTaxInvoiceDoc(id)
  const mail = { docId: id, to: 'bursar@school.test', cc: ['head@school.test'], message: '<b>Hi</b>' }
  expect(await mailDocument(paper, mail)).toBe(true)
  expect(await mailDocument(paper, { ...mail, attachPdf: false, subject: 'Bread' })).toBe(false)
  const sent = await backend.context.db.query<{
    subject: string
    cc: string[]
    html: string
    attachments: { filename: string; content: string }[]
  }>(`select subject, cc, html, attachments from internal.outbox where recipient = $1 order by id`, [mail.to])
  const [attached, inline] = sent.rows
  expect(attached).toMatchObject({
    subject: `Tax Invoice ${paper.number}`,
    cc: mail.cc,
    attachments: [{ filename: `Tax_Invoice_${paper.number}.pdf` }],
  })
  expect(attached!.html).toMatch(/^<div [^>]+>&lt;b&gt;Hi&lt;\/b&gt;<\/div>$/)
  const pdf = Buffer.from(attached!.attachments[0]!.content, 'base64').toString('latin1')
  expect(pdf).toMatch(/^%PDF/)
  expect(pdf.match(/\/Type \/Page\b/g)!.length).toBeGreaterThan(1)
  expect(inline).toMatchObject({ subject: 'Bread', attachments: [] })
  expect(inline!.html).toContain('Bread 59')
  const events = await query(
    `select new_data ->> 'recipient' as recipient from audit_logs where action_type = 'document_emailed' and record_id = $1`,
    id,
  )
  expect(events).toEqual([{ recipient: mail.to }, { recipient: mail.to }])

  core.backendClient = cashier
  await expect(mailDocument(paper, mail)).rejects.toThrow('Tax Invoice not found')
  core.backendClient = manager
  vi.spyOn(console, 'error').mockReturnValueOnce()
  const noPicture = { ...mail, docType: 'tax_invoice', logo: 'data:image/jpeg;base64,bm9uZQ==' }
  const { data } = await manager.functions.invoke('send-document-email', { body: noPicture })
  expect(data).toEqual({ ok: true, attachedPdf: false })
  await query(
    `insert into internal.counted_requests (key) select $1 from generate_series(1, 200)`,
    `documents mailed by ${people.branch_manager.id}`,
  )
  await expect(mailDocument(paper, mail)).rejects.toThrow('within the hour')
})

it('deletes drafts and voids what was sent, and says who did it', async () => {
  core.backendClient = cashier
  const row = async (table: string, docType: RowDocument['docType'], more = {}): Promise<RowDocument> => ({
    docType,
    docId: await insert(table, { tenant_id, branch_id, ...more }),
    docNumber: null,
    status: 'draft',
    tenantId: tenant_id,
  })
  const order = await row('sales_orders', 'sales_order')
  await deleteDraft(order)
  const quote = await row('quotes', 'quote', { customer_name: 'Thabo', quote_number: 'Q-1' })
  await query(`update quotes set status = 'sent' where id = $1`, quote.docId)
  await expect(deleteDraft(quote)).rejects.toThrow('changed in the meantime')
  await voidDocument(quote, 'Too dear')
  await voidDocument(quote, 'Again')
  const state = await query(
    `select status, void_reason, (select count(*)::int from sales_orders where id = $2) as orders,
       (select jsonb_agg(new_data) from audit_logs where record_id = quotes.id::text) as events
     from quotes where id = $1`,
    quote.docId,
    order.docId,
  )
  expect(state).toEqual([
    {
      status: 'cancelled',
      void_reason: 'Too dear',
      orders: 0,
      events: [{ doc_type: 'quote', doc_number: 'Q-1', reason: 'Too dear' }],
    },
  ])
  core.backendClient = manager
  const id = await invoice([{ description: 'Bread', quantity: 1, unit_price_excl: 1, vat_rate: 0 }])
  await voidDocument({ ...quote, docType: 'tax_invoice', docId: id }, 'Wrong client')
  expect(
    await query(`select new_data ->> 'reason' as reason from audit_logs where record_id = $1`, id),
  ).toEqual([{ reason: 'Wrong client' }])
})

it.each([
  ['tax_invoice', 'issued', { delete: false, void: true }],
  ['tax_invoice', 'Paid', { delete: false, void: false }],
  ['quote', 'Draft', { delete: true, void: false }],
  ['quote', null, { delete: true, void: false }],
  ['quote', 'converted', { delete: false, void: false }],
  ['sales_order', 'confirmed', { delete: false, void: true }],
] as const)('knows what can be done with a %s that is %s', (docType, status, steps) => {
  const document = { docType, status, docId: '', docNumber: null, tenantId: '' }
  expect(possibleSteps(document)).toEqual(steps)
})
