/*
 * Holds the system's reports against the hand-kept books of a month and fails at the first one
 * that differs. Each report is asked for as the owner, the bookkeeper or a branch's manager, and
 * set beside the same figure worked out from receipts, accounts and shelves. The books count in
 * cents and thousandths of a unit and the system in rand and units, so money and goods are
 * converted before they are compared. The books are only read here, and nothing may be sold or
 * posted meanwhile, since all figures must be of one moment.
 */
import { expect } from 'vitest'
import { type Receipt, type Tender, takingsOf, valid } from './books'
import type { Day } from './calendar'
import type { Company } from './company'
import { goodsNames } from './goods'
import { rand } from './money'
import type { Month } from './play'

/**
 * The part of the ledger's answer that is read here. A balance comes split by store, while the
 * books keep one amount for each account, so the stores are added up first.
 */
interface Balances {
  accounts: { account_code: string; stores: { balance: number }[] }[]
}

/** Everybody looks at his own page, and all of them say what the shopkeeper has written down. */
export async function expectAgreement(
  company: Company,
  { books, debtors, suppliers, member }: Month,
  from: Day,
  to: Day,
): Promise<void> {
  const { owner, bookkeeper, stores, bookId } = company
  const branches = Object.values(stores)

  const { data: sums } = await owner
    .rpc('sales_by_day', { _branch_ids: branches.map(({ branchId }) => branchId), _from: from, _to: to })
    .throwOnError()
  // toEqual minds the order of a list, so both sides are sorted the same way. The key holds store
  // and date, which makes it unique to a row.
  const byDay = <Row extends { day: string }>(rows: Row[]) =>
    rows.toSorted((one, other) => one.day.localeCompare(other.day))
  const dayOf = ({ store, day }: Receipt) => `${store} ${day}`
  // A day on which every slip was voided is not in this list, so the report must have no row for
  // it either.
  const days = [...new Set(valid(books.receipts).map(dayOf))]
  expect(
    byDay(
      sums.map(({ branch_id, trading_date, sales_count, total, vat, discount, tips, ...paid }) => ({
        day: `${branches.find(({ branchId }) => branchId === branch_id)!.name} ${trading_date}`,
        ...{ sales_count, total, vat, discount, tips },
        ...{ cash: paid.cash, card: paid.card, eft: paid.eft, voucher: paid.voucher, account: paid.account },
        wallet: paid.wallet,
      })),
    ),
  ).toEqual(
    byDay(
      days.map((day) => {
        const receipts = valid(books.receipts).filter((receipt) => dayOf(receipt) === day)
        const { slips, total, vat, discount, tips, tenders } = takingsOf(receipts)
        // A tender that nobody used that day must be reported as 0, not left out.
        const paid = (tender: Tender) => rand(tenders[tender] ?? 0)
        return {
          ...{ day, sales_count: slips, total: rand(total), vat: rand(vat) },
          ...{ discount: rand(discount), tips: rand(tips), cash: paid('cash'), card: paid('card') },
          ...{ eft: paid('eft'), voucher: paid('voucher'), account: paid('account') },
          wallet: paid('wallet'),
        }
      }),
    ),
  )

  const { data: balances } = await bookkeeper
    .rpc('ledger_balances', { _book_id: bookId, _from: from, _to: to })
    .throwOnError()
  // Accounts at zero are dropped here and from the books below, so an account that was never
  // touched equals one that came back to nothing.
  const found = Object.fromEntries(
    (balances as unknown as Balances).accounts
      .map(
        ({ account_code, stores }) =>
          [account_code, rand(stores.reduce((sum, { balance }) => sum + 100 * balance, 0))] as const,
      )
      .filter(([, balance]) => balance !== 0),
  )
  const wanted = Object.fromEntries(
    [...books.accounts].map(([code, amount]) => [code, rand(amount)]).filter(([, amount]) => amount !== 0),
  )
  // The cost of goods has fractions of a cent in the books, so these accounts can't match exactly.
  // 3200 is among them because endYear moves 5100 and 5110 into it.
  const isGoods = (code: string) => ['1310', '5100', '5110', '2400', '3200'].includes(code)
  const only = (accounts: Record<string, number>, wants: (code: string) => boolean) =>
    Object.fromEntries(Object.entries(accounts).filter(([code]) => wants(code)))
  expect(only(found, (code) => !isGoods(code))).toEqual(only(wanted, (code) => !isGoods(code)))
  for (const [code, amount] of Object.entries(only(wanted, isGoods))) {
    // Half a cent of rounding is allowed for each posting of goods, and one cent more: after 200
    // postings that is 1.01 rand.
    expect(Math.abs((found[code] ?? 0) - amount), `${code}: ${found[code]} and not ${amount}`).toBeLessThan(
      0.005 * books.goodsPostings() + 0.01,
    )
  }

  for (const { branchId, name, manager } of branches) {
    const { data: stock } = await manager
      .client!.from('branch_stock')
      .select('product_id, quantity')
      .eq('branch_id', branchId)
      .throwOnError()
    const shelf = (of: (name: (typeof goodsNames)[number]) => number) =>
      Object.fromEntries(goodsNames.map((each) => [each, of(each)]))
    // Recipes can leave fractions of a thousandth on a shelf, so 1234.6 is compared as 1.235. A
    // product without a stock row counts as 0.
    expect(
      shelf((each) => stock.find(({ product_id }) => product_id === company.products[each])?.quantity ?? 0),
      name,
    ).toEqual(shelf((each) => Math.round(books.shelves[name][each].amount) / 1000))
  }

  const { data: clients } = await bookkeeper.rpc('get_ar_aging', { p_tenant_id: company.id }).throwOnError()
  const { data: creditors } = await bookkeeper.rpc('creditor_balances', { _book_id: bookId }).throwOnError()
  const owed = (rows: { name: string; amount: number }[]) =>
    Object.fromEntries(rows.filter(({ amount }) => amount !== 0).map(({ name, amount }) => [name, amount]))
  const open = clients as { customer_name: string; balance: number }[]
  expect(
    owed(
      debtors.map(({ name }) => {
        // A customer may have several open rows, which are added up. They are matched by name, so
        // no two debtors may share one.
        const rows = open.filter(({ customer_name }) => customer_name === name)
        return { name, amount: rand(rows.reduce((sum, { balance }) => sum + balance * 100, 0)) }
      }),
    ),
  ).toEqual(owed(debtors.map(({ name, owes }) => ({ name, amount: rand(owes) }))))
  // Here all suppliers in the report are compared, so one that the month doesn't know fails if
  // anything is due to him.
  const { suppliers: due } = creditors as { suppliers: { name: string; total: number }[] }
  expect(owed(due.map(({ name, total }) => ({ name, amount: total })))).toEqual(
    owed(suppliers.map((supplier) => ({ name: supplier.name, amount: rand(supplier.owed) }))),
  )

  const { data: patron } = await owner
    .from('patrons')
    .select('loyalty_points')
    .eq('id', member.id)
    .single()
    .throwOnError()
  expect(patron.loyalty_points).toBe(member.points)

  for (const { branchId, name, manager } of branches) {
    const { data: closed } = await manager
      .client!.from('day_end_closures')
      .select('trading_date, total_revenue, cash_sales, card_sales, transaction_count, status')
      .eq('branch_id', branchId)
      .order('trading_date')
      .throwOnError()
    // The dates come from the closures themselves: this checks the amounts of the days that are
    // closed, not which days are. Voided slips are left out by takingsOf.
    expect(
      closed.map(({ status: _, ...day }) => day),
      `day ends of ${name}`,
    ).toEqual(
      closed.map(({ trading_date }) => {
        const receipts = books.receipts.filter(({ store, day }) => store === name && day === trading_date)
        const { total, slips, tenders } = takingsOf(receipts)
        return {
          ...{ trading_date, total_revenue: rand(total), transaction_count: slips },
          ...{ cash_sales: rand(tenders.cash ?? 0), card_sales: rand(tenders.card ?? 0) },
        }
      }),
    )
  }

  for (const { id, name, owes } of debtors) {
    // This call writes the statement and answers with its id, by which the next query finds it.
    const { data: statement } = await bookkeeper
      .rpc('fn_generate_customer_statement', { p_tenant_id: company.id, p_debtor_id: id, p_as_of: to })
      .throwOnError()
    const { data: written } = await bookkeeper
      .from('client_statements')
      .select('closing_balance')
      .eq('id', statement)
      .single()
      .throwOnError()
    const { data: account } = await bookkeeper.rpc('client_account', { p_client_id: id }).throwOnError()
    expect([written.closing_balance, account], name).toMatchObject([rand(owes), { outstanding: rand(owes) }])
  }
  // The balance stands for the change over the whole span, which holds only if these accounts
  // began it at zero. Money still on 1110 or 1150 is not cash yet.
  const cash = ['1010', '1020', '1100'].reduce((sum, code) => sum + (books.accounts.get(code) ?? 0), 0)
  const { data: flow } = await bookkeeper
    .rpc('cash_flow_statement', { _book_id: bookId, _from: from, _to: to })
    .throwOnError()
  expect(flow).toMatchObject({ net_change: rand(cash) })

  const worth = branches.reduce(
    (sum, { name }) => sum + goodsNames.reduce((own, each) => own + books.shelves[name][each].worth, 0),
    0,
  )
  const { data: value } = await bookkeeper.rpc('inventory_value', { _book_id: bookId }).throwOnError()
  // The margin below is in cents: for stock worth 10,000,000 it is 20 + 200 = 220.
  const { valuation } = value as { valuation: number }
  // What a till has sold without a line leaves at what the goods cost when it is heard of.
  expect(Math.abs(valuation * 100 - worth), `stock worth ${valuation}`).toBeLessThan(20 + worth / 50_000)

  for (const { branchId, name, manager } of branches) {
    for (const each of goodsNames) {
      const { data: card } = await manager
        .client!.rpc('get_stock_item_record_card', {
          p_branch_id: branchId,
          p_product_id: company.products[each],
          p_from: `${from}T00:00:00`,
          p_to: `${to}T23:59:59.999999`,
        })
        .throwOnError()
      // Movements are added up as whole millionths, so that decimals like 0.1 leave no residue.
      // Their sum can equal the shelf only because the shelves start empty in openBooks.
      const moved = card.reduce((sum, { quantity }) => sum + Math.round(quantity * 1e6), 0)
      expect(moved / 1e6, `record card of ${each} at ${name}`).toBeCloseTo(
        books.shelves[name][each].amount / 1000,
        6,
      )
    }
  }
}
