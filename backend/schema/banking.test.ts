/*
 * Follows the lines of a bank statement into the ledger: they are matched with entries that exist,
 * posted where the books lack them, opened again, imported, or met by settlements and day ends.
 * `openBank` sets up a company with its book and returns helpers bound to it, which the tests use
 * as `at`. Account balances are the main evidence, because money booked twice shows there at once.
 * The first group keeps one database but takes a new bank for each test; the second needs a server
 * and sends its calls at the same moment.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { type Backend, startServerBackend } from '../testing'
import { insert, openBook, openSchema, value } from './openSchema'

/** A book with a store, and a bank account on 1100. */
async function openBank(db: Database) {
  const tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
  const book = await openBook(db, tenant)
  // Both stores share the book, so only the branch on an entry tells their money apart. The empty
  // defaults are there for the type, as two names give two ids.
  const [store = '', other = ''] = await Promise.all(
    ['Riverside', 'Station'].map((name) =>
      insert(db, 'branches', { customer_id: tenant, name, code: name.slice(0, 3), book_id: book }),
    ),
  )
  // Every book has accounts of its own under the same codes, so a code means something only
  // together with the book.
  const account = (code: string) =>
    value(db, 'select id from accounts where book_id = $1 and account_code = $2', book, code)
  const balance = (code: string) =>
    value(db, 'select balance from accounts where book_id = $1 and account_code = $2', book, code)
  // The link to 1100 makes the entries on that account the ones that this bank's lines are
  // compared with.
  const bank = await insert(db, 'bank_accounts', {
    book_id: book,
    name: 'Cheque',
    linked_gl_account_id: await account('1100'),
  })
  return {
    ...{ db, book, store, other, bank, account, balance },
    // Writes an entry directly, without the functions for bank lines. A debit is positive and a
    // credit negative, so both lines add up to zero: 1000 from 1010 to 1100 raises 1100 by 1000
    // and lowers 1010 by as much. The result is the id of the entry.
    post(entry: object, debit: string, credit: string, amount: number) {
      const lines = [
        { account: debit, amount },
        { account: credit, amount: -amount },
      ]
      return value(db, 'select internal.write_journal($1, $2, $3)', book, entry, JSON.stringify(lines))
    },
    /** A line of the statement. */
    line: (transaction_date: string, amount: number, description = 'Deposit') =>
      insert(db, 'bank_transactions', { bank_account_id: bank, transaction_date, amount, description }),
    isReconciled: (line: string) =>
      value(db, 'select is_reconciled from bank_transactions where id = $1', line),
    match: (line: string, ids: unknown) => value(db, 'select match_bank_line($1, $2)', line, ids),
    reopen: (line: string) => value(db, 'select reopen_bank_line($1)', line),
    // The bank receives `gross` less `fee`. The values are passed by position, so their order has
    // to stay that of the SQL function.
    settle: (gross: number, fee: number, reference: string, branch: string | null = store, insist = false) =>
      value(
        db,
        'select record_merchant_settlement($1, $2, $3, $4, $5, $6, $7, $8)',
        ...[bank, 'card', gross, fee, reference, '2026-03-05', branch, insist],
      ),
  }
}

/**
 * Each inner array of `entries` is one candidate: the ids of the journal lines, not of the
 * entries, that together make up the amount. In `clearing`, `open` is what still stands on the
 * account for that store and `gross` the part of it that the payment would settle.
 */
type Found = {
  entries: string[][]
  unmatched: { id: string; amount: number }[]
  clearing: { account_id: string; branch_id: string; open: number; gross: number }[]
}

describe('with one person', () => {
  let db: Database
  let at: Awaited<ReturnType<typeof openBank>>
  beforeAll(async () => {
    db = await openSchema()
  })
  afterAll(() => db.close())
  // Banks of earlier tests stay in the database, so queries have to name their line, book or bank
  // account.
  beforeEach(async () => {
    at = await openBank(db)
  })
  const matchesOf = async (line: string) =>
    (await value(db, 'select bank_line_matches($1)', line)) as unknown as Found
  // Adds one placeholder for each further value, starting at $3, and leaves the rest to the
  // defaults of the SQL function. With a store and a fee the call becomes `post_bank_line($1, $2,
  // $3, $4)`.
  const postLine = async (line: string, code: string, more: unknown[] = []) =>
    value(
      db,
      `select post_bank_line($1, $2${more.map((_, place) => `, $${place + 3}`).join('')})`,
      ...[line, await at.account(code), ...more],
    )

  it('matches one deposit with the day ends that it holds, and posts nothing for it', async () => {
    // The three days of the first store make 1000 + 1200 + 1300 = 3500. The 700 of the other store
    // lies between them and has to stay out.
    for (const [entry_date, amount, branch_id] of [
      ['2026-03-01', 1000, at.store],
      ['2026-03-01', 700, at.other],
      ['2026-03-02', 1200, at.store],
      ['2026-03-03', 1300, at.store],
    ] as const) {
      await at.post({ entry_date, branch_id }, '1100', '1010', amount)
    }
    const deposit = await at.line('2026-03-05', 3500)
    const { entries } = await matchesOf(deposit)
    expect(entries).toEqual([[expect.anything(), expect.anything(), expect.anything()]])

    // The day ends have already brought this money to 1100, so posting the line as well would
    // count it twice.
    await expect(postLine(deposit, '1010')).rejects.toThrow('match the line with it')
    // Without its first id the group is 1200 + 1300, and a match has to reach the full amount of
    // the line.
    await expect(at.match(deposit, entries[0]!.slice(1))).rejects.toThrow('come to R2500.00')
    await at.match(deposit, entries[0])
    // Matching the same line with the same ids again is accepted and changes nothing.
    await at.match(deposit, entries[0])
    // 1000 + 700 + 1200 + 1300: matching ties the line to its entries and moves no money.
    expect(await at.balance('1100')).toBe(4200)

    // An equal deposit finds the entries taken. The ids read before the first match are refused
    // too, so a list that has gone stale cannot use them twice.
    const again = await at.line('2026-03-06', 3500)
    expect((await matchesOf(again)).entries).toEqual([])
    await expect(at.match(again, entries[0])).rejects.toThrow('matched or reversed meanwhile')

    // Opening the line sets its entries free, and the second deposit is now offered the very same
    // group.
    await at.reopen(deposit)
    expect(await at.isReconciled(deposit)).toBe(false)
    expect((await matchesOf(again)).entries).toEqual(entries)
  })

  it('matches many lines at once where there is no choice', async () => {
    for (const [entry_date, amount] of [
      ['2026-03-01', 100],
      ['2026-03-02', 250],
      ['2026-03-03', 40],
      ['2026-03-04', 77],
      ['2026-03-05', 77],
    ] as const) {
      await at.post({ entry_date }, '1100', '1010', amount)
    }
    const [single, run, either, none] = [
      ...[await at.line('2026-03-04', 40), await at.line('2026-03-04', 350)],
      ...[await at.line('2026-03-05', 77), await at.line('2026-03-05', 9)],
    ]
    // 40 has one entry and 350 one run of days, 100 + 250. 77 fits two entries equally well and 9
    // fits none, so both stay open and the count is 2.
    expect(await value(db, 'select match_bank_lines($1, $2)', at.bank, [single, run, either, none])).toBe(2)
    const reconciled = await Promise.all([single, run, either, none].map((line) => at.isReconciled(line!)))
    expect(reconciled).toEqual([true, true, false, false])
  })

  it('offers nothing that was reversed, nor its reversal', async () => {
    const wrong = await at.post({ entry_date: '2026-03-01', source_module: 'manual' }, '1100', '4200', 50)
    // The reversal puts -50 on 1100, which would suit the payment just as the first entry suits
    // the deposit. Both lines are needed to show that neither side is offered.
    const [deposit, payment] = [await at.line('2026-03-02', 50), await at.line('2026-03-02', -50)]
    expect((await matchesOf(deposit)).entries).toHaveLength(1)
    await value(db, `select reverse_journal($1, 'typed twice')`, wrong)
    expect([await matchesOf(deposit), await matchesOf(payment)]).toMatchObject([
      { entries: [], unmatched: [] },
      { entries: [], unmatched: [] },
    ])
  })

  it('posts what the books lack, once, and takes it back when the line is opened again', async () => {
    const rent = await at.line('2026-03-02', -500.5, 'Rent')
    await postLine(rent, '6200')
    // The same account again counts as a repeat and posts nothing, while another account
    // contradicts what was posted and is refused.
    await postLine(rent, '6200')
    await expect(postLine(rent, '6300')).rejects.toThrow('by somebody else')
    expect([await at.balance('1100'), await at.balance('6200')]).toEqual([-500.5, 500.5])
    await at.reopen(rent)
    // The second opening finds nothing left to take back. Reversing twice would leave 1100 at
    // 500.50 instead of 0.
    await at.reopen(rent)
    expect([await at.balance('1100'), await at.balance('6200')]).toEqual([0, 0])
    await postLine(rent, '6300')
    expect([await at.balance('1100'), await at.balance('6300')]).toEqual([-500.5, 500.5])
  })

  it('gives way to a day end that comes after its money, and to no other entry', async () => {
    // Equal amounts in opposite directions, so 1100 stands at 0 once both are posted.
    const [deposit, rent] = [await at.line('2026-03-05', 1000), await at.line('2026-03-05', -1000)]
    await postLine(deposit, '1010', [at.store])
    await postLine(rent, '6200')
    // The calls differ only in store and `source_id`; date, accounts and amount stay the same, so
    // the store has to decide which posting gives way.
    const dayEnd = (source_id: string, branch_id: string) =>
      at.post(
        { entry_date: '2026-03-04', branch_id, source_module: 'cash_banking', source_id },
        '1100',
        '1010',
        1000,
      )
    // The deposit was posted for the first store, so this day end replaces nothing and adds its
    // 1000.
    await dayEnd('other store', at.other)
    expect(await at.balance('1100')).toBe(1000)
    const late = await dayEnd('late', at.store)
    // The late day end adds 1000 to 1100 while the deposit's own posting is taken back, so 1100
    // stays at 1000. On 1010 three postings of -1000 and one reversal leave -2000. The rent is
    // untouched.
    expect([await at.balance('1100'), await at.balance('1010'), await at.balance('6200')]).toEqual([
      1000, -2000, 1000,
    ])
    const matched = 'select matched_journal_entry_id from bank_transactions where id = $1 and is_reconciled'
    expect(await value(db, matched, deposit)).toBe(late)
    // The deposit now belongs to the entry before, so this one adds its full 1000.
    await dayEnd('next', at.store)
    expect(await at.balance('1100')).toBe(2000)
  })

  it('takes a payment of a processor from the days that it settles, and the rest for its fee', async () => {
    for (const [entry_date, amount, branch_id] of [
      ['2026-03-01', 125, at.store],
      ['2026-03-02', 400, at.store],
      ['2026-03-02', 60, at.other],
    ] as const) {
      await at.post({ entry_date, branch_id }, '1110', '4100', amount)
    }
    const payment = await at.line('2026-03-03', 121.25)
    const { clearing } = await matchesOf(payment)
    // The first day's 125 is taken as the gross of a payment of 121.25. The 525 is 125 + 400,
    // without the other store's 60.
    expect(clearing).toEqual([
      { account_id: await at.account('1110'), branch_id: at.store, open: 525, gross: 125 },
    ])
    // The same fee is refused against 4200 and accepted against the clearing account 1110.
    await expect(postLine(payment, '4200', [at.store, 3.75])).rejects.toThrow('A fee is')
    await postLine(payment, '1110', [at.store, 3.75])
    // The bank gains 121.25 and the fee account 3.75. Together they take 125 from 1110: 585 - 125
    // = 460.
    expect([await at.balance('1100'), await at.balance('1110'), await at.balance('5300')]).toEqual([
      121.25, 460, 3.75,
    ])
    // Whoever reads the processor's letter later hears that the bank was first.
    await expect(at.settle(125, 3.75, 'BATCH-1')).rejects.toThrow('has been posted to this clearing account')
  })

  it('records a settlement once for each reference, and its bank line finds it', async () => {
    // A negative fee, a fee one cent above the gross, a gross of zero and a blank reference. The
    // pattern below accepts either message.
    for (const [gross, fee, reference] of [
      [1000, -1, 'B'],
      [1000, 1000.01, 'B'],
      [0, 0, 'B'],
      [1000, 25, ' '],
    ] as const) {
      await expect(at.settle(gross, fee, reference)).rejects.toThrow(/must lie between|needs its reference/)
    }
    expect(await at.settle(1000, 25, 'BATCH-1')).toMatchObject({ already_posted: false })
    // The space in front does not make it another reference, and a repeat is answered rather than
    // refused. The same reference with another gross is a contradiction and fails.
    expect(await at.settle(1000, 25, ' BATCH-1')).toEqual({ entry_id: null, already_posted: true })
    await expect(at.settle(900, 25, 'BATCH-1')).rejects.toThrow('Another settlement has this reference')
    await at.settle(100, 0, 'BATCH-2')
    // 975 + 100 reach the bank, and the full 1000 + 100 leave 1110, which goes below zero because
    // this test posts no takings there.
    expect([await at.balance('1100'), await at.balance('1110'), await at.balance('5300')]).toEqual([
      1075, -1100, 25,
    ])
    // The statement shows the net amount, 1000 - 25, so that is what has to find the entry.
    const { entries } = await matchesOf(await at.line('2026-03-07', 975))
    expect(entries).toHaveLength(1)
  })

  it('imports a statement again without its lines, and two equal fees as two', async () => {
    const fee = { date: '2026-03-02', description: 'Fee', amount: -5 }
    // Numbers the lines of a file from 0. `standing` answers with these numbers for the lines that
    // the bank already holds.
    const file = (...lines: object[]) => JSON.stringify(lines.map((line, row) => ({ row, ...line })))
    const take = (lines: string, opening: number | null = null) =>
      value(db, 'select import_bank_statement($1, $2, $3)', at.bank, lines, opening)
    const undated = { date: null, description: '', amount: 7, raw: ',,7' }
    expect(await take(file(fee, fee, undated), 1000)).toMatchObject({ imported: 3, standing: [] })
    // Both lines are held already, so nothing is added, and the opening balance of 5 does not
    // replace the 1000.
    expect(await take(file(fee, undated), 5)).toMatchObject({ imported: 0, standing: [0, 1] })
    // Equal lines are counted, not merely recognised: two fees are held and this file has three,
    // so rows 0 and 2 stand and row 3 is new, along with the -6.
    const overlapping = file(fee, { ...fee, amount: -6 }, fee, fee)
    expect(await take(overlapping)).toMatchObject({ imported: 2, standing: [0, 2] })
    const held = 'select current_balance from bank_accounts where id = $1'
    // The opening balance plus every line held, the undated 7 included, which makes 986. A later
    // change of the opening balance has to carry through to 86.
    expect(await value(db, held, at.bank)).toBe(1000 - 5 - 5 + 7 - 6 - 5)
    await db.query('update bank_accounts set opening_balance = 100 where id = $1', [at.bank])
    expect(await value(db, held, at.bank)).toBe(100 - 5 - 5 + 7 - 6 - 5)
  })

  it('applies a new rule to what waits without a suggestion', async () => {
    // Both lines come before the rule, so a suggestion can only come from applying the rules
    // again. 'eskom' has to find 'ESKOM', and the parking line stays without one: two pending, one
    // matched.
    const line = await at.line('2026-03-01', -80, 'ESKOM prepaid')
    await at.line('2026-03-01', -80, 'Parking')
    await insert(db, 'bank_rules', {
      ...{ book_id: at.book, name: 'Power', match_value: 'eskom', gl_account_id: await at.account('6300') },
    })
    const { rows } = await db.query('select * from reapply_bank_rules($1)', [at.bank])
    expect(rows).toEqual([{ pending: 2, matched: 1 }])
    expect(await value(db, 'select suggested_gl_account_id from bank_transactions where id = $1', line)).toBe(
      await at.account('6300'),
    )
  })
})

/** What only several connections can show. */
describe.runIf(process.env.DATABASE_URL)('two people in the same second', () => {
  let backend: Backend
  beforeAll(async () => {
    backend = await startServerBackend()
  })
  afterAll(() => backend.close())
  // Waits for all attempts and sorts how they ended, so it doesn't matter which of them won. Where
  // the result is not compared, the balance that follows is the proof.
  const settled = async (attempts: Promise<unknown>[]) =>
    (await Promise.allSettled(attempts)).map(({ status }) => status).sort()

  it('match, post, settle, open and import once', async () => {
    const at = await openBank(backend.context.db)
    const [rent, cash] = [await at.account('6200'), await at.account('1010')]
    // One pass may happen to run in a harmless order, so the race is repeated. Each round has to
    // end with 1100 at 0 and no open lines, or the next one would start from wrong numbers.
    for (let round = 1; round <= 10; round++) {
      const [amount, entry_date] = [round * 10, '2026-03-01']
      await at.post({ entry_date }, '1100', '4200', amount)
      const one = await at.line('2026-03-02', amount)
      const two = await at.line('2026-03-02', amount)
      const found = (await value(at.db, 'select bank_line_matches($1)', one)) as unknown as Found
      const attempts = [at.match(one, found.entries[0]), at.match(two, found.entries[0])]
      // Two lines want the same journal line, and just one may have it.
      expect(await settled(attempts)).toEqual(['fulfilled', 'rejected'])

      const paid = await at.line('2026-03-02', -amount)
      const post = (account: unknown) => value(at.db, 'select post_bank_line($1, $2)', paid, account)
      await settled([post(rent), post(cash), post(rent)])
      // The entry brought the amount in and the payment takes it out once, whichever of the three
      // postings came first.
      expect(await at.balance('1100')).toBe(0)
      await settled([at.reopen(paid), at.reopen(paid)])
      // Only one of the two openings may reverse the posting; a second reversal would leave twice
      // the amount.
      expect(await at.balance('1100')).toBe(amount)
      // One of these was never matched, and opening it has to do no harm. Both must be open before
      // the next race for the same entry.
      await Promise.all([at.reopen(one), at.reopen(two)])
      const entry = await value(
        at.db,
        'select journal_entry_id from journal_lines where id = $1',
        found.entries[0]![0],
      )
      // Reversed while it is matched: one of both comes first, and a reversed entry is never matched.
      await settled([
        value(
          at.db,
          `select internal.reverse_entry(journal_entries, null) from journal_entries where id = $1`,
          entry,
        ),
        at.match(one, found.entries[0]),
      ])
      // In either order the line ends up open and the amount is gone from 1100.
      expect(await at.isReconciled(one)).toBe(false)
      expect(await at.balance('1100')).toBe(0)
      await value(at.db, 'delete from bank_transactions where not is_reconciled')
    }

    // Postings to the same accounts wait for each other, whichever account they name first.
    const fees: string[] = []
    // Starting at 10 keeps the day at two digits without padding.
    for (let day = 10; day < 20; day++) fees.push(await at.line(`2026-05-${day}`, -1))
    // The last two postings name 5300 and 1100 in opposite order. If accounts were locked in the
    // order given, two postings could each hold what the other needs, and a deadlock would fail
    // the whole `Promise.all`. For each fee, -1 + 1 - 0.5 + 0.5 leaves 1100 where it was.
    await Promise.all(
      fees.flatMap((fee) => [
        value(at.db, 'select post_bank_line($1, $2, null, 0, true)', fee, rent),
        at.post({ entry_date: '2026-05-01' }, '1100', '6200', 1),
        at.post({ entry_date: '2026-05-01' }, '5300', '1100', 0.5),
        at.post({ entry_date: '2026-05-01' }, '1100', '5300', 0.5),
      ]),
    )
    // The one that comes second is told that the settlement is there already, so neither is
    // rejected.
    expect(await settled([at.settle(100, 5, 'B'), at.settle(100, 5, 'B')])).toEqual([
      'fulfilled',
      'fulfilled',
    ])
    // 100 - 5, once; two settlements would make 190.
    expect(await at.balance('1100')).toBe(95)
    const file = JSON.stringify([{ row: 1, date: '2026-04-01', description: 'Fee', amount: -5 }])
    const take = () => value(at.db, 'select import_bank_statement($1, $2)', at.bank, file)
    await Promise.all([take(), take(), take()])
    // Three imports of one file at once may keep a single line. No other line in this test has the
    // amount -5.
    expect(await value(at.db, 'select count(*) from bank_transactions where amount = -5')).toBe(1)
  })
})
