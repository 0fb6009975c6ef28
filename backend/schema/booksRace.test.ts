/*
 * Lets eight callers run the same recurring journal at once and counts the entries that come of
 * it. In each round a new template, due today, is written directly to the database, and then one
 * client calls both functions that could post it. One entry and no error are expected every time.
 * It needs a server with several connections and is skipped without DATABASE_URL.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type Backend, clientFor, newTenant, startServerBackend } from '../testing'
import { insert, openBook } from './openSchema'

/** What only several connections can show. */
describe.runIf(process.env.DATABASE_URL)('at the same time', () => {
  let backend: Backend
  beforeAll(async () => {
    backend = await startServerBackend()
  })
  afterAll(() => backend.close())

  it('posts the rent once, whoever runs it', async () => {
    const { db } = backend.context
    const tenant = await newTenant(backend)
    const owner = await clientFor(backend, tenant.people.customer_admin)
    const book_id = await openBook(db, tenant.id)
    // Sorted by code, because the lines below pick by position: 1100 comes first and 6200 second.
    const { rows: accounts } = await db.query<{ id: string }>(
      "select id from accounts where book_id = $1 and account_code in ('1100', '6200') order by account_code",
      [book_id],
    )
    for (let round = 0; round < 5; round++) {
      const {
        rows: [day],
      } = await db.query<{ today: string }>('select internal.day_of(now())::text as today')
      const _seen = day!.today
      const id = await insert(db, 'recurring_journals', { book_id, name: 'Rent', next_run_date: _seen })
      await insert(db, 'recurring_journal_lines', {
        recurring_journal_id: id,
        account_id: accounts[1]!.id,
        debit: 5,
      })
      await insert(db, 'recurring_journal_lines', {
        recurring_journal_id: id,
        account_id: accounts[0]!.id,
        credit: 5,
      })
      // Four calls run whatever is due in the book and four name the journal, so both ways compete
      // with each other as well as with themselves.
      const answers = await Promise.all(
        Array.from({ length: 8 }, (_, at) =>
          at % 2
            ? owner.rpc('run_recurring_journal', { _id: id, _seen })
            : owner.rpc('fn_run_due_recurring_journals', { p_book_id: book_id }),
        ),
      )
      // Those who come too late have to get an ordinary answer, not an error.
      expect(answers.filter(({ error }) => error)).toEqual([])
      // Selects no columns, as only the number of rows matters.
      const { rows } = await db.query('select from journal_entries where source_id = $1', [id])
      expect(rows).toHaveLength(1)
    }
  })
})
