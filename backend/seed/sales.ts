/*
 * Turns a generated trading history into database rows: sales with their lines, modifiers,
 * payments, tips and discounts. One refund, one voided table and the kitchen's orders are added to
 * them. Ids come from the history or are derived with idOf, so child rows can name their parents
 * without reading anything back, and parents are inserted first. Numbers are given last, because
 * they rank the sales by what already stands in the table.
 */
import { roundCents } from '../../src/shared/money'
import { vatWithin } from '../../src/shared/prices'
import type { Sql } from '../db/database'
import { productNamed } from './catalogue'
import { RESTAURANT, SHOP } from './company'
import type { SeededHistory, SeededSale } from './history'
import { staffOf } from './people'
import { at, idOf, insertRows, type Row } from './rows'
import { terminalsOf } from './terminals'

/**
 * The id hangs on the till and the day alone, so all sales of one till on one day share a session,
 * and code that knows these two values can work out the id without a query.
 */
export const sessionIdOf = ({ terminalId, dayOffset }: Pick<SeededSale, 'terminalId' | 'dayOffset'>) =>
  idOf('session', terminalId, String(dayOffset))

/**
 * Totals include VAT, so the subtotal is what remains without it: a total of 115 with 15 tax gives
 * 100. The sale needs at least one payment, since the first gives the tip and, unless there are
 * several, the method. Guests are guessed from the number of lines, with four as the limit, and a
 * takeaway counts as one.
 */
function saleRow(sale: SeededSale): Row {
  const { id, branch, staff, patron, table, payments, total, tax, discount } = sale
  // One moment serves for both timestamps and, in milliseconds, for the client's id, so the three
  // cannot disagree.
  const soldAt = at(sale.dayOffset, sale.time)
  return {
    id,
    client_sale_id: `pos_${Date.parse(soldAt)}_${id.slice(0, 8)}`,
    branch_id: branch.id,
    terminal_id: sale.terminalId,
    user_id: staff.id,
    waiter_id: staff.id,
    cash_session_id: sessionIdOf(sale),
    order_type: table ? 'dine-in' : 'takeaway',
    table_id: table && idOf('table', table),
    table_number: table,
    guest_count: table ? Math.min(sale.lines.length, 4) : 1,
    patron_id: patron?.id,
    customer_name: patron?.name,
    subtotal: roundCents(total - tax),
    tax_amount: tax,
    discount_amount: discount,
    tip_amount: payments[0]!.tip ?? 0,
    total_amount: total,
    loyalty_points_earned: patron ? Math.floor(total) : 0,
    payment_method: payments.length > 1 ? 'split' : payments[0]!.method,
    payment_status: 'completed',
    order_status: 'completed',
    created_at: soldAt,
    updated_at: soldAt,
  }
}

/**
 * Branches, staff and products must be there already, as the rows refer to them by id.
 */
export async function seedSales(sql: Sql, { sales, returned }: SeededHistory): Promise<void> {
  await insertRows(sql, 'sales', sales.map(saleRow))
  // Each line is kept beside its sale, because an item row needs the sale's id and time. The
  // modifiers below use the same pairs.
  const lines = sales.flatMap((sale) => sale.lines.map((line) => ({ sale, line })))
  await insertRows(
    sql,
    'sale_items',
    lines.map(({ sale, line }) => ({
      id: line.id,
      sale_id: sale.id,
      product_id: line.product.id,
      quantity: line.quantity,
      unit_price: line.price,
      subtotal: line.total,
      created_at: at(sale.dayOffset, sale.time),
    })),
  )
  // A line without choices yields an empty list and so no row. Name and price are written with the
  // line, beside the id of the modifier.
  await insertRows(
    sql,
    'sale_modifiers',
    lines.flatMap(({ line }) =>
      line.choices.map(({ id, name, price }) => ({
        sale_item_id: line.id,
        modifier_item_id: id,
        name,
        price_adjustment: price,
      })),
    ),
  )
  // A split sale gives one row for each of its payments. The tips are taken from the same list.
  const payments = sales.flatMap((sale) => sale.payments.map((payment) => ({ sale, payment })))
  await insertRows(
    sql,
    'pos_payments',
    payments.map(({ sale, payment }) => ({
      sale_id: sale.id,
      payment_method: payment.method,
      amount: payment.amount,
      tendered: payment.tendered,
      tip_amount: payment.tip,
      created_at: at(sale.dayOffset, sale.time),
    })),
  )
  // A payment whose tip is absent or zero gets no row here. The tip goes to the member of staff
  // who made the sale.
  await insertRows(
    sql,
    'waiter_tips',
    payments
      .filter(({ payment }) => payment.tip)
      .map(({ sale, payment }) => ({
        branch_id: sale.branch.id,
        sale_id: sale.id,
        waiter_id: sale.staff.id,
        tip_amount: payment.tip,
        tip_type: payment.method,
        created_at: at(sale.dayOffset, sale.time),
      })),
  )
  // The discount is an amount in money, already taken off the sale's total. Sales with a discount
  // of zero are left out.
  await insertRows(
    sql,
    'order_discounts',
    sales
      .filter(({ discount }) => discount)
      .map(({ id, discount, staff }) => ({
        sale_id: id,
        discount_type: 'fixed',
        discount_value: discount,
        reason: 'POS discount',
        applied_by: staff.id,
      })),
  )
  // The refund refers to a sale and a line inserted above.
  await seedRefunds(sql, returned)
  await seedVoid(sql)
  await seedKitchenRows(sql)
  // Must stay last: the voided table gets an order number too, and a sale inserted later would
  // have none.
  await numberSales(sql)
}

/**
 * Refunds one line in full, in cash, later on the day of its sale.
 */
async function seedRefunds(sql: Sql, { sale, line }: SeededHistory['returned']): Promise<void> {
  const id = idOf('refund', sale.id)
  // From the counter, which would else give it out again.
  const { rows } = await sql.query<{ number: string }>(
    `select next_document_number(customer_id, id, 'refund', 'RF') as number from branches where id = $1`,
    [sale.branch.id],
  )
  // The query looks up one branch by its id, so there is one row as long as the branch exists.
  const { number } = rows[0]!
  await insertRows(sql, 'refunds', [
    {
      id,
      branch_id: sale.branch.id,
      refund_number: number,
      original_sale_id: sale.id,
      paid_sale_id: idOf('refund sale', sale.id),
      total_amount: line.total,
      payment_method: 'cash',
      reason: 'Customer changed mind',
      refunded_by: staffOf(SHOP, 'branch_manager')[0]!.id,
      created_at: at(sale.dayOffset, '18:44'),
    },
  ])
  // Quantity and prices are copied from the line that was sold, so the refund's total equals its
  // single line.
  await insertRows(sql, 'refund_lines', [
    {
      refund_id: id,
      sale_item_id: line.id,
      product_id: line.product.id,
      quantity: line.quantity,
      unit_price: line.price,
      line_total: line.total,
    },
  ])
}

/** A table that left before its food came. */
async function seedVoid(sql: Sql): Promise<void> {
  // A fixed name is enough for the id, as there is just one such sale.
  const id = idOf('voided sale')
  const dish = productNamed('Oxtail potjie')
  const openedAt = at(-2, '19:20')
  const manager = staffOf(RESTAURANT, 'branch_manager')[0]!.id
  // The price includes VAT, so the tax is taken out of it rather than added. No payment row is
  // written for this sale, in keeping with its status.
  await insertRows(sql, 'sales', [
    {
      id,
      branch_id: RESTAURANT.id,
      terminal_id: terminalsOf(RESTAURANT)[0]!.id,
      user_id: manager,
      order_type: 'dine-in',
      table_number: '6',
      total_amount: dish.price,
      tax_amount: vatWithin(dish.price, dish.vatType),
      subtotal: roundCents(dish.price - vatWithin(dish.price, dish.vatType)),
      payment_method: 'pending',
      payment_status: 'voided',
      order_status: 'pending',
      created_at: openedAt,
      updated_at: openedAt,
    },
  ])
  // One line at the dish's full price, so that the lines still add up to the sale's total.
  await insertRows(sql, 'sale_items', [
    { sale_id: id, product_id: dish.id, unit_price: dish.price, subtotal: dish.price, created_at: openedAt },
  ])
  await insertRows(sql, 'voids', [
    {
      branch_id: RESTAURANT.id,
      sale_id: id,
      void_type: 'full',
      reason: 'Customer left',
      status: 'approved',
      voided_by: manager,
      approved_by: manager,
      created_at: at(-2, '19:55'),
    },
  ])
}

/**
 * Copies sold items to the kitchen's table, but only those whose product has a station and whose
 * sale is completed, which leaves out the voided table. The delay comes from a hash of the line's
 * id instead of chance: a hash of 37 leaves 5 after division by 16, so the dish is ready after 9
 * minutes.
 */
async function seedKitchenRows(sql: Sql): Promise<void> {
  await sql.exec(`
    insert into order_items (
      sale_id, product_id, kitchen_station_id, quantity, unit_price, subtotal, status, created_at, prepared_at
    )
    select sale_id, product_id, kitchen_station_id, quantity, unit_price, total_price, 'ready', sales.created_at,
      -- Ready after 4 to 19 minutes.
      sales.created_at + interval '1 minute' * (4 + abs(hashtext(sale_items.id::text)) % 16)
    from sale_items
    join sales on sales.id = sale_id
    join products on products.id = product_id
    where kitchen_station_id is not null and payment_status = 'completed'`)
}

/** Order numbers and the journals that name them carry their day, so they are given again when the times move. */
export async function numberSales(sql: Sql): Promise<void> {
  // Order numbers start again for each branch and trading day, so the third sale of 5 March 2026
  // ends in 20260305-0003. Invoice numbers run on through a branch's completed sales and skip
  // voided ones. Equal times are settled by id, which keeps the ranking stable. The counters are
  // then raised to the last number used, and never lowered for orders. Journals come after the
  // orders because they copy the new order number. The trigger is off meanwhile, so the whole
  // script belongs in one transaction.
  await sql.exec(`
    alter table sales disable trigger touch_updated_at;
    update sales set order_number = branches.code || '-' || to_char(trading_date, 'YYYYMMDD') || '-' || lpad(place::text, 4, '0')
    from (
      select id, row_number() over (partition by branch_id, trading_date order by created_at, id) as place
      from sales
    ) numbered, branches
    where numbered.id = sales.id and branches.id = sales.branch_id;
    update sales set invoice_number = 'INV-' || branches.code || '-' || lpad(place::text, 6, '0')
    from (
      select id, row_number() over (partition by branch_id order by created_at, id) as place
      from sales where payment_status = 'completed'
    ) numbered, branches
    where numbered.id = sales.id and branches.id = sales.branch_id;
    insert into internal.number_counters (name, last_number)
    select 'invoice ' || branch_id, count(*) from sales where invoice_number is not null group by branch_id
    on conflict do nothing;
    -- Else the first guests of the day would be called by numbers that others have.
    insert into internal.number_counters as counters (name, last_number)
    select internal.order_counter(code, trading_date), max(right(order_number, 4)::int)
    from sales join branches on branches.id = branch_id group by 1
    on conflict (name) do update set last_number = greatest(counters.last_number, excluded.last_number);
    update journal_entries set reference = order_number, description = 'Sale ' || order_number
    from sales where source_module = 'pos_sale' and source_id = sales.id::text;
    -- Tomorrow's deposit still has the name that today's gets.
    update journal_entries set source_id = null where source_module = 'cash_banking';
    update journal_entries set
      reference = format('DAYEND-%s-%s', branch_id, entry_date), source_id = format('DAYEND-%s-%s', branch_id, entry_date)
    where source_module = 'cash_banking';
    alter table sales enable trigger touch_updated_at`)
}
