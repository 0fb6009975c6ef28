/*
 * Gives a demonstration its loyalty scheme in two passes. The first writes the settings and eight
 * patrons while there are no sales yet, so that sales can later be rung up in their names. The
 * second must run once the sales are in, because it derives the points history and the patrons'
 * totals from them.
 */
import type { Sql } from '../../db/database'
import { at, insertRows } from '../generate'
import type { Demonstration } from './company'

const NAMES = [
  'Amahle Ndlovu',
  'Johan Botha',
  'Fatima Patel',
  'Sipho Dlamini',
  'Annelie Steyn',
  'Kagiso Molefe',
  'Priya Naidoo',
  'Themba Zulu',
]

/** No number begins like these: whatever is written to them reaches nobody. */
const PHONE = '+27000000'

export async function addPatrons(sql: Sql, { id, stores }: Demonstration): Promise<void> {
  await insertRows(sql, 'loyalty_settings', [{ customer_id: id, welcome_points: 50, redemption_rate: 0.02 }])
  // The index spreads the patrons over the stores in turn and sets births from 1964-01-14 to
  // 1992-08-14. The month has a fixed leading 0, so the list can hold nine names at most.
  await insertRows(
    sql,
    'patrons',
    NAMES.map((name, index) => ({
      customer_id: id,
      branch_id: stores[index % stores.length]!.id,
      name,
      phone_number: `${PHONE}${101 + index}`,
      date_of_birth: `${1964 + index * 4}-0${1 + index}-14`,
      created_at: at(-31, '12:00'),
    })),
  )
}

/** Points, tiers and visits follow from the sales. */
export async function settlePatrons(sql: Sql, { id }: Demonstration): Promise<void> {
  await sql.query(
    `insert into loyalty_transactions (
       patron_id, sale_id, transaction_type, points_change, points_balance_after, description, created_at)
     select patron_id, sales.id, 'earn', loyalty_points_earned,
       sum(loyalty_points_earned) over (partition by patron_id order by sales.created_at, sales.id),
       'Sale ' || order_number, sales.created_at
     from sales join patrons on patrons.id = patron_id
     where customer_id = $1 and loyalty_points_earned > 0`,
    [id],
  )
  // The subquery gives no row for a patron without sales, who therefore keeps the old values.
  // Sales without a patron form a group of their own, but its null matches no id. The tiers are
  // tested from the top: 5000 points are gold, 4999 silver.
  await sql.query(
    `update patrons set
       loyalty_points = points, lifetime_points = points, cumulative_spend = spent, last_visit = visit,
       tier = case when points >= 10000 then 'platinum' when points >= 5000 then 'gold'
         when points >= 1000 then 'silver' else 'bronze' end
     from (
       select patron_id, sum(loyalty_points_earned) as points, sum(total_amount) as spent, max(created_at) as visit
       from sales where branch_id in (select id from branches where customer_id = $1) group by patron_id
     ) as earned
     where patrons.id = earned.patron_id`,
    [id],
  )
}
