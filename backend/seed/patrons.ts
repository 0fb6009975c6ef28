/*
 * Creates the members of the demonstration company with their loyalty settings, house account, app
 * wallet and table bookings, and keeps these in step with time and sales. seedPatrons writes the
 * starting state. settlePatrons works out points, tiers and account balances from the sales, so it
 * belongs after the sales have been written. moveBookings closes one day and books for two days
 * later, and recognises seeded bookings by the creation time that the booking helper gives them.
 */
import type { Sql } from '../db/database'
import { DEMO_BOOK_ID, DEMO_TENANT_ID, NEIGHBOUR_TENANT_ID, RESTAURANT, SHOP } from './company'
import { WHOLESALE_ID } from './priceLevels'
import { at, day, idOf, insertRows, type Row } from './rows'

const customer_id = DEMO_TENANT_ID

/**
 * The order matters: the place decides phone number, branch, birth date, and who holds the wallet
 * and the account, and bookings refer to people by it. Add new names at the end.
 */
const NAMES = [
  'Zinhle Radebe',
  'Marius Coetzee',
  'Aisha Khan',
  'Lwazi Mbeki',
  'Karen Fourie',
  'Dumisani Tshabalala',
  'Charmaine Williams',
  'Neo Modise',
  'Yusuf Abrahams',
  'Palesa Mofokeng',
  'Deon Pretorius',
  'Nandi Zwane',
]

export interface SeededPatron {
  id: string
  name: string
  phone: string
}

/**
 * Phones count up from +27600000201 to +27600000212 for the twelve names.
 */
export const SEEDED_PATRONS: SeededPatron[] = NAMES.map((name, index) => ({
  id: idOf('patron', name),
  name,
  phone: `+27600000${201 + index}`,
}))

/** Buys on account; what he owes comes from his sales. */
export const ACCOUNT_HOLDER = SEEDED_PATRONS[1]!
/**
 * Exported so that other code can refer to the account by the id it is inserted with.
 */
export const HOUSE_ACCOUNT_ID = idOf('house account', ACCOUNT_HOLDER.name)

export const WALLET_HOLDER = SEEDED_PATRONS[0]!

export async function seedPatrons(sql: Sql): Promise<void> {
  await insertRows(sql, 'loyalty_settings', [
    { customer_id, welcome_points: 50, birthday_bonus_points: 100, redemption_rate: 0.02 },
    { customer_id: NEIGHBOUR_TENANT_ID, is_enabled: false },
  ])
  // Even places belong to the shop, odd ones to the restaurant. The month runs from 1 to 9, so the
  // fixed 0 before it always gives two digits: place 0 is born on 1962-01-14, place 11 on
  // 1995-03-14. Only the first space of a name becomes a dot, so a name of three words would leave
  // a space in the address.
  await insertRows(
    sql,
    'patrons',
    SEEDED_PATRONS.map(({ id, name, phone }, index) => ({
      id,
      customer_id,
      branch_id: index % 2 ? RESTAURANT.id : SHOP.id,
      name,
      phone_number: phone,
      email: `${name.toLowerCase().replace(' ', '.')}@patrons.test`,
      date_of_birth: `${1962 + index * 3}-0${1 + (index % 9)}-14`,
      price_level_id: name === 'Deon Pretorius' ? WHOLESALE_ID : undefined,
      created_at: at(-90 + index, '12:00'),
    })),
  )
  await insertRows(sql, 'patrons', [
    { customer_id: NEIGHBOUR_TENANT_ID, name: 'Sarie Naudé', phone_number: '+27600000301' },
  ])
  // No balance is given here; settlePatrons fills it in from the charges.
  await insertRows(sql, 'patron_accounts', [
    {
      id: HOUSE_ACCOUNT_ID,
      customer_id,
      patron_id: ACCOUNT_HOLDER.id,
      account_number: 'ACC-0001',
      credit_limit: 5000,
    },
  ])

  const profile = idOf('app profile', WALLET_HOLDER.name)
  const wallet = idOf('wallet', WALLET_HOLDER.name)
  await insertRows(sql, 'patron_app_profiles', [
    {
      id: profile,
      customer_id,
      patron_id: WALLET_HOLDER.id,
      full_name: WALLET_HOLDER.name,
      member_code: 'PAT-ZINHLE01',
      phone: WALLET_HOLDER.phone,
    },
  ])
  // patron_id holds the id of the app profile here, not that of the patron, so the profile goes in
  // first.
  await insertRows(sql, 'patron_wallets', [{ id: wallet, customer_id, patron_id: profile }])
  const gift = idOf('wallet credit', 'Birthday gift')
  await insertRows(sql, 'patron_wallet_transactions', [
    {
      id: gift,
      wallet_id: wallet,
      amount: 500,
      transaction_type: 'admin_credit',
      reason: 'Birthday gift',
      idempotency_key: 'birthday',
      created_at: at(-20, '10:00'),
    },
  ])
  // Books the gift in the journal as well. The two amounts cancel out, and both amount and day
  // match the wallet transaction, whose id is the source. Change one and the other has to follow.
  await sql.query(
    `select internal.write_journal(
      $1,
      jsonb_build_object(
        'entry_date', $2::date, 'description', 'Birthday gift', 'source_module', 'wallet',
        'source_type', 'admin_credit', 'source_id', $3::uuid),
      '[{"account": "6600", "amount": 500}, {"account": "2320", "amount": -500}]')`,
    [DEMO_BOOK_ID, day(-20), gift],
  )
  // Wallet limits are in cents, with the underscore set before the last two digits: 50_00 is
  // 50.00. The amounts on offer, 100 to 500, lie between the minimum of 50 and the maximum of
  // 1000.
  await insertRows(sql, 'customer_app_settings', [
    {
      customer_id,
      tenant_slug: 'tillora-demo',
      app_display_name: 'Tillora',
      app_status: 'live',
      wallet_enabled: true,
      wallet_balance_enabled: true,
      wallet_payment_authorization_enabled: true,
      wallet_support_enabled: true,
      community_enabled: true,
      wallet_topup_min_cents: 50_00,
      wallet_topup_max_cents: 1000_00,
      wallet_topup_daily_cap_cents: 2000_00,
      wallet_topup_amount_options_cents: [100_00, 200_00, 500_00],
      online_ordering_enabled: true,
      enabled_branch_ids: [RESTAURANT.id],
      support_email: 'office@demo.tillora.test',
    },
  ])
  // BOOKINGS is declared further down, which works because this runs only when called, after the
  // module has loaded.
  await insertRows(sql, 'reservations', BOOKINGS)
}

/**
 * patron is a place in NAMES, on a number of days from today. The creation time, two days before
 * the visit at 21:00, is the mark that moveBookings looks for. Values in more are spread last and
 * win over the ones above them.
 */
const booking = (
  patron: number,
  party_size: number,
  on: number,
  reservation_time: string,
  more: Row = {},
): Row => ({
  tenant_id: customer_id,
  branch_id: RESTAURANT.id,
  customer_name: NAMES[patron],
  customer_phone: SEEDED_PATRONS[patron]?.phone,
  party_size,
  reservation_date: day(on),
  reservation_time,
  created_at: at(on - 2, '21:00'),
  ...more,
})

const BOOKINGS = [
  booking(3, 4, -2, '19:30', { table_number: '4', status: 'completed' }),
  booking(6, 2, -1, '18:00', { status: 'no_show' }),
  booking(8, 8, -1, '20:00', { table_number: '12', status: 'cancelled' }),
  booking(0, 2, 0, '18:30', { table_number: '3', notes: 'Window seat, birthday' }),
  booking(10, 5, 0, '20:00'),
  booking(9, 6, 1, '19:00', { table_number: '7' }),
  booking(4, 3, 1, '20:30', { table_number: '7' }),
]

const DAY_MS = 86_400_000
/**
 * Time and number of guests; the place in this list also picks the table, 3, 5 or 7.
 */
const BOOKED_EACH_DAY = [
  ['18:30', 2],
  ['19:30', 4],
  ['20:00', 6],
] as const

/** A day is over: whoever had booked has been, and others book for the day after tomorrow. What people have typed stays. */
export async function moveBookings(sql: Sql, offset: number): Promise<void> {
  // The exact creation time limits this to bookings made by the helper, and the status leaves out
  // those cancelled or already dealt with.
  await sql.query(
    `update reservations set status = 'completed'
     where branch_id = $1 and reservation_date = $2 and status = 'confirmed' and created_at = $3`,
    [RESTAURANT.id, day(offset), at(offset - 2, '21:00')],
  )
  // Others than on the days around it.
  const first = (Date.parse(day(offset)) / DAY_MS) * BOOKED_EACH_DAY.length
  // Made for offset + 2, these get a creation time on the day of offset itself, and the run that
  // closes their own day finds them by it.
  await insertRows(
    sql,
    'reservations',
    BOOKED_EACH_DAY.map(([time, guests], index) =>
      booking((first + index) % NAMES.length, guests, offset + 2, time, {
        table_number: String(3 + index * 2),
      }),
    ),
  )
}

/** Points, tiers and visits follow from the sales. */
export async function settlePatrons(sql: Sql): Promise<void> {
  // Running balances are ordered by time and then id, so sales of the same moment keep a fixed
  // order. Patron totals count completed sales and are set, not added to. Tiers are tested from
  // the top: 999 points is bronze, 1000 silver, 5000 gold. Charges must be in before the last
  // update sums them; an account without any gets 0. The inserts do not look for earlier rows, so
  // this is meant to run once for a set of sales.
  await sql.exec(`
    insert into loyalty_transactions (
      patron_id, sale_id, transaction_type, points_change, points_balance_after, description, created_at
    )
    select patron_id, id, 'earn', loyalty_points_earned,
      sum(loyalty_points_earned) over (partition by patron_id order by created_at, id),
      'Sale ' || order_number, created_at
    from sales where loyalty_points_earned > 0;

    update patrons set
      loyalty_points = earned.points,
      lifetime_points = earned.points,
      cumulative_spend = earned.spent,
      last_visit = earned.last_visit,
      tier = case when points >= 10000 then 'platinum' when points >= 5000 then 'gold'
        when points >= 1000 then 'silver' else 'bronze' end
    from (
      select patron_id, sum(loyalty_points_earned) as points, sum(total_amount) as spent,
        max(created_at) as last_visit
      from sales where payment_status = 'completed' group by patron_id
    ) earned
    where patrons.id = patron_id;

    insert into patron_account_transactions (
      account_id, transaction_type, amount, balance_after, reference, description, created_at
    )
    select patron_accounts.id, 'charge', total_amount,
      sum(total_amount) over (partition by sales.patron_id order by sales.created_at, sales.id),
      'chg_' || client_sale_id, 'Sale ' || order_number, sales.created_at
    from sales join patron_accounts using (patron_id) where payment_method = 'account';

    update patron_accounts set balance = (
      select coalesce(sum(amount), 0) from patron_account_transactions where account_id = patron_accounts.id
    );`)
}
