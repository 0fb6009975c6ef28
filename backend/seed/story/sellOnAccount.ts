/*
 * Sells goods to clients on credit and leaves the orders at different stages, from a bare draft to
 * a paid invoice. An order is first written with its lines, and its id is then bound to a person
 * in a set of steps that call the database's own procedures. The ids of slip, delivery note and
 * invoice are made here and handed from one step to the next. For each order the steps run in the
 * order confirm, slip, pick, deliver, hand over, invoice, and an order stays wherever its calls
 * stop.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_BOOK_ID, DEMO_TENANT_ID, RESTAURANT, type SeededBranch, SHOP } from '../company'
import { staffOf } from '../people'
import { day, insertRows } from '../rows'
import { clientIdOf } from '../trade'

/**
 * The names must be those of the catalogue, because each is looked up there for its id, price and
 * VAT type.
 */
type Goods = [product: string, quantity: number][]

/**
 * Catalogue prices contain 15% VAT unless the product is zero-rated: 23.00 becomes 20.00, while a
 * zero-rated 23.00 stays as it is.
 */
const excl = (price: number, vatType: string) => (vatType === 'zero' ? price : price / 1.15)

async function order(
  sql: Sql,
  branch: SeededBranch,
  client: string,
  goods: Goods,
  header: { order_date: string; required_date?: string; notes?: string },
): Promise<string> {
  // Made here rather than by the database, so that the lines can point to the order and the caller
  // gets the id without reading it back.
  const id = crypto.randomUUID()
  const { rows } = await sql.query<{ number: string }>(
    `select next_document_number($1, $2, 'sales_order', 'SO') as number`,
    [DEMO_TENANT_ID, branch.id],
  )
  // The optional dates and notes come in with the header, so a column that the caller leaves out
  // is not named in the row at all.
  await insertRows(sql, 'sales_orders', [
    {
      id,
      tenant_id: DEMO_TENANT_ID,
      branch_id: branch.id,
      book_id: DEMO_BOOK_ID,
      client_id: clientIdOf(client),
      order_number: rows[0]!.number,
      created_at: `${header.order_date}T08:20+02:00`,
      ...header,
    },
  ])
  // Line numbers start at 1 and follow the order of the goods. Four decimals keep the price
  // without VAT close to the shelf price: 10.00 is stored as 8.6957.
  await insertRows(
    sql,
    'sales_order_lines',
    goods.map(([name, quantity_ordered], index) => {
      const { id: product_id, price, vatType } = productNamed(name)
      return {
        tenant_id: DEMO_TENANT_ID,
        sales_order_id: id,
        line_no: index + 1,
        product_id,
        description: name,
        quantity_ordered,
        unit_price_excl: Number(excl(price, vatType).toFixed(4)),
        vat_rate: vatType === 'zero' ? 0 : 15,
      }
    }),
  )
  // The order went in without totals, so this has to wait until its lines are there.
  await sql.query('select internal.total_draft($1)', [id])
  return id
}

/** What the warehouse and the office do with an order, each as its page would. */
function workOn(sql: Sql, id: string, person: string) {
  // In each call $1 is the order and $2 the person; further values start at $3. The procedure
  // receives the whole row as o, and if no order has this id the select finds no row and nothing
  // is called.
  const act = async (call: string, ...params: unknown[]) => {
    await sql.query(`select internal.${call} from sales_orders as o where id = $1`, [id, person, ...params])
  }
  return {
    confirm: () => act('confirm_order(o, $2)'),
    async startPicking(): Promise<string> {
      const slip = crypto.randomUUID()
      await act('make_slip(o, $3, $2)', slip)
      return slip
    },
    async pick(slip: string, on: string) {
      // Each line is reported as picked in full, since the quantity to pick is handed back as the
      // quantity picked, and no single units are named.
      await sql.query(
        `select internal.complete_slip(slip, (
           select jsonb_agg(jsonb_build_object('line_id', id, 'quantity', qty_to_pick, 'unit_ids', array[]::uuid[]))
           from picking_slip_lines where picking_slip_id = slip.id), $2)
         from picking_slips as slip where id = $1`,
        [slip, person],
      )
      // The slip was made and completed just now, so its times are moved to the day of the story
      // afterwards.
      await sql.query('update picking_slips set created_at = $2, picked_at = $3 where id = $1', [
        slip,
        `${on}T09:10+02:00`,
        `${on}T09:35+02:00`,
      ])
    },
    async deliver(on: string): Promise<string> {
      const note = crypto.randomUUID()
      await act('deliver_order(o, $3, null, $2)', note)
      await sql.query(`update delivery_notes set status = 'dispatched' where id = $1`, [note])
      // Each step is stamped with the moment in which it is taken.
      await sql.query('update delivery_notes set created_at = $2, dispatched_at = $3 where id = $1', [
        note,
        `${on}T09:50+02:00`,
        `${on}T10:15+02:00`,
      ])
      return note
    },
    // Expects a note that deliver has returned. With the same day given to both, 11:05 falls after
    // the dispatch at 10:15.
    async handOver(note: string, recipient: string, on: string) {
      await sql.query(
        `update delivery_notes set status = 'delivered', recipient_name = $2, delivered_by = $3 where id = $1`,
        [note, recipient, person],
      )
      await sql.query('update delivery_notes set delivered_at = $2 where id = $1', [
        note,
        `${on}T11:05+02:00`,
      ])
    },
    async invoice(): Promise<string> {
      const invoice = crypto.randomUUID()
      await act('invoice_order(o, $3, null, $2)', invoice)
      return invoice
    },
  }
}

/** Sold to clients: an order that has become a delivery, an invoice and a payment, others on their way there, and one paid late. */
export async function sellOnAccount(sql: Sql): Promise<void> {
  // The first manager of each branch acts for it, so both branches need at least one before this
  // runs.
  const [shopkeeper, chef] = [SHOP, RESTAURANT].map((branch) => staffOf(branch, 'branch_manager')[0]!.id) as [
    string,
    string,
  ]
  await invoiceLongAgo(sql, shopkeeper)
  const school = 'Hatfield High School'

  const tuckShop: Goods = [
    ['Cola 330 ml', 48],
    ['Brown bread 700 g', 12],
  ]
  // The only order here that goes the whole way: ordered six days ago, handed over four days ago,
  // then invoiced and paid.
  const done = workOn(
    sql,
    await order(sql, SHOP, school, tuckShop, { order_date: day(-6), required_date: day(-4) }),
    shopkeeper,
  )
  await done.confirm()
  await done.pick(await done.startPicking(), day(-4))
  await done.handOver(await done.deliver(day(-4)), 'Pieter Botha', day(-4))
  const invoice = await done.invoice()
  // Book, customer and amount are read from the invoice itself, so the payment settles exactly its
  // total, whatever the prices were.
  await sql.query(
    `select internal.receive_payment(
       jsonb_build_object(
         'id', gen_random_uuid(), 'book_id', book_id, 'customer_id', customer_id, 'amount', total_amount, 'method', 'eft',
         'reference', 'Tuck shop'),
       jsonb_build_array(jsonb_build_object('invoiceId', id, 'amount', total_amount)), $2)
     from sales_invoices where id = $1`,
    [invoice, shopkeeper],
  )

  // Stops at the dispatch: the goods left yesterday and nobody has signed for them.
  const delivered = workOn(
    sql,
    await order(sql, SHOP, "Mama Joyce's Spaza", [['Baked beans 410 g', 24]], { order_date: day(-2) }),
    shopkeeper,
  )
  await delivered.confirm()
  await delivered.pick(await delivered.startPicking(), day(-1))
  await delivered.deliver(day(-1))

  // Handed over but not invoiced, so the office still has that step to take.
  const foyer = workOn(
    sql,
    await order(sql, RESTAURANT, 'Harbour Conference Centre', [['Still water 500 ml', 48]], {
      order_date: day(-7),
      required_date: day(-5),
    }),
    chef,
  )
  await foyer.confirm()
  await foyer.pick(await foyer.startPicking(), day(-5))
  await foyer.handOver(await foyer.deliver(day(-5)), 'Reception', day(-5))

  // Stops with a slip that has been made but not picked.
  const picking = workOn(
    sql,
    await order(sql, RESTAURANT, 'Harbour Conference Centre', [['Ginger beer 330 ml', 12]], {
      order_date: day(-1),
      required_date: day(1),
      notes: 'For the foyer, cold',
    }),
    chef,
  )
  await picking.confirm()
  await picking.startPicking()

  // Stays as order leaves it, unconfirmed, with a week until the goods are wanted.
  await order(sql, SHOP, school, tuckShop, { order_date: day(0), required_date: day(7) })
}

/** Nobody has paid it: why this client gets nothing more on account. */
async function invoiceLongAgo(sql: Sql, person: string): Promise<void> {
  // Issued directly, without an order. The amounts are worked out by hand and must agree: 8 at 180
  // is 1440, 15% of that is 216, so the client owes 1656, due two weeks ago.
  await sql.query('select internal.issue_invoice($1, $2, $3)', [
    JSON.stringify({
      id: crypto.randomUUID(),
      book_id: DEMO_BOOK_ID,
      branch_id: SHOP.id,
      customer_id: clientIdOf('Sunset Guest House'),
      invoice_date: day(-28),
      due_date: day(-14),
    }),
    JSON.stringify([
      {
        description: 'Breakfast baskets',
        quantity: 8,
        unit_price_excl: 180,
        vat_rate: 15,
        vat_amount: 216,
        line_total_excl: 1440,
      },
    ]),
    person,
  ])
}
