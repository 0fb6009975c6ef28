/*
 * Takes one statement through the banking calls against a started test backend. A journal is
 * written first, so that the deposit has something to match; then the file is imported twice, one
 * line is posted, one matched, reopened and matched again, and one deleted. The steps build on
 * each other, and the figures at the end hold for this order.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { openBook } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { autoMapImportHeaders } from '../../catalogue/import/columns'
import { parseCsv } from '../../shared/csv'
import { chartOf } from '../ledger/accounts'
import {
  bankAccountsOf,
  bankLinesOf,
  createBankRule,
  deleteLines,
  entriesOfLine,
  figuresOf,
  importBankStatement,
  matchesOf,
  matchLine,
  matchLines,
  postBankTransaction,
  reopenLine,
  saveBankAccount,
} from './banking'
import { checkStatement, STATEMENT_FIELDS, statementLines } from './statementFile'

/**
 * vi.mock is moved above the imports, so its factory can use nothing but what vi.hoisted made
 * earlier. The client is filled in once the tenant exists.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

/**
 * Semicolons, a space for thousands, decimal commas and two amount columns: 800,00 under Debit has
 * to become -800. The header is row 1, so the lines are rows 2 to 4.
 */
const STATEMENT = `Date;Details;Debit;Credit
05/03/2026;Cash deposit;;1 000,00
05/03/2026;Eskom prepaid;800,00;
06/03/2026;Wrong file;5,00;`

it('takes a statement from its file to the books, where a day end was first', async () => {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  const book = await openBook(backend.context.db, tenant.id)
  // The cash was booked on the 4th, a day before the bank's line.
  await backend.context.db.query('select internal.write_journal($1, $2, $3)', [
    book,
    { entry_date: '2026-03-04', description: 'Cash banking', source_module: 'cash_banking', source_id: 'A' },
    [
      { account: '1100', amount: 1000 },
      { account: '1010', amount: -1000 },
    ],
  ])
  const accounts = await chartOf(book).queryFn()
  const account = (code: string) => accounts.find(({ account_code }) => account_code === code)!.id
  // Mimics what a record form hands over for a new row, where all values count as changes.
  const change = <Values extends object>(values: Values) => ({
    ...{ id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} },
  })
  await saveBankAccount(book)(
    change({
      ...{ name: 'Cheque', account_number: '', bank_name: '', branch_code: '' },
      ...{ linked_gl_account_id: account('1100'), opening_balance: null },
    }),
  )
  await createBankRule(book)(
    change({
      ...{ name: 'Power', match_type: 'contains' as const, match_value: 'eskom' },
      ...{ priority: null, gl_account_id: account('6300') },
    }),
  )
  const [bank] = await bankAccountsOf(book).queryFn()

  const file = parseCsv(STATEMENT)
  const rows = await checkStatement(file, autoMapImportHeaders(file.headers, STATEMENT_FIELDS))
  // A function, because the same lines are sent twice; the second time all three must be found
  // standing.
  const sent = () => importBankStatement(bank!.id, statementLines(rows, file.separator), 500)
  expect(await sent()).toEqual({ imported: 3, suggested: 1, standing: [] })
  expect(await sent()).toEqual({ imported: 0, suggested: 0, standing: [2, 3, 4] })

  const read = async () => {
    const { data } = await bankLinesOf(bank!.id)().order('transaction_date').order('amount').throwOnError()
    return data
  }
  // Sorted by day and then amount: -800 and 1000 on the 5th, then -5 on the 6th.
  const [power, deposit, wrong] = await read()
  await postBankTransaction({ id: power!.id, accountId: power!.suggested_gl_account_id! })
  const { entries } = await matchesOf(deposit!.id).queryFn()
  await matchLine({ id: deposit!.id, entries: entries[0]! })
  expect(await entriesOfLine(deposit!.id).queryFn()).toMatchObject([
    { entry: { description: 'Cash banking' } },
  ])
  await reopenLine(deposit!)
  expect(await matchLines(bank!.id)([deposit!])).toBe(1)

  // What has been reconciled meanwhile stays, whatever the screen still shows.
  expect(await deleteLines([deposit!, wrong!])).toBe(1)
  // Balance: 500 + 1000 - 800 = 700. Ledger: 1000 - 800 = 200.
  expect(await figuresOf(bank!.id).queryFn()).toEqual({
    ...{ balance: 700, ledger: 200, lines: 2, reconciled: 200, unreconciled: 0, pending: 0 },
  })
})
