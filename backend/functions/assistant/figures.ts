/*
 * Answers a fixed set of questions about a company from its reports, without a model.
 * `findFigures` picks the topic whose words cover the whole question, gives it a reader bound to
 * the company and branch, and adds a link to the report. Each topic reads its rows for a period,
 * mostly the month so far, and writes the sentences itself. `source` is set only when a report was
 * read; hints and a lack of rights have null there.
 */
import type { OverviewDay } from '../../../src/reports/sales/monthlyOverview'
import type { Reduction } from '../../../src/reports/sales/reductions'
import { counted } from '../../../src/shared/counted'
import { day, money, monthName, percent } from '../../../src/shared/officeText'
import { addDays, sastDateString, type TradingDate } from '../../../src/shared/tradingDay'
import { isDatabaseError } from '../../db/database'
import type { AskCall } from '../runtime/define'
import { type Found, private_ } from './model'

/** The trend of a margin begins this many months ago. */
const MONTHS_BACK = 5
/** Behind them come stray ones that explain nothing. */
const MOST_ROWS = 5
/** Who has rung up less has voided none or most of it, by accident. */
const ENOUGH_ORDERS = 10

/**
 * Both days belong to it: on the first of a month, `thisMonth` gives the same day twice.
 */
type Period = readonly [from: TradingDate, to: TradingDate]

/** The rows of a report, as whoever asks would read them on its page. */
type ReadReport = <Row>(report: string, period: Period) => Promise<Row[]>

interface Topic {
  /** What the question is about. */
  about: RegExp
  /** The other words of such questions. One that isn't here may change what is asked for. */
  words: string
  /**
   * The page that the answer links to. What is read is up to `answer`: the margin links to
   * `cogs-gp` but reads `monthly-finance`.
   */
  report: string
  title: string
  answer(rows: ReadReport, today: TradingDate): Promise<string>
}

/**
 * Keeps year and month of the text: 2031-03-17 becomes 2031-03-01.
 */
const monthOf = (date: TradingDate) => `${date.slice(0, 8)}01`
const thisMonth = (today: TradingDate): Period => [monthOf(today), today]
const sumOf = <Row>(rows: readonly Row[], amount: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + amount(row), 0)
const list = (lines: readonly string[]) => lines.map((line) => `- ${line}`).join('\n')

const NO_SALES = 'Nothing was sold this month so far.'

const sales: Topic = {
  about: /\b(sales?|turnover|revenue|takings)\b/,
  words: 'total sale sales turnover revenue takings',
  report: 'monthly-overview',
  title: 'Monthly Overview',
  async answer(rows, today) {
    const days = await rows<OverviewDay>('monthly-overview', thisMonth(today))
    const orders = sumOf(days, (row) => row.txns)
    const total = money(sumOf(days, (row) => row.total))
    return `Sales from ${day(monthOf(today))} to ${day(today)} come to **${total}** in ${counted(orders, 'order')}, with VAT and after refunds.`
  },
}

const branches: Topic = {
  about: /\b(branch|branches|stores?)\b/,
  words: 'branch branches store stores top best performer performing performs sells sold sales highest',
  report: 'branch-summary',
  title: 'Branch Performance Summary',
  async answer(rows, today) {
    const sold = await rows<{ branch: string; total: number }>('branch-summary', thisMonth(today))
    const [best, ...others] = sold.toSorted((one, other) => other.total - one.total)
    // There may be no rows at all, or refunds may have eaten up the sales even of the best branch.
    if (!best || best.total <= 0) return NO_SALES
    if (!others.length)
      return `You see the figures of one branch: **${best.branch}** has sold ${money(best.total)} this month.`
    const next = others.slice(0, MOST_ROWS).map(({ branch, total }) => `${branch}: ${money(total)}`)
    return `**${best.branch}** has sold most this month: **${money(best.total)}**. Then come:\n${list(next)}`
  },
}

const discounts: Topic = {
  about: /\bdiscounts?\b/,
  words: 'discount discounts increase increased rise risen go up higher more',
  report: 'dvr',
  title: 'Discounts, Voids & Refunds',
  async answer(rows, today) {
    // On 31 March this is 31. Thirty days after 1 February is already in March, so the last day of
    // February, being earlier, ends the comparison. Dates written this way sort as text in their
    // own order.
    const days = Number(today.slice(8))
    const before = monthOf(addDays(monthOf(today), -1))
    // A month that is shorter ends before the same day.
    const until = [addDays(before, days - 1), addDays(monthOf(today), -1)].sort()[0]!
    const given = async (period: Period) =>
      (await rows<Reduction>('dvr', period)).filter(({ kind }) => kind === 'Discount')
    const [now, then] = [await given(thisMonth(today)), await given([before, until])]
    const [sum, last] = [sumOf(now, (row) => row.amount), sumOf(then, (row) => row.amount)]
    const compared = `${money(sum)} this month, and ${money(last)} from ${day(before)} to ${day(until)}`
    // An equal sum isn't an increase, which also covers two months without discounts.
    if (sum <= last) return `Discounts did not increase: ${compared}.`
    // Relies on one row for each reason in a period: a second would replace the first.
    const thenFor = new Map(then.map((row) => [row.reason, row.amount]))
    // A reason that is new this month is compared with nothing: 50 now and none before is 50 more.
    // Reasons that fell are left out, so the listed amounts can come to more than the whole
    // increase. `count` covers all discounts of the reason this month, not just the added ones.
    const reasons = now
      .map((row) => ({ ...row, more: row.amount - (thenFor.get(row.reason) ?? 0) }))
      .filter(({ more }) => more > 0)
      .toSorted((one, other) => other.more - one.more)
      .slice(0, MOST_ROWS)
      .map(
        ({ reason, more, count }) =>
          `${private_(reason)}: ${money(more)} more, ${counted(count, 'discount')}`,
      )
    return `Discounts increased: ${compared}. By the reasons that were given:\n${list(reasons)}`
  },
}

const margin: Topic = {
  about: /\b(margins?|gross profit|gp)\b/,
  words: 'gross margin margins profit gp trend',
  report: 'cogs-gp',
  title: 'COGS & Gross Profit',
  async answer(rows, today) {
    const months: Period[] = [thisMonth(today)]
    // Puts the month before in front until there are six, the current one included. The day before
    // a month's first is the last of the month before it, so no day is missed or read twice.
    while (months.length <= MONTHS_BACK) {
      const end = addDays(months[0]![0], -1)
      months.unshift([monthOf(end), end])
    }
    const lines: string[] = []
    const shares: number[] = []
    // A month at a time, so that tills get in between.
    for (const month of months) {
      const sold = await rows<{ net: number; cost: number }>('monthly-finance', month)
      const net = sumOf(sold, (row) => row.net)
      // A month without net sales has no share, and would be divided by zero. It gets no line and
      // doesn't count for the trend.
      if (net <= 0) continue
      const profit = net - sumOf(sold, (row) => row.cost)
      shares.push(profit / net)
      lines.push(`${monthName(month[0])}: **${percent((profit / net) * 100)}**, ${money(profit)}`)
    }
    if (!lines.length) return 'Nothing was sold in these months, so there is no margin.'
    // Compares the first and last month that had sales: from 0.30 to 0.325 is up by 2.5 points.
    // Below 0.05 it would be written as 0.0, so it is called unchanged.
    const points = (shares.at(-1)! - shares[0]!) * 100
    const trend =
      Math.abs(points) < 0.05
        ? 'unchanged'
        : `${points > 0 ? 'up' : 'down'} by ${Math.abs(points).toFixed(1)} points`
    return `Gross profit as a share of sales without VAT${lines.length > 1 ? `, ${trend}` : ''}:\n${list(lines)}`
  },
}

const voids: Topic = {
  about: /\bvoid(s|ed)?\b/,
  words: 'waiter waiters cashier staff highest void voids voided rate most',
  report: 'staff-performance',
  title: 'Staff Performance',
  async answer(rows, today) {
    const people = await rows<{ staff: string; orders: number; voids: number }>(
      'staff-performance',
      thisMonth(today),
    )
    // Voided orders aren't among `orders`, so both are added: 18 orders and 2 voids give 2 of 20,
    // a rate of 10%. Whoever has fewer than ten together is left out.
    const rated = people
      .filter((row) => row.voids > 0 && row.orders + row.voids >= ENOUGH_ORDERS)
      .map((row) => ({ ...row, rate: (row.voids / (row.orders + row.voids)) * 100 }))
      .toSorted((one, other) => other.rate - one.rate)
      .slice(0, MOST_ROWS)
    const [first, ...others] = rated.map(
      ({ staff, rate, voids, orders }) =>
        `**${private_(staff)}**: ${percent(rate)}, ${voids} of ${counted(voids + orders, 'order')}`,
    )
    if (!first) return `Nobody with at least ${ENOUGH_ORDERS} orders this month has voided any.`
    return `The highest void rate this month has ${first}.${others.length ? ` Then come:\n${list(others)}` : ''}`
  },
}

const variance: Topic = {
  about: /\bvariances?\b/,
  words: 'stock variance variances branch branches store stores',
  report: 'stock-variance',
  title: 'Stock Variance',
  async answer(rows, today) {
    // Today and the 29 days before it make the 30 that the answer speaks of.
    const period = [addDays(today, -29), today] as const
    const found = await rows<{ branch: string; value: number }>('stock-variance', period)
    if (!found.length) return 'No count of the last 30 days has found a difference.'
    // A branch can have several rows, which are added up. The lowest value then comes first, so
    // -500 stands before 20.
    const values = new Map<string, number>()
    for (const { branch, value } of found) values.set(branch, (values.get(branch) ?? 0) + value)
    const lines = [...values]
      .sort((one, other) => one[1] - other[1])
      .map(([branch, value]) => `${branch}: **${money(value)}**`)
    return `What counts of the last 30 days have found, at cost:\n${list(lines)}`
  },
}

/** The first that fits: "by branch" is said of many things. */
const TOPICS = [variance, voids, margin, discounts, branches, sales]

/**
 * Words that don't change what is asked for. "Last" and "year" are not among them, so a question
 * about last year isn't answered with this month.
 */
const EVERYDAY = new Set(
  `a all and are at by did do does for give has have how i in is me month much my now of our please s show so far tell the this
   to us was we were what which who whose why you`.split(/\s+/),
)

/**
 * The subject has to occur, and every word has to be known. "What’s" falls apart into "what" and
 * "s", which is why the everyday words hold a single "s".
 */
const topicOf = (question: string): Topic | undefined => {
  const asked = question.toLowerCase().replaceAll('’', "'")
  return TOPICS.find(({ about, words }) => {
    const own = words.split(' ')
    return (
      about.test(asked) &&
      (asked.match(/[\p{L}\p{Nd}]+/gu) ?? []).every((word) => EVERYDAY.has(word) || own.includes(word))
    )
  })
}

/**
 * Names the topics by hand, so it has to be changed along with `TOPICS`.
 */
const CAN_ANSWER =
  'I can tell you this month’s total sales, the top branch, why discounts increased, the trend of your gross margin, who has the ' +
  'highest void rate, and stock variance by branch. For anything else open **Reports**, or ask our people with **Support Ticket** below.'

/** Answers from the figures of a report, which the caller might as well open himself. */
export async function findFigures(
  read: AskCall<unknown>['read'],
  question: string,
  { tenantId, branchId }: { tenantId?: string | null; branchId?: string | null },
): Promise<Found> {
  const topic = topicOf(question)
  if (!topic) return { text: CAN_ANSWER, source: null }
  if (!tenantId) return { text: 'Choose a company first: figures belong to one.', source: null }
  const rows: ReadReport = async <Row>(report: string, [from, to]: Period) => {
    // The report is run through the caller's own `read`, and without a branch it gets null. The
    // rows come back as one JSON value in a single row.
    const [reply] = await read<{ rows: Row[] }>(`select run_report($1, $2, $3, $4, $5) -> 'rows' as rows`, [
      report,
      tenantId,
      from,
      to,
      branchId ?? null,
    ])
    return reply!.rows
  }
  try {
    const text = await topic.answer(rows, sastDateString())
    const link = `/dashboard?tab=reports&report=${topic.report}`
    return { text: `${text}\n\nFrom the report [${topic.title}](${link})`, source: topic.title }
  } catch (error) {
    // 42501 is the code of Postgres for a missing privilege. It becomes an answer in words; any
    // other error goes on to the caller.
    if (!isDatabaseError(error) || error.code !== '42501') throw error
    return {
      text: 'You may not see the reports of this place. Ask whoever administers your rights.',
      source: null,
    }
  }
}
