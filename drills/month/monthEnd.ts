/*
 * Ends the month in the books and then examines them. endMonth makes a bank statement out of the
 * recorded takings, imports it with the app's banking code, matches or posts its lines, hands in
 * the VAT return and closes the period, while books.post keeps the expected ledger in step.
 * expectNoFindings relies on that work, since it wants no bank line left open. readClosed takes a
 * picture of the closed month that can be compared with a later one.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { autoMapImportHeaders } from '@/catalogue/import/columns'
import {
  bankAccountsOf,
  bankLinesOf,
  figuresOf,
  importBankStatement,
  matchesOf,
  matchLine,
  matchLines,
  postBankTransaction,
  saveBankAccount,
} from '@/finance/banking/banking'
import { checkStatement, STATEMENT_FIELDS, statementLines } from '@/finance/banking/statementFile'
import { postingAccountsOf } from '@/finance/ledger/accounts'
import { parseCsv } from '@/shared/csv'
import { isByCard, takingsOf } from './books'
import type { Day } from './calendar'
import type { Company } from './company'
import { desk } from './desk'
import { cents, rand } from './money'
import type { Month } from './play'

/**
 * The processor's share of card takings: of 100000 cents it keeps 2500 and 97500 reach the bank.
 */
const FEE = 0.025

/** The bookkeeper takes the bank's statement to the books, hands the VAT return in and closes the month. */
export async function endMonth(
  company: Company,
  { books, offices }: Month,
  from: Day,
  to: Day,
): Promise<void> {
  const { bookkeeper, bookId, stores } = company
  // The banking calls below are given no client, so the desk has to be the bookkeeper's before the
  // first of them.
  desk.backendClient = bookkeeper
  const accounts = await postingAccountsOf(bookId).queryFn()
  // Ledger accounts are named by code here but posted by id; a code that the book lacks throws at
  // once.
  const account = (code: string) => accounts.find(({ account_code }) => account_code === code)!.id
  const values = { name: 'Cheque', account_number: '', bank_name: '', branch_code: '' }
  await saveBankAccount(bookId)({
    ...{ id: randomUUID(), isNew: true, seen: {} },
    values: { ...values, linked_gl_account_id: account('1100'), opening_balance: null },
    changes: { ...values, linked_gl_account_id: account('1100'), opening_balance: null },
  })
  const [bank] = await bankAccountsOf(bookId).queryFn()

  // What customers have paid by card and transfer comes store by store, less what the processor keeps.
  const settlements = [...Object.values(stores), null].flatMap((store) => {
    // The null at the end of the list stands for the office: it has no receipts of its own, and
    // its sums come from offices.atOffice.
    const own = books.receipts.filter((receipt) => receipt.store === store?.name)
    const { tenders } = takingsOf(own)
    // Tips aren't part of tenders.card, yet they reach the bank with the card money, so those from
    // card receipts are added.
    const tips = takingsOf(own.filter((receipt) => isByCard(receipt.tenders))).tips
    const [card, eft] = store
      ? [(tenders.card ?? 0) + tips, tenders.eft ?? 0]
      : [offices.atOffice.card, offices.atOffice.eft]
    // A sum of zero makes no line, as nothing would arrive at the bank.
    return [
      {
        text: `Cards ${store?.name ?? 'office'}`,
        gross: card,
        fee: Math.round(card * FEE),
        code: '1110',
        store,
      },
      { text: `Transfers ${store?.name ?? 'office'}`, gross: eft, fee: 0, code: '1150', store },
    ].filter(({ gross }) => gross > 0)
  })
  // Settlements arrive net of the fee on the last day. Their text has to be unique, because it is
  // how the loop below finds them again.
  const statement = [
    ...books.statement,
    ...settlements.map(({ text, gross, fee }) => ({ day: to, text, amount: gross - fee })),
  ]
  const text = [
    'Date,Details,Amount',
    ...statement.map(({ day, text, amount }) => [day, text, rand(amount)].join()),
  ]
  const file = parseCsv(text.join('\n'))
  const rows = await checkStatement(file, autoMapImportHeaders(file.headers, STATEMENT_FIELDS))
  const imported = await importBankStatement(bank!.id, statementLines(rows, file.separator), 0)
  expect(imported).toMatchObject({ imported: statement.length, standing: [] })

  // Asks anew on each call, so after matchLines the second call returns just the lines that are
  // still unreconciled.
  const readOpen = async () => {
    const { data } = await bankLinesOf(bank!.id)()
      .eq('is_reconciled', false)
      .order('transaction_date')
      .throwOnError()
    return data
  }
  await matchLines(bank!.id)(await readOpen())
  for (const line of await readOpen()) {
    // A line that isn't a settlement must already have its counterpart in the ledger. At least one
    // proposal is demanded and the first is taken; only settlements are posted anew.
    const settled = settlements.find(({ text }) => text === line.description)
    if (!settled) {
      const { entries } = await matchesOf(line.id).queryFn()
      expect(entries, `${line.transaction_date} ${line.description} ${line.amount}`).not.toEqual([])
      await matchLine({ id: line.id, entries: entries[0]! })
      continue
    }
    const { code, fee, gross, store } = settled
    await postBankTransaction({
      id: line.id,
      accountId: account(code),
      branchId: store?.branchId,
      fee: rand(fee),
    })
    // The legs cancel out: for a gross of 100000 they are 97500, 2500 and -100000. This empties
    // the clearing account by the full gross, fee included.
    books.post({ 1100: gross - fee, 5300: fee, [code]: -gross })
  }
  // The account was opened without a balance, so the statement's sum is the whole of it. Ledger
  // and reconciled must equal it too, which holds only if each line was settled once.
  const balance = rand(statement.reduce((sum, { amount }) => sum + amount, 0))
  expect(await figuresOf(bank!.id).queryFn()).toEqual({
    ...{
      balance,
      ledger: balance,
      lines: statement.length,
      reconciled: balance,
      unreconciled: 0,
      pending: 0,
    },
  })

  const id = randomUUID()
  // The id is made here so that creating, finalising and reading back name the same return.
  await bookkeeper
    .rpc('create_vat_return', { _id: id, _book_id: bookId, _from: from, _to: to })
    .throwOnError()
  await bookkeeper.rpc('finalise_vat_return', { _id: id }).throwOnError()
  const { data: handedIn } = await bookkeeper
    .from('vat_returns')
    .select('*')
    .eq('id', id)
    .single()
    .throwOnError()
  // Whoever isn't registered for VAT makes no supplies that a return would tell of.
  const { total, vat } = takingsOf(books.receipts.filter(({ store }) => company.vatRates[store] > 0))
  // VAT from receipts of registered stores, plus that on supplies which the books keep apart from
  // receipts.
  const output = vat + books.supplied.vat
  const input = books.accounts.get('1400') ?? 0
  // The total includes VAT, so a total of 11500 cents with 1500 of VAT gives 100 in field_5 and 15
  // in field_6.
  expect(handedIn).toMatchObject({
    status: 'finalised',
    field_5: rand(total + books.supplied.total - output),
    field_6: rand(output),
    field_13: rand(input),
    field_20: rand(output - input),
  })
  // VAT is rounded in many small sums, so 15 per cent of the whole may differ a little. A
  // precision of -2 on cents allows less than 50 of them.
  expect(cents(handedIn.field_1) * 0.15, 'VAT by its rate').toBeCloseTo(output, -2)

  // Closing comes last, after the postings and the return that belong to the month.
  const period = { book_id: bookId, name: 'The month', start_date: from, end_date: to, is_closed: true }
  await bookkeeper.from('fiscal_periods').insert(period).throwOnError()
}

/** The checks that the system makes of itself find nothing. */
export async function expectNoFindings(
  { bookkeeper, bookId, stores }: Company,
  from: Day,
  to: Day,
): Promise<void> {
  for (const { name, branchId, manager } of Object.values(stores)) {
    const { data } = await manager
      .client!.rpc('reconcile_daily_balance_range', { p_branch_id: branchId, p_days: 90 })
      .throwOnError()
    // Comparing the failing rows with an empty list, rather than a flag, makes a failure show
    // which days are wrong. The checks below do likewise.
    expect(
      data.filter(({ overall_ok }) => !overall_ok),
      name,
    ).toEqual([])
  }
  const { data: audit } = await bookkeeper.rpc('ledger_audit', { _book_id: bookId }).throwOnError()
  const { equations, unbalanced, orphaned, unposted } = audit as unknown as {
    equations: { key: string; is_equal: boolean }[]
    unbalanced: number
    orphaned: number
    unposted: number
  }
  expect({ unbalanced, orphaned, unposted, wrong: equations.filter(({ is_equal }) => !is_equal) }).toEqual({
    ...{ unbalanced: 0, orphaned: 0, unposted: 0, wrong: [] },
  })
  const period = { _book_id: bookId, _from: from, _to: to }
  const { data: tied } = await bookkeeper.rpc('pos_tie_out', period).throwOnError()
  expect(
    (tied as unknown as { days: { variance: number }[] }).days.filter(({ variance }) => variance !== 0),
  ).toEqual([])
  const { data: banked } = await bookkeeper.rpc('cash_banking_days', period).throwOnError()
  expect(
    (banked as unknown as { counted: number; banked: number }[]).filter((day) => day.counted !== day.banked),
  ).toEqual([])
  const { data: forensic } = await bookkeeper.rpc('forensic_figures', period).throwOnError()
  const figures = forensic as Record<string, number>
  // The last two hold the reply against itself: what was paid must equal what was sold, and
  // refunds what was returned.
  expect(figures).toMatchObject({
    ...{ vatMismatches: 0, subtotalMismatches: 0, unbalancedSales: 0, unpostedSales: 0, withoutNumber: 0 },
    ...{ totalPaid: figures.totalSales, refunds: figures.returned },
  })
  const { data: open } = await bookkeeper.rpc('unmatched_bank_lines', period).throwOnError()
  expect((open as unknown as { lines: object[] }).lines).toEqual([])
}

/**
 * Just the part of the reply that is read, with one balance per store under each account.
 */
interface Balances {
  accounts: { account_code: string; stores: { balance: number }[] }[]
}

/** All that was handed in and closed says the same for good, whatever becomes of its sales. */
export async function readClosed({ bookkeeper, bookId }: Company, from: Day, to: Day) {
  // The period bounds the balances and the figures, while handedIn holds the book's returns
  // whatever their dates.
  const period = { _book_id: bookId, _from: from, _to: to }
  const { data: balances } = await bookkeeper.rpc('ledger_balances', period).throwOnError()
  const { data: figures } = await bookkeeper.rpc('vat_return_figures', period).single().throwOnError()
  const { data: handedIn } = await bookkeeper
    .from('vat_returns')
    .select('*')
    .eq('book_id', bookId)
    .throwOnError()
  const { accounts } = balances as unknown as Balances
  return { accounts, figures, handedIn }
}
