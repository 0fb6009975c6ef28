/*
 * Plays one trading day at the till and compares its figures with amounts worked out by hand. The
 * float is opened, goods are sold and partly taken back, the drawer is counted, the day is closed,
 * and then the books, the profit report and the stock are read. The order matters: each source is
 * compared with the same three figures, so a further sale or return in between would upset all
 * that come after it. The trading date and the cash session from the first steps are passed
 * through to the close. Differences go to the findings and don't stop the day.
 */
import { codeOf, type World } from './company'
import { type Goods, OPENING_STOCK } from './goods'
import { movedOn } from './ledger'
import { rand } from './money'
import { giveBack, lineOf, sell } from './till'

/**
 * Change in the drawer before the first sale. It is no takings, so it is added to what is counted
 * and taken off again before comparing.
 */
const FLOAT = 500

interface Figures {
  turnover: number
  vat: number
  cash: number
}

/**
 * Both sides of a comparison pass through here, so they differ only where an amount does, not in
 * the way it is written.
 */
const text = ({ turnover, vat, cash }: Figures) =>
  `turnover ${rand(turnover)}, VAT ${rand(vat)}, cash ${rand(cash)}`

/**
 * Two burgers at R115 and a bag of buns at R100 without VAT are sold for cash, and one burger comes back. By hand that is a
 * turnover of R215 with R15 VAT, and R215 in the drawer over its float.
 */
const BY_HAND: Figures = { turnover: 215, vat: 15, cash: 215 }

/** A whole trading day. What it comes to has to be the same for the sales, the report, the day end and the books. */
export async function tradeADay(world: World, goods: Goods): Promise<void> {
  const { findings, atTill, owner, tenantId, branchId, managerId, terminalId } = world
  // The backend says which day it is trading. Taking the date from the clock here could miss it
  // around midnight.
  const { tradingDate } = await atTill('read_day_end', {})
  const { sessionId } = await atTill('open_terminal_float', {
    terminalId,
    userId: managerId,
    amount: FLOAT,
    tradingDate,
  })
  // Comes to 2 × 115 + 100 = 330, of which 30 is VAT.
  const bought = await sell(world, [lineOf(goods.Burger, 2), lineOf(goods.Bun, 1)], {
    method: 'cash',
    session: sessionId,
  })
  findings.add(
    'workflow_sale',
    'The backend takes the sale without a warning',
    'none',
    bought.warning ?? 'none',
  )
  // Gives back one of the two burgers, 115 with 15 VAT. The first line id belongs to the burgers,
  // as they were first in the sale.
  const returned = await giveBack(
    world,
    { saleId: bought.saleId, lineId: bought.lineIds[0]!, product: goods.Burger },
    sessionId,
  )
  findings.add(
    'workflow_refund',
    'One burger comes back for what was paid',
    rand(115),
    rand(returned.totalAmount),
  )
  findings.add(
    'workflow_refund',
    'The same burgers are not taken back twice over',
    'NOTHING_LEFT',
    await codeOf(() => giveBackAgain(world, bought)),
    { severity: 'critical' },
  )

  // Reads all sales of the branch, which is new in this run, so no filter by date is needed.
  const sales = await owner.read<{
    total_amount: number
    tax_amount: number
    pos_payments: { amount: number }[]
  }>(`sales?select=total_amount,tax_amount,pos_payments(amount)&branch_id=eq.${branchId}`)
  // `Number` is there because amounts may come as text, and adding text would join the digits.
  const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + Number(amount), 0)
  // The return has to be among these rows with negative amounts: turnover 330 − 115 = 215, VAT 30
  // − 15 = 15. If it were missing, the sum would stay at 330.
  const sold: Figures = {
    turnover: sum(sales.map((sale) => sale.total_amount)),
    vat: sum(sales.map((sale) => sale.tax_amount)),
    cash: sum(sales.flatMap((sale) => sale.pos_payments.map(({ amount }) => amount))),
  }
  compare(world, 'workflow_sale', 'The sales', sold)

  // A report without a line for cash counts as 0, which then shows as a difference and doesn't
  // throw.
  const { totals, methods } = await atTill('read_sales_report', { from: tradingDate, to: tradingDate })
  compare(world, 'workflow_sale', 'The sales report', {
    turnover: Number(totals.total),
    vat: Number(totals.vat),
    cash: Number(methods.find(({ method }) => method === 'cash')?.total ?? 0),
  })

  // The day has to be closed before the books are looked at, since they expect the cash to be
  // banked by then.
  await closeDay(world, tradingDate, sessionId)
  await checkBooks(world, [bought.saleId, returned.paidSaleId])

  const { rows } = await owner.rpc<{ rows: { product: string; revenue: number; cost: number }[] }>(
    'run_report',
    {
      _report: 'cogs-gp',
      _customer_id: tenantId,
      _branch_id: branchId,
      _from: tradingDate,
      _to: tradingDate,
    },
  )
  // One burger is left as sold, so it counts once: 115 less 15 VAT is 100, against a cost of 40.
  // Sorting makes the order of the report's rows irrelevant; the expected text is in the same
  // order.
  findings.add(
    'workflow_gp_analysis',
    'The shop has earned what was sold, without VAT, less what it had cost',
    'Bun R100.00 less R60.00, Burger R100.00 less R40.00',
    rows
      .map(({ product, revenue, cost }) => `${product} ${rand(Number(revenue))} less ${rand(Number(cost))}`)
      .sort()
      .join(', '),
  )

  const stock = await owner.read<{ product_id: string; quantity: number }>(
    `branch_stock?select=product_id,quantity&branch_id=eq.${branchId}`,
  )
  // A product without a stock row gives undefined, which is written out as such and so can't
  // match. Two burgers went and one came back, and one bag went, so both are down by 1.
  const left = (id: string) => stock.find(({ product_id }) => product_id === id)?.quantity
  findings.add(
    'stock_integrity',
    'What was sold has left the shelf, and what came back lies there',
    `Burger ${OPENING_STOCK - 1}, Bun ${OPENING_STOCK - 1}`,
    `Burger ${left(goods.Burger.id)}, Bun ${left(goods.Bun.id)}`,
    { severity: 'critical', proposedFix: 'See internal.settle_stock' },
  )
}

function compare({ findings }: World, module: string, where: string, found: Figures, rootCause?: string) {
  findings.add(module, `${where}: what a sale and a return come to`, text(BY_HAND), text(found), {
    severity: 'critical',
    rootCause,
  })
}

/**
 * Asks for 2 burgers when only 1 of the 2 sold is still out. It calls the refund directly, since
 * the refusal is the answer that is wanted. Were it accepted, all figures after it would shift.
 */
const giveBackAgain = (
  { visitor, branchId, managerId, till }: World,
  sale: { saleId: string; lineIds: string[] },
) =>
  visitor.call('process-pos-refund', {
    refundId: crypto.randomUUID(),
    branchId,
    originalSaleId: sale.saleId,
    reason: 'Quality issue',
    tender: 'cash',
    lines: [{ saleItemId: sale.lineIds[0], quantity: 2 }],
    activeWaiterId: managerId,
    terminalAuth: till,
  })

/** The drawer is counted, then the branch's day is closed by its manager. */
async function closeDay(world: World, tradingDate: string, sessionId: string): Promise<void> {
  const { findings, atTill, owner, branchId, managerId } = world
  // 500 + 215 = 715. Expected and counted are given alike, so the day has to close without a
  // difference.
  const counted = FLOAT + BY_HAND.cash
  // Read before the shift closes, only to tell the till's number of sales.
  const { figures: before } = await atTill('read_day_end', { tradingDate })
  await atTill('sync_terminal_shift_close', {
    item: {
      client_closure_id: crypto.randomUUID(),
      branch_id: branchId,
      trading_date: tradingDate,
      closed_at: new Date().toISOString(),
      cash_session_id: sessionId,
      opening_float: FLOAT,
      cash_expected: counted,
      cash_counted: counted,
      transaction_count: before.sales.sales_count,
    },
  })
  // Read again, because the figures hold the counted drawer only after the shift was closed; the
  // count goes into the closing below.
  const { figures } = await atTill('read_day_end', { tradingDate })
  // The float is taken off: 715 − 500 = 215.
  compare(world, 'day_end', 'The day end', {
    turnover: Number(figures.sales.total),
    vat: Number(figures.sales.vat),
    cash: Number(figures.cash.expected) - Number(figures.cash.float),
  })
  const closed = await owner.call<{ closure?: { total_revenue: number; variance: number } }>(
    'close-day-end',
    {
      closure: {
        branch_id: branchId,
        trading_date: tradingDate,
        closed_by: managerId,
        closed_at: new Date().toISOString(),
        client_closure_id: crypto.randomUUID(),
        total_revenue: figures.sales.total,
        transaction_count: figures.sales.sales_count,
        cash_counted: figures.cash.counted,
      },
      live: { clockOutStaff: true },
    },
  )
  findings.add(
    'day_end',
    'The closed day holds the takings without a difference',
    `${rand(BY_HAND.turnover)}, difference ${rand(0)}`,
    `${rand(Number(closed.closure?.total_revenue))}, difference ${rand(Number(closed.closure?.variance))}`,
  )
}

/** What the books say of the day, and where it went wrong if they say something else. */
async function checkBooks(world: World, saleIds: string[]): Promise<void> {
  const { findings, owner, bookId, look } = world
  for (const [at, id] of saleIds.entries()) {
    const name = `post_sale_to_gl answers for ${at === 0 ? 'the sale' : 'the return'}`
    // A failure becomes text and takes the place of the entry's id, so the second sale is still
    // looked at and the finding can say what went wrong.
    const entry = await owner
      .rpc<string | null>('post_sale_to_gl', { _sale_id: id })
      .catch((error: Error) => `post_sale_to_gl failed: ${error.message}`)
    // The id is compared as text, because `entry` may be a sentence, and casting that to a uuid
    // would fail. Null matches no row. The select names no columns, as only the number of rows
    // counts.
    const isPosted = (await look('select from journal_entries where id::text = $1 and is_posted', [entry]))
      .length
    findings.add(
      'finance',
      name,
      'its journal entry',
      isPosted ? 'its journal entry' : (entry ?? 'nothing'),
      {
        severity: 'critical',
        rootCause: entry ?? 'post_sale_to_gl gives no entry for a completed sale',
        proposedFix: 'Mend post_sale_to_gl, then post again what the balance audit lists',
      },
    )
  }
  // The signs are turned because income and VAT owed stand on the credit side. Revenue is without
  // VAT, so the turnover is put together again below: 200 + 15 = 215.
  const [revenue, vat] = [-(await movedOn(world, '4100')), -(await movedOn(world, '2200'))]
  // What the drawers took was banked by the day end.
  const banked = await look<{ amount: number }>(
    `select coalesce(sum(debit), 0)::float8 as amount from journal_lines join journal_entries as entry on entry.id = journal_entry_id
     where book_id = $1 and source_module = 'cash_banking'`,
    [bookId],
  )
  // Gives the reason, if there is one, for a difference in the books. Without such a row the root
  // cause stays undefined.
  const unposted = await look<{ reason: string }>(
    'select reason from internal.unposted_sources where source_id = any ($1)',
    [saleIds],
  )
  compare(
    world,
    'finance',
    'The books',
    {
      turnover: revenue + vat,
      vat,
      cash: banked[0]!.amount,
    },
    unposted[0] && `The books could not take a sale: ${unposted[0].reason}`,
  )
}
