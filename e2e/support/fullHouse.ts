/*
 * Fills the seeded restaurant with far more rows than its screens usually show. The whole of it
 * runs in one transaction, so a failing step leaves nothing behind. Staff come first, then outside
 * orders, floor plans and their tables, and last one long order. That order needs the tables
 * before it, because it looks up the id of FULL_TABLE among them, and it takes its goods from
 * products that the seed already holds.
 */
import { randomUUID } from 'node:crypto'
import { RESTAURANT } from '../../backend/seed/company'
import { insertRows } from '../../backend/seed/rows'
import { terminalsOf } from '../../backend/seed/terminals'
import type { Backend } from '../../backend/testing'

/** The table of the longest order. */
export const FULL_TABLE = 'Terrace window 16'
const PEOPLE = 41
const LINES = 40

const numbered = (count: number) => Array.from({ length: count }, (_, at) => at)

/** Friday night at the demonstration company's restaurant: more guests, staff and goods than anybody draws a screen for. */
export async function fillHouse({ context: { db } }: Backend): Promise<void> {
  // Everything below goes through `sql`, so that later steps see the rows of earlier ones before
  // they are committed.
  await db.transaction(async (sql) => {
    const branch_id = RESTAURANT.id
    // The ids are made here rather than by the database, because the attendance rows below point
    // to the same people.
    const people = numbered(PEOPLE).map((at) => ({
      id: randomUUID(),
      customer_id: RESTAURANT.tenantId,
      branch_id,
      full_name: `${['Nomvula', 'Christoffel', 'Bartholomeus', 'Li'][at % 4]} van der Westhuizen-Mkhize ${at}`,
    }))
    await insertRows(sql, 'profiles', people)
    await insertRows(
      sql,
      'staff_attendance',
      people.map(({ id }) => ({ branch_id, user_id: id })),
    )

    await sql.query('update external_orders set customer_display_name = $1 where branch_id = $2', [
      'The Great Karoo Guesthouse and Conference Centre (Pty) Ltd',
      branch_id,
    ])

    const [terrace, hall] = [randomUUID(), randomUUID()]
    await insertRows(sql, 'floor_plans', [
      { id: terrace, branch_id, name: 'Terrace with a view of the harbour', floor_level: -2 },
      { id: hall, branch_id, name: 'Hall', floor_level: -1 },
    ])
    // Each round gives one table on either floor, 60 in all. The terrace has six to a row:
    // "Terrace window 16" comes from at = 15, so it is round and stands at x = 20 + 3 × 130 = 410
    // and y = 20 + 2 × 118 = 256.
    const tables = numbered(30).flatMap((at) => [
      {
        id: randomUUID(),
        branch_id,
        floor_plan_id: terrace,
        table_number: `Terrace window ${at + 1}`,
        shape: ['square', 'round'][at % 2]!,
        pos_x: 20 + (at % 6) * 130,
        pos_y: 20 + Math.floor(at / 6) * 118,
      },
      // Nobody has drawn where these stand.
      { id: randomUUID(), branch_id, floor_plan_id: hall, table_number: `Beside the fireplace ${at + 1}` },
    ])
    await insertRows(sql, 'pos_tables', tables)

    // Longest names first, since these are the hardest to fit. The cast makes the price a number
    // in JavaScript.
    const { rows: products } = await sql.query<{ id: string; name: string; price: number }>(
      `select id, name, retail_incl::float8 as price from products
       where customer_id = $1 and is_active order by length(name) desc limit ${LINES}`,
      [RESTAURANT.tenantId],
    )
    const lines = products.map(({ id: productId, name, price }, at) => {
      const key = randomUUID()
      const line = {
        key,
        productId,
        name,
        price,
        basePrice: price,
        quantity: 1 + (at % 12),
        ...(at % 5 === 0 && {
          removedIngredients: ['onion'],
          specialNote: 'Allergic to nuts: use the other pan',
        }),
        ...(at % 7 === 0 && { modifiers: [{ name: 'Extra shot of espresso', priceAdjustment: 9 }] }),
      }
      return { key, by: line.quantity, line }
    })
    // FULL_TABLE has to match a number made above, or the lookup finds nothing and the transaction
    // fails.
    const header = {
      table_id: tables.find((table) => table.table_number === FULL_TABLE)!.id,
      order_type: 'dine-in',
      guest_count: 8,
    }
    await sql.query('select internal.save_order($1, $2, $3)', [
      branch_id,
      terminalsOf(RESTAURANT)[0]!.id,
      JSON.stringify({ id: randomUUID(), revision: 1, header, lines }),
    ])
  })
}
