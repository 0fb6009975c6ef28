/*
 * Writes journal entries and checks the VAT figures, returns and fiscal periods that are reckoned
 * from them. The first group gives each test a fresh book in one shared database, so entries on
 * the same dates do not mix. It covers the figures, the closing and reopening of a return, and
 * overlapping periods. The second group needs a database server, because it posts sales in open
 * transactions while a return or period is being made and shut.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Sql } from '../db/database'
import { type Backend, newTenant, startServerBackend } from '../testing'
import { insert, openBook, openSchema, value } from './openSchema'

type Line = [account: string, amount: number, taxCode?: string]
type Db = Awaited<ReturnType<typeof openSchema>>

/**
 * Writes the same entry as often as asked, one call for each generated row. Amounts are signed,
 * with debits positive and credits negative, and the lines of an entry add up to zero. A line
 * without a tax code loses that key in the JSON.
 */
const write = (db: Sql, book: string, entry_date: string, lines: Line[], times = 1) =>
  db.query('select internal.write_journal($1, $2, $3) from generate_series(1, $4)', [
    book,
    { entry_date },
    JSON.stringify(lines.map(([account, amount, tax_code]) => ({ account, amount, tax_code }))),
    times,
  ])

/**
 * Covers two months, with 30 April as the last day included.
 */
const MARCH = ['2026-03-01', '2026-04-30'] as const

describe('VAT returns and fiscal periods', () => {
  let db: Db
  let book: string
  beforeAll(async () => {
    db = await openSchema()
  })
  afterAll(() => db.close())
  beforeEach(async () => {
    book = await openBook(db, await insert(db, 'customers', { name: 'Karoo Coffee' }))
  })

  // Passing an id that exists creates the same return again, which the tests use to check that it
  // neither fails nor overlaps itself.
  const create = async (from: string, to: string, id = randomUUID()) => {
    await db.query('select create_vat_return($1, $2, $3, $4)', [id, book, from, to])
    return id
  }
  const finalise = (id: string) => db.query('select finalise_vat_return($1)', [id])
  const outputOf = (id: string) => value(db, 'select field_6 from vat_returns where id = $1', id)

  const sale: Line[] = [
    ['1010', 115],
    ['4100', -100, 'STD'],
    ['2200', -15, 'STD'],
  ]
  // Turns every sign and keeps accounts and codes, which makes an entry that undoes the given one.
  const back = (lines: Line[]) => lines.map(([account, amount, code]): Line => [account, -amount, code])

  // In the first case 1000 sales book 4.57 each, so the VAT is 4570, where 15% of 30430 would be
  // 4564.50. In the case of capital goods, the first entry books 165.01 on 1000 and 100: the
  // capital part is 15% of 1000, or 150, and the rest takes 15.01 with the odd cent. The second
  // entry has capital goods alone, so its 1.49 goes there whole, giving 151.49.
  it.each<[string, { lines: Line[]; times?: number }[], Record<string, number>]>([
    [
      'takes the VAT that was charged, not 15% of the sums',
      // prettier-ignore
      [
        {
          lines: [
            ['1010', 35],
            ['4100', -30.43, 'STD'],
            ['2200', -4.57, 'STD'],
          ],
          times: 1000,
        },
      ],
      { field_1: 30430, field_1a: 4570, field_6: 4570, field_20: 4570 },
    ],
    [
      'lowers the figures by what was taken back',
      [{ lines: sale, times: 3 }, { lines: back(sale) }],
      { field_1: 200, field_1a: 30, field_5: 200, field_20: 30 },
    ],
    [
      'keeps goods without VAT apart',
      // prettier-ignore
      [
        {
          lines: [
            ['1010', 397.5],
            ['4100', -330, 'STD'],
            ['4100', -18, 'ZER'],
            ['2200', -49.5, 'STD'],
          ],
        },
        {
          lines: [
            ['1010', 7],
            ['4200', -7, 'EXM'],
          ],
        },
      ],
      { field_1: 330, field_1a: 49.5, field_2: 18, field_3: 7, field_5: 355, field_6: 49.5 },
    ],
    [
      'reckons 15% where no VAT was booked, and rounds the sum',
      // prettier-ignore
      [
        {
          lines: [
            ['1010', 0.01],
            ['4100', -0.01, 'STD'],
          ],
          times: 3,
        },
        {
          lines: [
            ['5100', 200, 'INP'],
            ['1100', -200],
          ],
        },
      ],
      { field_1: 0.03, field_1a: 0, field_13: 30, field_15: 30, field_20: -30 },
    ],
    [
      'parts the input tax of capital goods from the rest',
      // prettier-ignore
      [
        {
          lines: [
            ['1180', 1000, 'CAP'],
            ['6800', 100, 'INP'],
            ['1400', 165.01],
            ['2100', -1265.01],
          ],
        },
        {
          lines: [
            ['1180', 10, 'CAP'],
            ['1400', 1.49],
            ['2100', -11.49],
          ],
        },
      ],
      { field_13: 166.5, field_14: 151.49, field_15: 15.01, field_6: 0, field_20: -166.5 },
    ],
    [
      'tells output from input by the VAT account where an entry has both',
      // prettier-ignore
      [
        {
          lines: [
            ['4100', -100, 'STD'],
            ['2200', -15],
            ['6800', 20, 'INP'],
            ['1400', 3],
            ['1100', 92],
          ],
        },
      ],
      { field_1: 100, field_1a: 15, field_15: 3, field_20: 12 },
    ],
    [
      'leaves out what has no tax code',
      [
        {
          lines: [
            ['2200', 50],
            ['1100', -50],
          ],
        },
      ],
      { field_6: 0, field_20: 0 },
    ],
  ])('%s', async (_rule, entries, figures) => {
    // The last day of the period, which must still count.
    for (const { lines, times } of entries) await write(db, book, '2026-04-30', lines, times)
    // One day past the period. If it were counted, field_1 and field_6 would be too high.
    await write(db, book, '2026-05-01', sale)
    const { rows } = await db.query('select * from vat_return_figures($1, $2, $3)', [book, ...MARCH])
    expect(rows[0]).toMatchObject(figures)
  })

  it('shows beside a return what moved on VAT accounts without a tax code', async () => {
    await write(db, book, '2026-03-25', [
      ['2200', 50],
      ['1100', -50],
    ])
    await write(db, book, '2026-03-25', sale)
    const { rows } = await db.query('select * from vat_outside_returns($1, $2, $3)', [book, ...MARCH])
    // The coded sale on the same account stays out of this list. The amount is credit less debit,
    // so the 50 debited appears as -50.
    expect(rows).toMatchObject([{ account: '2200 VAT output', amount: -50 }])
  })

  it('calculates a return when it is handed in, and again after it was reopened', async () => {
    const id = await create(...MARCH)
    await create(...MARCH, id)
    // Periods include their last day, so sharing 30 April alone is enough to be refused.
    await expect(create('2026-04-30', '2026-06-30')).rejects.toThrow('overlap the VAT return of 2026-03-01')
    await write(db, book, '2026-04-01', sale)
    await finalise(id)
    // The return is finalised by now, so this sale must not change it, and finalising once more
    // leaves the figure at 15.
    await write(db, book, '2026-04-01', sale)
    await finalise(id)
    expect(await outputOf(id)).toBe(15)
    await db.query('select reopen_vat_return($1)', [id])
    await write(db, book, '2026-04-01', sale)
    await finalise(id)
    // The first sale and the one written after reopening make 30. The sale written while the
    // return was shut is not among them.
    expect(await outputOf(id)).toBe(30)
    // That sale has moved on to the next period although it was dated 1 April, so its 15 turn up
    // here.
    expect(await outputOf(await create('2026-05-01', '2026-06-30'))).toBe(15)
    const { rows } = await db.query(
      `select action_type from audit_logs where record_id = $1 order by created_at`,
      [id],
    )
    // Repeating the creation or the finalising leaves no entry in the log, so only steps that
    // changed something are listed.
    expect(rows.map((row) => row.action_type)).toEqual(
      ['created', 'finalised', 'reopened', 'finalised'].map((step) => `finance.vat_return.${step}`),
    )
  })

  it('refuses a period that overlaps another, and counts the entries of each', async () => {
    const period = (start_date: string, end_date: string) =>
      insert(db, 'fiscal_periods', { book_id: book, name: start_date.slice(0, 4), start_date, end_date })
    await period('2026-03-01', '2027-02-28')
    await period('2027-03-01', '2028-02-29')
    // The new period shares just 28 February 2027 with the one named 2026, and the message names
    // that one.
    await expect(period('2027-02-28', '2027-12-31')).rejects.toThrow('overlap 2026')
    // Falls on the last day of the first period, so it counts under 2026 and not 2027.
    await write(db, book, '2027-02-28', sale)
    const { rows } = await db.query('select name, entries from fiscal_periods_with_entries($1)', [book])
    expect(rows).toEqual([
      { name: '2027', entries: 0 },
      { name: '2026', entries: 1 },
    ])
  })
})

// Only several connections can meet.
describe.runIf(process.env.DATABASE_URL)('postings under way', () => {
  let backend: Backend
  beforeAll(async () => {
    backend = await startServerBackend()
  })
  afterAll(() => backend.close())

  // Both statements that make something take id, book, start and end in the same order, so one
  // test body serves the return and the period.
  it.each([
    ['VAT return', 'select create_vat_return($1, $2, $3, $4)', 'select finalise_vat_return($1)'],
    [
      'fiscal period',
      `insert into fiscal_periods (id, book_id, start_date, end_date, name) values ($1, $2, $3, $4, 'FY')`,
      'update fiscal_periods set is_closed = true where id = $1',
    ],
  ])('are in a %s that is made and shut meanwhile, or on a later day', async (_what, make, shut) => {
    const { db } = backend.context
    const book = await openBook(db, (await newTenant(backend)).id)
    const id = randomUUID()
    const sell = (sql: Sql) =>
      write(sql, book, '2026-04-01', [
        ['1010', 115],
        ['4100', -100, 'STD'],
        ['2200', -15],
      ])
    /** Answers once the lines stand; the transaction stays open for a while. */
    const sellSlowly = () =>
      new Promise<{ ended: Promise<unknown> }>((resolve, reject) => {
        // The promise is handed over inside an object, since resolving with the promise itself
        // would make the caller wait for the transaction to end. By then ended is set, because the
        // callback has already awaited the sale.
        const ended = db.transaction(async (sql) => {
          await sell(sql)
          resolve({ ended })
          await sql.query('select pg_sleep(0.5)')
        })
        // A sale that fails before its lines stand rejects the outer promise. After that promise
        // has resolved, this does nothing, and the failure reaches the test through ended.
        ended.catch(reject)
      })
    const vatOf = (from: string, to: string) =>
      value(db, 'select field_6 from vat_return_figures($1, $2, $3)', book, from, to)

    // One sale is still uncommitted while the return or period is made, and the next one while it
    // is shut.
    const first = await sellSlowly()
    await db.query(make, [id, book, ...MARCH])
    const second = await sellSlowly()
    // Reads the figure as soon as shutting has finished. The third sale runs at the same time and
    // may land on either side, so the test compares with this figure and not with a fixed number.
    const atClose = db.query(shut, [id]).then(() => vatOf(...MARCH))
    await Promise.all([first.ended, second.ended, sell(db), atClose])
    await sell(db)
    // The fourth sale came after the close, so the figure of the shut months must be what it was
    // then.
    expect(await vatOf(...MARCH)).toBe(await atClose)
    // Four sales of 15 VAT each make 60. Reaching one day further shows that what missed the shut
    // months was moved to 1 May and not lost.
    expect(await vatOf('2026-03-01', '2026-05-01')).toBe(60)
    const { rows } = await db.query('select field_6 from vat_returns where id = $1', [id])
    // For the fiscal period there is no such return and the loop has no rows. For the VAT return,
    // the stored figure must equal the one read at the close.
    for (const { field_6 } of rows) expect(field_6).toBe(await atClose)
  })
})
