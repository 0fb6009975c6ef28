/*
 * Carries out one requested step on a sales document: run hands the validated input to act, which
 * picks the handler for its action. Most handlers lock the order or the client first, then look
 * whether the id in the request was already written, then check state and credit, and leave the
 * actual booking to a procedure in the database's internal schema. That order is what makes a
 * repeated request harmless: the second one waits for the lock, finds the first one's result and
 * answers with it. Handlers refuse by throwing a Refusal, and run passes whatever is thrown
 * through refusalOf.
 */
import {
  computeDocumentTotals,
  computeLineTotals,
  type PricedLine,
} from '../../../src/sales-documents/lines/lineTotals'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { refusalOf } from '../runtime/refusalOf'
import { type Request, type RequestOf, request } from './input'
import { keepPaper } from './paper'
import { cancelSlip, completeSlip, makeSlip } from './picking'
import { noteDocument } from './record'
import { demandCredit, demandFinance, holdOrder } from './rights'

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller'>

interface Done {
  /** Of the document that was made; empty where none was. */
  number?: string | null
}

/** What a request has made before, whose answer was lost. */
async function madeBefore({ sql }: Call, table: string, column: string, id: string): Promise<Done | null> {
  // Table and column become part of the SQL text, so they must be literals from this file and
  // never input; only the id is bound. A row counts as found even when its number is null.
  const { rows } = await sql.query<Done>(`select ${column} as number from ${table} where id = $1`, [id])
  return rows[0] ?? null
}

async function confirm(call: Call, { orderId, override }: RequestOf<'confirm'>): Promise<Done> {
  // Holding the order comes first, so that its status cannot change between this check and the
  // confirmation. An order that is past draft answers with success and is not confirmed again.
  const order = await holdOrder(call.sql, orderId)
  if (order.status === 'cancelled') throw new Refusal('This order was cancelled.')
  if (order.status !== 'draft') return {}
  const { rows } = await call.sql.query<{ total: number }>(
    'select internal.total_draft($1)::float as total',
    [orderId],
  )
  const { total } = rows[0]!
  // The total stands after the spread, so credit is checked against what the database works out
  // for the draft, not against a figure in the header.
  await demandCredit(call, { ...order, total, orderId, documentType: 'sales_order', override })
  await call.sql.query('select internal.confirm_order(o, $2) from sales_orders o where id = $1', [
    orderId,
    call.caller.userId,
  ])
  return {}
}

/**
 * States in which an order can be neither delivered nor invoiced. A draft is among them because it
 * has to be confirmed first.
 */
const CLOSED = ['draft', 'cancelled', 'closed']

async function deliver(call: Call, input: RequestOf<'deliver'>): Promise<Done> {
  const { orderId, noteId, quantities } = input
  const order = await holdOrder(call.sql, orderId)
  // Must come before the status check: if this very delivery has closed the order, a repeated
  // request should get its number and not a refusal.
  const made = await madeBefore(call, 'delivery_notes', 'note_number', noteId)
  if (made) return made
  if (CLOSED.includes(order.status)) throw new Refusal(`This order is ${order.status}.`)
  const { rows } = await call.sql.query<Done>(
    'select internal.deliver_order(o, $2, $3, $4) as number from sales_orders o where id = $1',
    [orderId, noteId, quantities ? JSON.stringify(quantities) : null, call.caller.userId],
  )
  return rows[0]!
}

/** With what a line comes to. */
const toStored = (lines: readonly PricedLine[]) =>
  JSON.stringify(
    lines.map((line) => {
      // The amounts are calculated here and placed after the spread, so they win over amounts of
      // the same name in the line.
      const { excl, vat } = computeLineTotals(line)
      return { ...line, line_total_excl: excl, vat_amount: vat }
    }),
  )

/** A note without an order: its goods leave with it. */
async function writeNote(call: Call, input: RequestOf<'write_note'>): Promise<Done> {
  const { noteId, branchId, lines } = input
  // One query finds the company and checks the right: a branch that does not exist and one where
  // the caller does not work both give no row, and thus the same refusal.
  const { rows: branches } = await call.sql.query<{ tenantId: string }>(
    'select customer_id as "tenantId" from branches where id = $1 and id = any (access.branches())',
    [branchId],
  )
  if (!branches[0]) throw new Refusal('You do not work at this branch.', {}, 403)
  // There is no order or client to hold: the same request, sent twice at once, takes its turns here.
  await call.sql.query(`select pg_advisory_xact_lock(hashtextextended('note ' || $1, 0))`, [noteId])
  // Only reliable after the lock above, which lasts until the transaction ends. Looking earlier,
  // two equal requests could both find nothing and both write a note.
  const made = await madeBefore(call, 'delivery_notes', 'note_number', noteId)
  if (made) return made
  const { rows } = await call.sql.query<Done>('select internal.write_note($1, $2, $3) as number', [
    JSON.stringify({
      id: noteId,
      tenant_id: branches[0].tenantId,
      branch_id: branchId,
      customer_name: input.customerName,
      delivery_address: input.deliveryAddress || null,
      notes: input.notes || null,
    }),
    toStored(lines),
    call.caller.userId,
  ])
  return rows[0]!
}

async function invoiceOrder(call: Call, input: RequestOf<'invoice_order'>): Promise<Done> {
  const { orderId, invoiceId, quantities, override } = input
  const order = await holdOrder(call.sql, orderId)
  const made = await madeBefore(call, 'sales_invoices', 'invoice_number', invoiceId)
  if (made) return made
  if (CLOSED.includes(order.status)) throw new Refusal(`This order is ${order.status}.`)
  // Unlike confirm, this passes no freshly calculated total; only what holdOrder returned about
  // the order goes into the check.
  await demandCredit(call, { ...order, orderId, documentType: 'tax_invoice', override })
  const { rows } = await call.sql.query<Done>(
    'select internal.invoice_order(o, $2, $3, $4) as number from sales_orders o where id = $1',
    [orderId, invoiceId, quantities ? JSON.stringify(quantities) : null, call.caller.userId],
  )
  // Runs after the procedure, because the paper is put together from the invoice as it is stored.
  await keepPaper(call.sql, invoiceId)
  return rows[0]!
}

/** The company of a book into which the caller may write for this branch, or without one. */
async function ownBook({ sql }: Call, bookId: string, branchId?: string | null): Promise<string> {
  // The company is taken from the book and not from the request, so the caller cannot name a
  // company that does not own the book.
  const { rows } = await sql.query<{ tenantId: string }>(
    'select customer_id as "tenantId" from accounting_books where id = $1',
    [bookId],
  )
  const [book] = rows
  if (!book) throw new Refusal('This accounting book no longer exists.')
  await demandFinance(sql, book.tenantId, branchId, bookId)
  return book.tenantId
}

async function invoice(call: Call, input: RequestOf<'invoice'>): Promise<Done> {
  const { invoiceId, bookId, branchId, clientId, lines, override } = input
  // Settles the right to the book before any client is locked or any existing invoice is revealed.
  const tenantId = await ownBook(call, bookId, branchId)
  const total = computeDocumentTotals(lines).incl
  // Held before the look at what was made: the invoice of a lost answer has used up his credit.
  await call.sql.query('select from fin_customers where id = $1 for no key update', [clientId])
  const made = await madeBefore(call, 'sales_invoices', 'invoice_number', invoiceId)
  if (made) return made
  await demandCredit(call, { tenantId, branchId, clientId, total, documentType: 'tax_invoice', override })
  // The condition decides whether the procedure runs at all. For a branch of another company the
  // select yields no row, nothing is issued, and the check below turns the empty result into a
  // refusal. Without a branch the condition holds.
  const { rows } = await call.sql.query<Done>(
    `select internal.issue_invoice($1, $2, $3) as number
     where $4::uuid is null or exists (select from branches where id = $4 and customer_id = $5)`,
    [
      JSON.stringify({
        id: invoiceId,
        book_id: bookId,
        branch_id: branchId,
        customer_id: clientId,
        invoice_date: input.invoiceDate,
        due_date: input.dueDate,
        delivery_date: input.deliveryDate,
        delivery_address: input.deliveryAddress,
        client_reference: input.reference,
        notes: input.notes,
      }),
      toStored(lines),
      call.caller.userId,
      branchId ?? null,
      tenantId,
    ],
  )
  if (!rows[0]) throw new Refusal('This branch belongs to another company.')
  await keepPaper(call.sql, invoiceId)
  return rows[0]
}

async function receiveMoney(call: Call, input: RequestOf<'receive_money'>): Promise<Done> {
  const { paymentId, bookId, clientId, amount, allocations } = input
  const tenantId = await ownBook(call, bookId)
  // An amount of 0 is fine as long as there are allocations, as it then spreads money received
  // earlier. With neither, there would be nothing to record.
  if (amount === 0 && allocations.length === 0) throw new Refusal('Amount must be > 0')
  // Does two things at once: it makes sure that the client belongs to the company of the book, and
  // it locks him, so that two payments of his are handled one after the other.
  const { rows } = await call.sql.query(
    'select from fin_customers where id = $1 and tenant_id = $2 for no key update',
    [clientId, tenantId],
  )
  if (!rows[0]) throw new Refusal('This client no longer exists.')
  if (await madeBefore(call, 'payments_received', 'reference', paymentId)) return {}
  // A request with amount 0 may leave no payment behind, so its id is looked for among the
  // allocations too. The column is the literal null because only the existence of the row matters.
  if (await madeBefore(call, 'payment_allocations', 'null', paymentId)) return {}
  await call.sql.query('select internal.receive_payment($1, $2, $3)', [
    JSON.stringify({
      id: paymentId,
      book_id: bookId,
      customer_id: clientId,
      amount,
      method: input.method,
      reference: input.reference || null,
      payment_date: input.date,
    }),
    JSON.stringify(allocations),
    call.caller.userId,
  ])
  return {}
}

/** The table of each document, the path to its company, its book, its client, the procedure that undoes it, and its number. */
const VOIDABLE = {
  sales_order: ['sales_orders', 'tenant_id', 'book_id', 'client_id', 'void_order', 'order_number'],
  delivery_note: [
    'delivery_notes',
    'tenant_id',
    'null',
    `(select client_id from delivery_note_items i join sales_order_lines l on l.id = i.sales_order_line_id
      join sales_orders o on o.id = l.sales_order_id where i.delivery_note_id = delivery_notes.id limit 1)`,
    'void_delivery',
    'note_number',
  ],
  invoice: [
    'sales_invoices',
    '(select b.customer_id from accounting_books b where b.id = book_id)',
    'book_id',
    'customer_id',
    'void_invoice',
    'invoice_number',
  ],
  credit_note: [
    'credit_notes',
    '(select b.customer_id from accounting_books b where b.id = book_id)',
    'book_id',
    'customer_id',
    'void_credit_note',
    'credit_note_number',
  ],
} as const

/** It holds neither goods nor money, so whoever may write quotes may take one back. */
async function voidQuote({ sql, caller }: Call, id: string, reason: string): Promise<Done> {
  // The right is part of the condition: a quote with a branch needs access to that branch, one
  // without needs access to the company. A quote the caller may not touch therefore looks the same
  // as one that does not exist.
  const { rows } = await sql.query<{
    number: string | null
    tenantId: string
    branchId: string | null
    status: string
  }>(
    `select quote_number as number, tenant_id as "tenantId", branch_id as "branchId", status from quotes
     where id = $1 and case when branch_id is null then tenant_id = any (access.tenants())
       else branch_id = any (access.branches()) end
     for no key update`,
    [id],
  )
  const [quote] = rows
  if (!quote) throw new Refusal('Quote not found')
  // Voiding twice succeeds without a second entry in the record, whereas a converted quote is
  // refused because something else already builds on it.
  if (quote.status === 'cancelled') return {}
  if (quote.status === 'converted') throw new Refusal('This quote has become an order or a sale already.')
  await sql.query(
    `update quotes set status = 'cancelled', voided_at = now(), voided_by = $2, void_reason = $3 where id = $1`,
    [id, caller.userId, reason],
  )
  await noteDocument(sql, 'document_voided', {
    table: 'quotes',
    id,
    ...quote,
    userId: caller.userId,
    details: { doc_type: 'quote', doc_number: quote.number, reason },
  })
  return {}
}

async function voidDocument(call: Call, { document, id, reason }: RequestOf<'void'>): Promise<Done> {
  if (document === 'quote') return voidQuote(call, id, reason)
  const { sql, caller } = call
  // These parts go into the SQL text. They come from the constant above, and the schema limits
  // document to its keys and quote, which has left by now.
  const [table, tenant, book, client, procedure, number] = VOIDABLE[document]
  const found = await sql.query<{
    tenantId: string
    bookId: string | null
    clientId: string | null
    branchId: string | null
  }>(
    `select ${tenant} as "tenantId", ${book} as "bookId", ${client} as "clientId", branch_id as "branchId"
     from ${table} where id = $1`,
    [id],
  )
  const { tenantId, branchId, bookId } = found.rows[0] ?? {}
  // For an unknown id all three values are undefined. The non-null assertion on the next line
  // relies on demandFinance throwing in that case.
  await demandFinance(sql, tenantId, branchId, bookId)
  await sql.query('select from fin_customers where id = $1 for no key update', [found.rows[0]!.clientId])
  // Read only after the client is locked, and locked itself: another request may have voided the
  // document during the wait. In that case the answer is success, and the procedure does not run
  // again.
  const { rows } = await sql.query<{ isVoid: boolean; number: string | null }>(
    `select voided_at is not null as "isVoid", ${number} as number from ${table} where id = $1 for no key update`,
    [id],
  )
  const { isVoid, number: docNumber } = rows[0]!
  if (isVoid) return {}
  await sql.query(`select internal.${procedure}(d, $2, $3) from ${table} d where id = $1`, [
    id,
    reason,
    caller.userId,
  ])
  // The invoice is recorded as tax_invoice, the same name under which its credit is checked and
  // its paper is kept.
  await noteDocument(sql, 'document_voided', {
    table,
    id,
    ...found.rows[0]!,
    userId: caller.userId,
    details: {
      doc_type: document === 'invoice' ? 'tax_invoice' : document,
      doc_number: docNumber,
      reason,
    },
  })
  return {}
}

/** What moves the goods and the money of a company's clients: each step whole, once, and one after the other. */
export default serverFunction({
  access: 'signed-in',
  input: request,
  async run({ input, sql, caller }): Promise<Done & { ok: true }> {
    const call = { sql, caller }
    try {
      // The await has to stay inside the try, so that a rejected handler reaches the catch. ok:
      // true is answered only once the handler has finished.
      return { ok: true, ...(await act(call, input)) }
    } catch (error) {
      throw refusalOf(error)
    }
  },
})

/**
 * There is no default case on purpose of the types: with strict checks, an action added to the
 * schema but not here leaves a path without a return value and does not compile.
 */
function act(call: Call, input: Request): Promise<Done> {
  switch (input.action) {
    case 'confirm':
      return confirm(call, input)
    case 'pick':
      return makeSlip(call, input)
    case 'complete_pick':
      return completeSlip(call, input)
    case 'cancel_pick':
      return cancelSlip(call, input)
    case 'deliver':
      return deliver(call, input)
    case 'write_note':
      return writeNote(call, input)
    case 'invoice_order':
      return invoiceOrder(call, input)
    case 'invoice':
      return invoice(call, input)
    case 'receive_money':
      return receiveMoney(call, input)
    case 'void':
      return voidDocument(call, input)
  }
}
