/*
 * Turns seeded sales into the records that close a trading day: drawer cash-ups, day ends per
 * branch, the journals and bank lines that follow from them, and a month of clock-ins. Cash-ups
 * and day ends don't hand figures to each other. Both rebuild the same shifts with shiftsOf, so
 * they agree only when given the same sales in the same order. The steps build on one another:
 * sessions stand before the sales, day ends link to drawer closures that already exist, and the
 * journals read the finished day ends.
 */
import { roundCents } from '../../src/shared/money'
import type { Sql } from '../db/database'
import { RESTAURANT, SHOP } from './company'
import type { SeededSale } from './history'
import { SEEDED_PEOPLE, staffOf } from './people'
import { at, day, idOf, insertRows, randomFrom } from './rows'
import { sessionIdOf } from './sales'
import { SEEDED_TERMINALS } from './terminals'

/**
 * Cash in each drawer at opening. It is part of both the expected and the counted amount, so it
 * cancels out of the variance.
 */
const FLOAT = 500

/** As late as can be: a till asks what to do about its open day once the last closure is a day old. */
const CLOSING_TIME = '23:58'

/** A terminal's day, as its staff counted it. */
interface Shift {
  sessionId: string
  branchId: string
  terminalId: string
  terminal: string
  /**
   * An offset in days, negative for the past. The closure id negates it, so -3 ends in 3.
   */
  dayOffset: number
  closedBy: string
  sales: number
  /**
   * Cash taken for sales, without the opening float.
   */
  cash: number
  card: number
  /**
   * The sum of the sales' totals rather than of cash and card, so a payment by another method
   * still counts here.
   */
  revenue: number
  /**
   * The float, the cash taken and the occasional difference together. This is the only figure of a
   * shift that can deviate from the sales.
   */
  counted: number
}

function shiftsOf(sales: SeededSale[]): Shift[] {
  // Created anew on each call with the same argument, so that both callers can arrive at the same
  // differences. A second number is drawn only for a shift that has a difference, so adding or
  // moving a draw shifts the results of all later shifts.
  const random = randomFrom(11)
  // A Map keeps the order in which its keys were first set. Shifts therefore come out in the order
  // of each session's first sale, and the random draws depend on that order.
  const bySession = new Map<string, SeededSale[]>()
  for (const sale of sales) {
    const session = sessionIdOf(sale)
    bySession.set(session, [...(bySession.get(session) ?? []), sale])
  }
  return [...bySession].map(([sessionId, sold]) => {
    // A group exists only once a sale has been put in it, so the first one is there. It speaks for
    // the whole group, which holds as long as one session never spans two tills or days.
    const { branch, terminalId, dayOffset } = sold[0]!
    // Works on single payments, not on sales, so a sale paid partly in cash and partly by card
    // adds to both sums. Rounding comes after the addition, which removes the fractions that
    // adding floating-point numbers leaves behind.
    const paidBy = (method: string) =>
      roundCents(
        sold
          .flatMap(({ payments }) => payments)
          .filter((payment) => payment.method === method)
          .reduce((sum, { amount }) => sum + amount, 0),
      )
    const cash = paidBy('cash')
    // Now and then a coin is missing or too many.
    const difference = random() < 0.25 ? pickDifference(random()) : 0
    return {
      sessionId,
      branchId: branch.id,
      terminalId,
      terminal: SEEDED_TERMINALS.find(({ id }) => id === terminalId)!.code,
      dayOffset,
      closedBy: staffOf(branch, 'branch_manager')[0]!.id,
      sales: sold.length,
      cash,
      card: paidBy('card'),
      revenue: roundCents(sold.reduce((sum, { total }) => sum + total, 0)),
      counted: roundCents(FLOAT + cash + difference),
    }
  })
}

/**
 * Maps a number from 0 up to, but not including, 1 to one of six differences: 0.7 * 6 = 4.2, which
 * gives index 4 and so 5 too much. Four of the six values are shortages. The factor must match the
 * length of the list.
 */
const pickDifference = (chance: number) => [-20, -10, -5, -2, 5, 10][Math.floor(chance * 6)]!

/**
 * Throws for an id that isn't among the seeded people.
 */
const nameOf = (id: string) => SEEDED_PEOPLE.find((someone) => someone.id === id)!.name

/** The tills' sessions must stand before the sales that name them. */
export async function seedCashUps(sql: Sql, sales: SeededSale[]): Promise<void> {
  const shifts = shiftsOf(sales)
  const expected = ({ cash }: Shift) => roundCents(FLOAT + cash)
  // Negative when money is missing. With 1200 in cash and a difference of -5, 1695 is counted
  // against 1700 expected, which gives -5.
  const variance = (shift: Shift) => roundCents(shift.counted - expected(shift))
  // Sessions go in first because the reconciliations and closures below refer to their ids. They
  // are written as already closed, with opening and closing figures in one row.
  await insertRows(
    sql,
    'cash_register_sessions',
    shifts.map((shift) => ({
      id: shift.sessionId,
      branch_id: shift.branchId,
      terminal_id: shift.terminalId,
      user_id: shift.closedBy,
      session_number: `S-${Date.parse(at(shift.dayOffset, '07:30'))}`,
      opening_balance: FLOAT,
      closing_balance: shift.counted,
      expected_balance: expected(shift),
      variance: variance(shift),
      status: 'closed',
      opened_at: at(shift.dayOffset, '07:30'),
      created_at: at(shift.dayOffset, '07:30'),
      closed_at: at(shift.dayOffset, '22:30'),
      reconciled_at: at(shift.dayOffset, '22:30'),
      updated_at: at(shift.dayOffset, '22:30'),
    })),
  )
  await insertRows(
    sql,
    'terminal_floats',
    shifts.map(({ branchId, terminalId, dayOffset }) => ({
      branch_id: branchId,
      terminal_id: terminalId,
      trading_date: day(dayOffset),
      opening_float: FLOAT,
      created_at: at(dayOffset, '07:30'),
    })),
  )
  // The card amount is entered as both counted and sold, so only cash can show a variance.
  await insertRows(
    sql,
    'cash_reconciliations',
    shifts.map((shift) => ({
      session_id: shift.sessionId,
      reconciled_by: shift.closedBy,
      reconciled_at: at(shift.dayOffset, '22:30'),
      cash_in_drawer: shift.counted,
      expected_cash: expected(shift),
      variance: variance(shift),
      card_counted: shift.card,
      total_sales: shift.revenue,
      total_cash_sales: shift.cash,
      total_card_sales: shift.card,
      created_at: at(shift.dayOffset, '22:30'),
    })),
  )
  // Written without a day end, which doesn't exist yet. seedDayEnds fills in the link later by
  // branch and trading date.
  await insertRows(
    sql,
    'terminal_shift_closures',
    shifts.map((shift) => ({
      client_closure_id: `tsc_${shift.sessionId.slice(0, 8)}_${-shift.dayOffset}`,
      branch_id: shift.branchId,
      terminal_id: shift.terminalId,
      cash_session_id: shift.sessionId,
      terminal_label: shift.terminal,
      trading_date: day(shift.dayOffset),
      shift_number: 1,
      shift_label: 'Shift 1',
      closed_by: shift.closedBy,
      closed_by_name: nameOf(shift.closedBy),
      closed_at: at(shift.dayOffset, '22:30'),
      opening_float: FLOAT,
      cash_counted: shift.counted,
      cash_expected: expected(shift),
      cash_variance: variance(shift),
      card_counted: shift.card,
      card_expected: shift.card,
      total_revenue: shift.revenue,
      transaction_count: shift.sales,
      created_at: at(shift.dayOffset, '22:30'),
    })),
  )
}

/** After the sales: what arrives for a closed day counts as late. */
export async function seedDayEnds(sql: Sql, sales: SeededSale[]): Promise<void> {
  const days = new Map<string, Shift[]>()
  for (const shift of shiftsOf(sales)) {
    // One id for each branch and day. It serves as the key that gathers the shifts and then as the
    // id of the closure row.
    const key = idOf('day end', shift.branchId, String(shift.dayOffset))
    days.set(key, [...(days.get(key) ?? []), shift])
  }
  await insertRows(
    sql,
    'day_end_closures',
    [...days].map(([id, shifts], index) => {
      // Branch and day are the same for all shifts under one key, so the first can stand for them.
      // The manager is too, since shiftsOf picks that person by branch.
      const { branchId, dayOffset, closedBy } = shifts[0]!
      const sum = (amountOf: (shift: Shift) => number) =>
        roundCents(shifts.reduce((total, shift) => total + amountOf(shift), 0))
      // Every drawer brings its own float. Two shifts with 1200 and 800 in cash are expected to
      // hold 500 + 1200 + 500 + 800 = 3000.
      const expected = sum(({ cash }) => FLOAT + cash)
      // Some managers don't count the card slips.
      const isCardCounted = index % 3 > 0
      // The closures at index 0, 3, 6 and so on have no card count. Their card fields stay
      // undefined instead of 0, because a zero variance would say that the slips were counted and
      // agreed.
      return {
        id,
        branch_id: branchId,
        trading_date: day(dayOffset),
        closed_by: closedBy,
        closed_at: at(dayOffset, CLOSING_TIME),
        created_at: at(dayOffset, CLOSING_TIME),
        opening_float: FLOAT * shifts.length,
        cash_expected: expected,
        cash_counted: sum(({ counted }) => counted),
        variance: roundCents(sum(({ counted }) => counted) - expected),
        card_counted: isCardCounted ? sum(({ card }) => card) : undefined,
        card_variance: isCardCounted ? 0 : undefined,
        total_revenue: sum(({ revenue }) => revenue),
        cash_sales: sum(({ cash }) => cash),
        card_sales: sum(({ card }) => card),
        transaction_count: sum((shift) => shift.sales),
        settled_at: at(dayOffset, CLOSING_TIME),
      }
    }),
  )
  // Needs the rows of both tables. As there is one closure for each branch and date, a drawer
  // finds no more than one match.
  await sql.exec(`
    update terminal_shift_closures as drawer set day_end_id = closure.id
    from day_end_closures as closure
    where closure.branch_id = drawer.branch_id and closure.trading_date = drawer.trading_date`)
}

/** What the tills' sales and deposits mean for the books, as the backend posts them, and what the bank says of it. */
export async function seedJournals(sql: Sql): Promise<void> {
  // The statements run in order, since each reads what earlier ones wrote. Settlements are grouped
  // by book, branch and day: 1000 on cards becomes 975 in account 1100 and 25 in 5300, with 1000
  // taken off 1110, so the lines add up to zero. The date limit keeps a settlement, dated two days
  // later, before today. Bank lines are copied from the journals of settlements and cash deposits,
  // so they must follow them. Matching leaves out the lines of the latest days, which remain open
  // for reconciling.
  await sql.exec(`
    select internal.post_sale(id) from sales order by created_at, id;
    select internal.bank_day_end(closure) from day_end_closures as closure order by trading_date, branch_id;
    update audit_logs set created_at = closed_at
    from day_end_closures as closure
    join journal_entries as entry on source_id = format('DAYEND-%s-%s', closure.branch_id, trading_date)
    where record_id = entry.id::text;
    -- Whoever processes the cards pays out two days later, less a fee.
    select internal.write_journal(
      book_id,
      jsonb_build_object(
        'branch_id', branch_id, 'entry_date', taken_on + 2, 'description', 'Card settlement ' || code,
        'source_module', 'merchant_settlement', 'source_type', 'settlement'),
      jsonb_build_array(
        jsonb_build_object('account', '1100', 'amount', amount - fee),
        jsonb_build_object('account', '5300', 'amount', fee),
        jsonb_build_object('account', '1110', 'amount', -amount)))
    from (
      select
        entry.book_id, branch_id, code, entry_date as taken_on, sum(debit - credit) as amount,
        round(sum(debit - credit) * 0.025, 2) as fee
      from journal_entries as entry
      join journal_lines on journal_entry_id = entry.id
      join accounts on accounts.id = account_id and account_code = '1110'
      join branches on branches.id = branch_id
      where entry_date < internal.day_of(now()) - 2
      group by entry.book_id, branch_id, code, entry_date
      order by entry_date, code
    ) as taken;
    insert into bank_transactions (bank_account_id, transaction_date, description, amount, transaction_type)
    select bank_accounts.id, entry_date, entry.description, debit, 'deposit'
    from journal_entries as entry
    join journal_lines on journal_entry_id = entry.id
    join bank_accounts on linked_gl_account_id = account_id
    where source_module = 'merchant_settlement'
    order by entry_date, entry.description;
    insert into bank_transactions (bank_account_id, transaction_date, description, amount, transaction_type)
    select bank_accounts.id, entry_date, 'Cash deposit ' || branches.code, debit, 'deposit'
    from journal_entries as entry
    join journal_lines on journal_entry_id = entry.id
    join bank_accounts on linked_gl_account_id = account_id
    join branches on branches.id = entry.branch_id
    where source_module = 'cash_banking' and debit > 0
    order by entry_date, branches.code;
    -- The office reconciles once a week.
    select match_bank_lines(id, array(
      select id from bank_transactions where transaction_date < (select max(transaction_date) - 7 from bank_transactions)))
    from bank_accounts`)
}

/** Who works on a day: five days on, two off. */
export function attendanceOn(dayOffset: number) {
  // The position in this list decides both the days off and the shift. It runs on from the first
  // branch into the second, so a change to the staff moves the rosters of those who come after.
  const staff = [RESTAURANT, SHOP].flatMap((branch) =>
    staffOf(branch, 'branch_manager', 'branch_user', 'cashier', 'waiter', 'kitchen_user'),
  )
  return staff.flatMap(({ id, branch }, index) => {
    // The remainder is taken twice because % keeps the sign of a negative number. For offset -30
    // and index 0, -30 % 7 is -2, and adding 7 gives 5, a day off. The index staggers the days off
    // so that the staff aren't all away together.
    if ((((dayOffset + index) % 7) + 7) % 7 > 4) return []
    const [start, end] = index % 2 ? ['07:30', '16:00'] : ['13:30', '22:00']
    return {
      branch_id: branch!.id,
      user_id: id,
      clock_in: at(dayOffset, start!),
      clock_out: at(dayOffset, end!),
      created_at: at(dayOffset, start!),
    }
  })
}

export async function seedAttendance(sql: Sql): Promise<void> {
  // Runs from -30 to -1, so today has no attendance yet.
  const days = Array.from({ length: 30 }, (_, index) => index - 30)
  await insertRows(sql, 'staff_attendance', days.flatMap(attendanceOn))
}
