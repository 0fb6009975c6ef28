/*
 * Looks at two duties of an accounting book: posting recurring journals when they fall due, and
 * holding the right stores. The database is shared, but each test starts with a new company and a
 * new book, and the helpers read `tenant` and `book` when they are called. The journal tests set a
 * template's next date, run it alone or with all that is due, and read back the entries, the
 * balance and the date that follows. The store tests add books of different scope and see which
 * stores move.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openBook, openSchema, value } from './openSchema'

let db: Database
let tenant: string
let book: string

beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())
beforeEach(async () => {
  tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
  book = await openBook(db, tenant)
})

describe('a recurring journal', () => {
  it('keeps its day of the month through shorter months', async () => {
    // Each date found becomes the start of the next step, while the day of the month is always
    // taken from the first date. Without that, 31 January would go to 28 February and then stay on
    // the 28th. The start itself is left out of the answer.
    const runs = async (frequency: string, from: string, count: number) => {
      const days = [from]
      while (days.length <= count) {
        const next = value(
          db,
          'select internal.next_run($1, $2, $3)::text',
          frequency,
          days.at(-1),
          Number(from.slice(-2)),
        )
        days.push((await next) as string)
      }
      return days.slice(1)
    }
    expect(await runs('monthly', '2027-01-31', 3)).toEqual(['2027-02-28', '2027-03-31', '2027-04-30'])
    expect(await runs('monthly', '2027-12-15', 1)).toEqual(['2028-01-15'])
    expect(await runs('quarterly', '2026-11-30', 2)).toEqual(['2027-02-28', '2027-05-30'])
    // The 29th falls back to the 28th for three years and returns in 2032, a leap year.
    expect(await runs('annually', '2028-02-29', 4)).toEqual([
      '2029-02-28',
      '2030-02-28',
      '2031-02-28',
      '2032-02-29',
    ])
    // Seven days on, whatever day of the month is passed along.
    expect(await runs('weekly', '2026-12-28', 1)).toEqual(['2027-01-04'])
  })

  const account = (code: string) =>
    value(db, 'select id from accounts where book_id = $1 and account_code = $2', book, code)

  // The debit is fixed at 12 000, so any other `credit` gives a template that doesn't balance.
  // `more` is spread last and can override the columns before it.
  async function newTemplate(next_run_date: unknown, credit = 12_000, more = {}) {
    const id = await insert(db, 'recurring_journals', { book_id: book, name: 'Rent', next_run_date, ...more })
    for (const line of [
      { account_id: await account('6200'), debit: 12_000 },
      { account_id: await account('1100'), credit },
    ]) {
      await insert(db, 'recurring_journal_lines', { recurring_journal_id: id, ...line })
    }
    return id
  }
  const runDue = () => value(db, 'select fn_run_due_recurring_journals($1)', book)
  // `seen` is the run date that the caller had in view. Once the journal has been posted for that
  // day, a call with the same date returns null instead of posting again.
  const run = (id: string, seen: unknown) => value(db, 'select run_recurring_journal($1, $2)', id, seen)
  const rent = () =>
    value(db, "select balance from accounts where book_id = $1 and account_code = '6200'", book)
  const nextRun = (id: string) =>
    value(db, 'select next_run_date::text from recurring_journals where id = $1', id)
  // Asks the database for the day, since the machine that runs the tests may be in another time
  // zone.
  const today = () => value(db, 'select internal.day_of(now())::text')

  it('is posted once for a day, whoever runs it first', async () => {
    const due = await today()
    const id = await newTemplate(due)
    expect(await run(id, due)).toBeTruthy()
    expect(await run(id, due)).toBeNull()
    expect(await runDue()).toEqual({ created: 0, skipped_unbalanced: 0 })
    expect(await rent()).toBe(12_000)
    // The date is right and the lines balance, so being switched off is the only reason to refuse.
    await expect(run(await newTemplate(due, 12_000, { is_active: false }), due)).rejects.toThrow(
      'switched off',
    )
  })

  it('books what is due on its day and leaves what doesn’t balance', async () => {
    const id = await newTemplate('2026-10-31')
    // One cent short. It is counted as skipped and keeps its date, so it stays due until somebody
    // corrects it.
    const wrong = await newTemplate('2026-10-31', 11_999.99)
    // Far in the future, so it must appear in neither of the two counts.
    await newTemplate('2999-01-01')
    expect(await runDue()).toEqual({ created: 1, skipped_unbalanced: 1 })
    expect([await nextRun(id), await nextRun(wrong)]).toEqual(['2026-11-30', '2026-10-31'])
    // The entry carries the day on which it was due.
    expect(await value(db, 'select entry_date::text from journal_entries where source_id = $1', id)).toBe(
      '2026-10-31',
    )
    await runDue()
    // The second call books the November run, which makes 2 x 12 000. The next date goes from 30
    // November to 31 December, so the 31st was not lost in the shorter month.
    expect([await nextRun(id), await rent()]).toEqual(['2026-12-31', 24_000])
  })
})

describe('the stores of a book', () => {
  const newStore = (more = {}) =>
    insert(db, 'branches', { customer_id: tenant, name: 'Store', code: randomUUID().slice(0, 8), ...more })
  const bookOf = (store: string) => value(db, 'select book_id from branches where id = $1', store)
  // A new book takes its stores in the second step, so the insert alone is not what these tests
  // rely on.
  const newBook = async (more: object) => {
    const id = await insert(db, 'accounting_books', { customer_id: tenant, name: 'New', ...more })
    await db.query('select internal.link_stores($1)', [id])
    return id
  }

  it('are those that a new one is for', async () => {
    const franchisee_id = await insert(db, 'franchisees', { customer_id: tenant, name: 'Botha' })
    const own = await newStore({ book_id: book })
    const loose = await newStore()
    const franchised = await newStore({ franchisee_id, book_id: book })
    // A book for the whole company takes only the store that had none; the other two keep the book
    // they were given.
    const ofCompany = await newBook({ scope_type: 'customer' })
    expect([await bookOf(own), await bookOf(loose), await bookOf(franchised)]).toEqual([
      book,
      ofCompany,
      book,
    ])
    // A narrower book does take stores from another: the franchisee's book gets his store and the
    // branch's book its own, while the loose one stays with the company.
    const ofFranchisee = await newBook({ scope_type: 'franchisee', franchisee_id })
    const ofStore = await newBook({ scope_type: 'branch', branch_id: own })
    expect([await bookOf(own), await bookOf(loose), await bookOf(franchised)]).toEqual([
      ofStore,
      ofCompany,
      ofFranchisee,
    ])
  })

  it('are linked by hand only while they have none', async () => {
    const link = (store: string, to = book) => db.query('select link_store($1, $2)', [to, store])
    const loose = await newStore()
    // This store has no book yet, but it belongs to another company, and that alone has to stop
    // the link.
    const elsewhere = await newStore({ customer_id: await insert(db, 'customers', { name: 'Padstal' }) })
    await link(loose)
    // Linking a store to the book that it already has is accepted as a repeat.
    await link(loose)
    expect(await bookOf(loose)).toBe(book)
    // The store's own book takes it over, and linking by hand cannot bring it back.
    await newBook({ scope_type: 'branch', branch_id: loose })
    await expect(link(loose)).rejects.toThrow('another book')
    await expect(link(elsewhere)).rejects.toThrow('another book')
  })
})
