/*
 * Sends overlapping requests to a server-backed database and checks that the sums still agree
 * whichever request gets in first. One shop, book and client are set up once and shared by both
 * tests. The first test compares the client's exact outstanding sum, so it has to run before the
 * second, which leaves invoices and payments on the same account. Without DATABASE_URL the whole
 * suite is skipped.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { insert as insertInto } from '../../schema/openSchema'
import { type Backend, type Client, clientFor, startServerBackend } from '../../testing'
import { newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

/** What only several connections can show. */
describe.runIf(process.env.DATABASE_URL)('at the same time', () => {
  let backend: Backend
  let shop: Shop
  let book: string
  let owner: Client
  let client: string

  const value = async (text: string, ...values: unknown[]) =>
    Object.values((await backend.context.db.query<object>(text, values)).rows[0] ?? {})[0] as unknown
  const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

  beforeAll(async () => {
    backend = await startServerBackend()
    shop = await openShop(backend)
    await value('select internal.equip_branch($1)', shop.tenant.branchId)
    book = (await value('select book_id from branches where id = $1', shop.tenant.branchId)) as string
    owner = await clientFor(backend, shop.tenant.people.customer_admin)
    // The limit of a million keeps credit out of the way: the first test charges 918 in total and
    // the second invoices 5 × 460.
    client = await insert('fin_customers', { tenant_id: shop.tenant.id, name: 'School', credit_limit: 1e6 })
  })
  afterAll(() => backend.close())

  // A refusal arrives as an error whose context is the HTTP response, so its JSON body is unpacked
  // to give refusals and successes one shape.
  async function act(body: Record<string, unknown>) {
    const { data, error } = await owner.functions.invoke('sales-documents', { body })
    return (error ? { ok: false, ...(await error.context.json()) } : data) as { ok: boolean; error?: string }
  }
  const invoice = (quantity = 1) => ({
    action: 'invoice',
    invoiceId: randomUUID(),
    bookId: book,
    branchId: shop.tenant.branchId,
    clientId: client,
    lines: [{ product_id: shop.cola, description: 'Cola', quantity, unit_price_excl: 100, vat_rate: 15 }],
  })
  const onAccount = () => {
    const sale = newSale(shop, { payment_method: 'account', patron_id: client } as never)
    sale.pos_payments = [{ id: randomUUID(), payment_method: 'account', amount: 38 }] as never
    return sale
  }

  it('sells to a client at the till and in the office', async () => {
    // Odd positions send an office invoice and even ones a till sale, six of each, without waiting
    // for one another.
    const answers = await Promise.all(
      Array.from({ length: 12 }, (_, at) =>
        at % 2 ? act(invoice()) : shop.ask('sync_sale', { item: onAccount() }),
      ),
    )
    expect(answers.filter((answer) => !answer.ok)).toEqual([])
    // An invoice is 100 plus 15% VAT, so the sum is 690 + 228 = 918. A lost or doubled posting
    // would change it.
    expect(await value('select internal.client_outstanding($1)::float', client)).toBe(6 * 115 + 6 * 38)
  })

  it('credits, pays and voids an invoice once', async () => {
    // Which request wins depends on timing, so the race is run several times, each on a new
    // invoice of 4 × 115 = 460.
    for (let round = 0; round < 5; round++) {
      const made = invoice(4)
      await act(made)
      const notes = []
      // Each note is worth 345. Two of them make 690, more than the 460 invoiced.
      for (let at = 0; at < 2; at++) {
        const id = randomUUID()
        notes.push(id)
        await owner
          .from('credit_notes')
          .insert({ id, book_id: book, customer_id: client, original_invoice_id: made.invoiceId })
          .throwOnError()
        await owner
          .from('credit_note_items')
          .insert({ credit_note_id: id, quantity: 3, vat_rate: 15, line_total_excl: 300, vat_amount: 45 })
          .throwOnError()
      }
      // Every call makes a new paymentId, so these are two separate payments for the same debt and
      // not one payment repeated.
      const pay = () => ({
        action: 'receive_money',
        paymentId: randomUUID(),
        bookId: book,
        clientId: client,
        amount: 460,
        method: 'eft',
        allocations: [{ invoiceId: made.invoiceId, amount: 460 }],
      })
      const undo = { action: 'void', document: 'invoice', id: made.invoiceId, reason: 'x' }
      const answers = await Promise.all([
        ...notes.map((id) => owner.rpc('fn_post_credit_note', { p_credit_note_id: id })),
        act(pay()),
        act(pay()),
        act(undo),
      ])
      // Losing the race may bring a refusal, but not one that comes from lock trouble.
      expect(JSON.stringify(answers)).not.toMatch(/BUSY|deadlock/)
      const [state] = (
        await backend.context.db.query<Record<string, number | boolean>>(
          `select voided_at is not null as void, amount_paid::float as settled,
             (select count(*)::int from credit_notes where original_invoice_id = invoice.id and status = 'posted') as credits
           from sales_invoices as invoice where id = $1`,
          [made.invoiceId],
        )
      ).rows
      // A voided invoice must have no posted credit note. For one that still stands, both sides
      // are 1.
      expect(state!.void ? state!.credits : 1).toBe(state!.void ? 0 : 1)
      expect(state!.settled).toBeLessThanOrEqual(460)
    }
  })
})
