import type { AskCall } from '../runtime/define'
import type { Findings } from './findings'

type Look = AskCall<unknown>['read']

/** A larger book takes longer than a till may wait. Its own ledger audit adds it up. */
const MOST_ENTRIES = 20_000
/** With hundreds of companies the rest has its turn in a later run. */
const TIME_MS = 15_000

const NAME = 'Accounts hold what their entries come to'
const FIX = 'Balances worked out anew from the posted entries'

interface Book {
  id: string
  name: string
}

/** The only sums of other companies that the robot puts right: they follow from the entries alone. */
export async function addUpBooks(
  findings: Findings,
  read: Look,
  { mayFix }: { mayFix: boolean },
): Promise<void> {
  const until = Date.now() + TIME_MS
  const books = await read<Book & { isLarge: boolean }>(
    `select id, name, (
       select count(*) from (select from journal_entries where book_id = book.id limit ${MOST_ENTRIES}) as entry
     ) = ${MOST_ENTRIES} as "isLarge"
     from accounting_books as book order by random()`,
  )
  const wrong: Book[] = []
  let left = 0
  for (const book of books) {
    if (book.isLarge || Date.now() > until) left++
    else if (await isWrong(read, book)) wrong.push(book)
  }
  const named = (list: Book[]) => (list.length ? list.map(({ name }) => name).join(', ') : 'none')
  if (left > 0) {
    const looked = `${books.length - left} of ${books.length} books`
    findings.warn('finance', 'All books were added up', `${books.length} books`, looked)
  }
  if (!wrong.length || !mayFix) {
    const proposedFix = 'Rebuild the balances in the ledger audit of the book'
    findings.add('finance', NAME, 'none', named(wrong), { severity: 'high', proposedFix })
    return
  }
  const still: Book[] = []
  for (const book of wrong) {
    await read('select rebuild_account_balances($1)', [book.id])
    if (await isWrong(read, book)) still.push(book)
  }
  findings.fixed('finance', NAME, named(wrong), FIX, named(still))
}

async function isWrong(read: Look, { id }: Book): Promise<boolean> {
  const rows = await read(
    `select from accounts
     where book_id = $1 and balance <> coalesce((
       select sum(case when account_type in ('asset', 'expense') then debit - credit else credit - debit end)
       from journal_lines join journal_entries as entry on entry.id = journal_entry_id
       where account_id = accounts.id and balances_applied), 0)
     limit 1`,
    [id],
  )
  return rows.length > 0
}
