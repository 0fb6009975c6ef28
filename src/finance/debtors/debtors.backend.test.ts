import { afterAll, expect, it, vi } from 'vitest'
import { insert as insertInto, openBook } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { createInvoice, creditOfInvoice } from '../../sales-documents/invoices/invoices'
import { newDocumentLine } from '../../sales-documents/lines/documentLines'
import { buildTaxInvoiceDoc } from '../../sales-documents/paper/printDocument'
import { addDays, sastDateString } from '../../shared/tradingDay'
import { UNALLOCATED } from './ageing'
import { createCreditNote, postCreditNote } from './creditNotes'
import { clientsOf, createClient, type InvoiceFilter, invoicesOf } from './debtors'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

async function openClient() {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  const bookId = await openBook(backend.context.db, tenant.id)
  const clientId = crypto.randomUUID()
  const values = {
    name: 'School',
    email: '',
    phone: '',
    address: '',
    vat_number: '',
    payment_terms_days: 0,
  }
  await createClient(bookId)({ id: clientId, isNew: true, values, changes: values, seen: {} })
  return { tenant, bookId, clientId }
}

it('adds a client to the company whose book is open, with the usual terms', async () => {
  const { tenant, bookId, clientId } = await openClient()
  const { data } = await clientsOf({ tenantId: tenant.id, bookId })()
  expect(data).toMatchObject([{ id: clientId, payment_terms_days: 30, is_on_hold: false }])
})

it('finds the invoices that a figure or an age stands for', async () => {
  const { bookId, clientId } = await openClient()
  const today = sastDateString()
  const invoice = (name: string, overdue: number | null, more = {}) =>
    insert('sales_invoices', {
      book_id: bookId,
      customer_id: clientId,
      invoice_number: name,
      invoice_date: addDays(today, -35),
      due_date: overdue === null ? null : addDays(today, -overdue),
      total_amount: 10,
      ...more,
    })
  await invoice('today', 0)
  await invoice('yesterday', 1)
  await invoice('31 days', 31)
  await invoice('no terms', null)
  await invoice('91 days', 91, { customer_id: null })
  await invoice('paid', 40, { status: 'paid', amount_paid: 10 })
  await invoice('void', 40, { status: 'cancelled' })
  const find = async (filter: InvoiceFilter) => {
    const { data } = await invoicesOf(bookId, filter, today)().throwOnError()
    return data.map(({ invoice_number }) => invoice_number).sort()
  }
  expect(await find({ isOverdue: true })).toEqual(['31 days', '91 days', 'yesterday'])
  expect(await find({ age: 'current', clientId })).toEqual(['today', 'yesterday'])
  expect(await find({ age: 'days30' })).toEqual(['31 days', 'no terms'])
  expect(await find({ age: 'over90' })).toEqual(['91 days'])
  const before = { asOf: addDays(today, -30), clientId }
  expect(await find({ ...before, age: 'current' })).toContain('paid')
  expect(await find({ ...before, age: 'days30' })).toEqual([])
  expect(await find({ clientId: UNALLOCATED })).toEqual(['91 days'])
})

it('takes back the very unit that a client bought', async () => {
  const { tenant, bookId, clientId } = await openClient()
  const { id: tenantId, branchId, people } = tenant
  const productId = await insert('products', {
    customer_id: tenantId,
    name: 'Fridge',
    sku: 'F1',
    tracking_mode: 'serial',
  })
  const unitId = await insert('stock_units', {
    tenant_id: tenantId,
    branch_id: branchId,
    product_id: productId,
    serial_number: 'S1',
  })
  const line = () =>
    newDocumentLine({
      product_id: productId,
      description: 'Fridge',
      unit_price_excl: 100,
      unit_ids: [unitId],
    })
  const invoiceId = crypto.randomUUID()
  const typed = { invoiceDate: '', dueDate: '', deliveryDate: '', deliveryAddress: '', reference: ' PO 77 ' }
  const begun = newDocumentLine()
  await createInvoice({ id: invoiceId, bookId, branchId, clientId, ...typed, lines: [line(), begun] }, false)

  expect(await buildTaxInvoiceDoc(invoiceId)).toMatchObject({ client_reference: 'PO 77' })

  const id = crypto.randomUUID()
  const values = {
    customer_id: clientId,
    credit_date: sastDateString(),
    original_invoice_id: invoiceId,
    goods_came_back: true,
    notes: '',
    lines: [line(), begun],
  }
  const write = createCreditNote({ bookId, place: { tenantId, branchId }, userId: people.branch_manager.id })
  await write({ id, values })
  await write({ id, values })
  expect(await postCreditNote(id)).toBe('CRN-000001')
  const { rows } = await backend.context.db.query(
    `select unit.status, client_id, invoice.status as invoice, amount_paid::float as credited, internal.client_outstanding($2)::float as owed
     from stock_units as unit, sales_invoices as invoice where unit.id = $1 and invoice.id = $3`,
    [unitId, clientId, invoiceId],
  )
  expect(rows).toEqual([{ status: 'in_stock', client_id: null, invoice: 'paid', credited: 115, owed: 0 }])
})

it('credits an invoice to the cent, also one for a part of a discounted order', async () => {
  const { tenant, bookId, clientId } = await openClient()
  const { id: tenantId, branchId, people } = tenant
  const invoice_id = await insert('sales_invoices', {
    book_id: bookId,
    branch_id: branchId,
    customer_id: clientId,
    total_amount: 45.5 + 31.05,
  })
  const sold = { tenant_id: tenantId, invoice_id, vat_rate: 15 }
  // The rounding of the whole order stands with this part of it.
  await insert('sales_invoice_lines', {
    ...sold,
    description: 'Honey',
    quantity: 1,
    unit_price_excl: 39.57,
    line_total_excl: 39.56,
    vat_amount: 5.94,
  })
  await insert('sales_invoice_lines', {
    ...sold,
    description: 'Bread',
    quantity: 3,
    unit_price_excl: 10,
    discount_percent: 10,
    line_total_excl: 27,
    vat_amount: 4.05,
  })
  const id = crypto.randomUUID()
  const values = {
    customer_id: clientId,
    credit_date: sastDateString(),
    original_invoice_id: invoice_id,
    goods_came_back: false,
    notes: '',
    lines: await creditOfInvoice(invoice_id),
  }
  await createCreditNote({ bookId, place: { tenantId, branchId }, userId: people.branch_manager.id })({
    id,
    values,
  })
  await postCreditNote(id)
  const { rows } = await backend.context.db.query(
    'select amount::float as amount, internal.client_outstanding($2)::float as owed from credit_notes where id = $1',
    [id, clientId],
  )
  expect(rows).toEqual([{ amount: 76.55, owed: 0 }])
})
