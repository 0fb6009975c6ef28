/*
 * Plays the bank of one book in a drill: it makes up statement lines and has the office take them
 * in. `write` reads the money movements from the database, turns those not yet said into lines and
 * adds some that the books cannot know of. `reconcile` imports the lines, then matches them to
 * journal entries or posts them. Both work on `lines`, `said` and `done`, so a write must have
 * finished before a reconcile of the same bank starts.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { roundCents } from '@/shared/money'
import type { TradingDate } from '@/shared/tradingDay'
import type { Backend, Client } from '../backend/testing'
import type { Random } from './random'

/*
 * The bank of a book, which knows nothing of it: deposits of some day ends at once, what was paid out, what processors pay in
 * less their fee, and what it takes for itself.
 */

interface Movement {
  /** What moved the money, as the books name it. Nothing where only the bank knows of it. */
  sources: string[]
  /**
   * Positive for money that came in, negative for money that left.
   */
  amount: number
  day: TradingDate
  /**
   * Set for day ends and drawer payouts, null for the rest.
   */
  branch: string | null
}

/**
 * With an `account` the line is posted by `reconcile`; without one it is matched to entries
 * through `sources`.
 */
interface StatementLine extends Movement {
  reference: string
  /** Where it is posted to if it is news to the books, and what the processor has kept. */
  account?: string
  fee?: number
}

/** Money that went to the bank or left it, by whoever moved it. */
const MOVEMENTS = `
  select 'DAYEND-' || branch_id || '-' || trading_date as source, cash_counted - opening_float as amount, trading_date as day, branch_id
  from day_end_closures join branches on branches.id = branch_id
  where book_id = $1 and status <> 'reopened' and cash_counted > opening_float
  union all
  select payout.id::text, amount, trading_date, branch_id
  from drawer_payouts as payout join branches on branches.id = branch_id where book_id = $1 and kind = 'banking'
  union all
  select id::text, -amount, payment_date, null from creditor_payments where book_id = $1 and method = 'EFT'
  union all
  select id::text, -amount, expense_date, null from expense_claims where book_id = $1 and status = 'approved'
  union all
  select filled.id::text, -amount, internal.day_of(transaction_date), null
  from petty_cash_transactions as filled join petty_cash_accounts as box on box.id = petty_cash_account_id
  where book_id = $1 and transaction_type = 'replenishment' and not exists (select from drawer_payouts where id = filled.id)
  union all
  select id::text, disposed_amount, disposed_date, null from fixed_assets where book_id = $1 and is_disposed
  union all
  select id::text, -500, internal.day_of(created_at), null from petty_cash_accounts where book_id = $1 and name = 'Office'`

export interface Bank {
  /** All that it has written so far, each with what it says. */
  lines: StatementLine[]
  /** Writes what is new since the last statement. Nobody moves money meanwhile. */
  write(random: Random, day: TradingDate): Promise<void>
  /** Takes the statement into the books, by two people at once who press twice. */
  reconcile(random: Random): Promise<void>
}

export async function openBank(
  backend: Backend,
  office: Client,
  book: { id: string; accounts: Record<string, string>; supplier: string },
): Promise<Bank> {
  const rows = async <Found>(text: string, ...params: unknown[]) =>
    (await backend.context.db.query<Found>(text, params)).rows
  const id = randomUUID()
  // Linked to ledger account 1100, the one in which `match` looks for journal lines.
  await office
    .from('bank_accounts')
    .insert({ id, book_id: book.id, name: 'Cheque', linked_gl_account_id: book.accounts['1100'] })
    .throwOnError()
  const lines: StatementLine[] = []
  // MOVEMENTS gives the whole history at each reading, so this set keeps a movement from being
  // written twice.
  const said = new Set<string>()
  // How many of `lines` went to the office. Those must stay as they are, since they are imported.
  let done = 0

  const line = (movement: Movement, more: Partial<StatementLine> = {}) =>
    void lines.push({ ...movement, reference: randomUUID(), ...more })

  async function write(random: Random, day: TradingDate) {
    const movements = await rows<{ source: string; amount: number; day: TradingDate; branch: string | null }>(
      `select source, amount::float, day::text, branch_id as branch from (${MOVEMENTS}) as moved order by branch_id, day, source`,
      book.id,
    )
    // A day end is known by branch and date, so one that was reopened and closed again is not
    // news, even with another count.
    const news = movements.filter(({ source }) => !said.has(source))
    for (const { source, ...movement } of news) {
      said.add(source)
      // Just a line that is still unsent may grow. With none, `last` is undefined and so
      // `isDeposit` is false.
      const last = lines.length > done ? lines.at(-1) : undefined
      const isDeposit = [source, last?.sources[0]].every((each) => each?.startsWith('DAYEND'))
      // Day ends of 800 and 450 from one branch become a single line of 1250 with two sources.
      if (last && isDeposit && last.branch === movement.branch && random.chance(0.8)) {
        last.sources.push(source)
        last.amount = roundCents(last.amount + movement.amount)
      } else line({ ...movement, sources: [source] })
    }
    const own = { sources: [], day, branch: null }
    const fee = random.upTo(300) / 100
    line({ ...own, amount: (5000 + random.upTo(5000)) / 100 }, { account: '1110', fee })
    // Two equal ones on one day are two.
    const charge = { account: '5300', reference: `Fee ${day}` }
    // Two charges share day, amount and reference, because the reference in `charge` replaces the
    // random one.
    for (let count = 1 + random.upTo(2); count > 0; count--) line({ ...own, amount: -12.35 }, charge)
    // It reaches the office days after the bank.
    if (random.chance(0.5))
      line({ ...own, amount: -(100_000 + random.upTo(900_000)) / 100 }, { account: '2100' })
  }

  async function reconcile(random: Random) {
    // Sends the whole history or just the new lines. With 7 lines of which 5 were sent before, the
    // file has 7 rows or 2, and 2 must be new either way.
    const file = lines.slice(random.pick([0, done])).map(({ amount, day, reference }, at) => ({
      row: at + 2,
      date: day,
      description: 'Bank',
      amount,
      reference,
    }))
    const news = lines.slice(done)
    done = lines.length
    const takeIn = () =>
      office.rpc('import_bank_statement', { _bank_account_id: id, _lines: file }).throwOnError()
    const answers = await Promise.all([takeIn(), takeIn()])
    const imported = answers.map(({ data }) => (data as { imported: number }).imported)
    // One call takes in all the news and the other none, whichever comes first. Without news both
    // answer 0.
    expect(imported.sort((a, b) => a - b)).toEqual([0, news.length])

    const stored = await rows<{ id: string; reference: string }>(
      'select id, reference from bank_transactions where bank_account_id = $1 and not is_reconciled',
      id,
    )
    const lineOf = new Map(
      news.map((each) => {
        // A row that was found is taken out of `stored`, or two charges with the same reference
        // would get the same id.
        const at = stored.findIndex(({ reference }) => reference === each.reference)
        return [each, stored.splice(at, 1)[0]!.id]
      }),
    )
    if (random.chance(0.5)) {
      // Lines without sources have nothing in the books to match. The loop below settles the
      // matched ones once more, which must not fail.
      const known = news.filter(({ sources }) => sources.length > 0).map((each) => lineOf.get(each)!)
      const matchAll = () =>
        office.rpc('match_bank_lines', { _bank_account_id: id, _bank_transactions: known }).throwOnError()
      await Promise.all([matchAll(), matchAll()])
    }
    for (const [each, _bank_transaction_id] of lineOf) {
      const settle = () =>
        each.account ? post(_bank_transaction_id, each) : match(_bank_transaction_id, each)
      await Promise.all([settle(), settle()])
      if (random.chance(0.15)) {
        const reopen = () => office.rpc('reopen_bank_line', { _bank_transaction_id }).throwOnError()
        await Promise.all([reopen(), reopen()])
        // Left open, the line would be reported by FAULTS in bookSums.ts as not reconciled.
        await settle()
      }
      if (each.account !== '2100') continue
      const payment = { id: randomUUID(), book_id: book.id, supplier_id: book.supplier, method: 'EFT' }
      // The statement has this payment already. Without its id in `said`, the next `write` would
      // find it among the EFT payments and add a second line.
      said.add(payment.id)
      await office
        .from('creditor_payments')
        .insert({ ...payment, amount: -each.amount, payment_date: each.day })
        .throwOnError()
    }
  }

  async function match(_bank_transaction_id: string, { sources }: StatementLine) {
    // A joined deposit finds the journal lines of all its sources, and they are matched together.
    const entries = await rows<{ id: string }>(
      `select line.id from journal_entries as entry join journal_lines as line on journal_entry_id = entry.id
       where entry.book_id = $1 and is_posted and source_id = any ($2) and account_id = $3`,
      book.id,
      sources,
      book.accounts['1100'],
    )
    const _journal_lines = entries.map((entry) => entry.id)
    await office.rpc('match_bank_line', { _bank_transaction_id, _journal_lines }).throwOnError()
  }

  async function post(_bank_transaction_id: string, { account, fee }: StatementLine) {
    const request = { _bank_transaction_id, _account_id: book.accounts[account!]!, _fee: fee }
    const { error } = await office.rpc('post_bank_line', request)
    // Others came to the same amount.
    if (error?.code === 'TL004')
      await office.rpc('post_bank_line', { ...request, _insist: true }).throwOnError()
    else if (error) throw error
  }

  return { lines, write, reconcile }
}
