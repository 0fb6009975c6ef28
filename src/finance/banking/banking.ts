/*
 * Holds the calls, types and schemas behind the banking screens. Reads are objects with a queryKey
 * and a queryFn, and the key starts with the name of a table, so a write can refresh whatever
 * hangs on that table. Matching, posting, reopening and importing are each one call of a database
 * function, while accounts and rules are saved as plain rows. Requests made here end in
 * throwOnError, so a refusal reaches the caller as an exception and not as an empty answer. Acts
 * on many marked lines go through inParts.
 */
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { deleteRow, reachedRow, saveRow, updateExpected } from '@/core/writes'
import { TENDERS, type TenderName } from '@/shared/tenders'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { Account } from '../ledger/accounts'
import type { StatementLine } from './statementFile'

/**
 * Inactive accounts are left out. The queryFn needs no arguments, so it can also be called without
 * a query client.
 */
export const bankAccountsOf = (bookId: string) => ({
  queryKey: ['bank_accounts', 'active', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('bank_accounts')
      .select('id, name, bank_name, account_number, branch_code, linked_gl_account_id, opening_balance')
      .eq('book_id', bookId)
      .eq('is_active', true)
      .order('name')
      .throwOnError()
    return data
  },
})
/**
 * Derived from the columns selected above: a column added there shows up here without further
 * work.
 */
export type BankAccount = Awaited<ReturnType<ReturnType<typeof bankAccountsOf>['queryFn']>>[number]

/** Where processors pay out what they took of a store's guests, less their fee. */
export const isClearing = (account: Account | undefined) => /^11[1-6]0$/.test(account?.account_code ?? '')

/**
 * Mixes counts and money. In the test, lines is the count 2, while reconciled is the sum 200 of
 * 1000 and -800.
 */
export interface BankFigures {
  balance: number
  /** Null while no account of the ledger is linked. */
  ledger: number | null
  /**
   * Zero makes the import ask for an opening balance, unless the file gives one.
   */
  lines: number
  reconciled: number
  unreconciled: number
  pending: number
}

/**
 * The key starts with bank_transactions, so the figures are fetched anew after an import or a
 * posting.
 */
export const figuresOf = (bankAccountId: string) => ({
  queryKey: ['bank_transactions', 'figures', bankAccountId],
  async queryFn() {
    const { data } = await backendClient
      .rpc('bank_account_figures', { _bank_account_id: bankAccountId })
      .throwOnError()
    // The cast tells the compiler the shape of the answer; nothing checks it at run time.
    return data as unknown as BankFigures
  },
})

/**
 * Returns a function that builds the request without sending it, so the caller can add order and
 * filters before awaiting it.
 */
export const bankLinesOf = (bankAccountId: string) => () =>
  backendClient
    .from('bank_transactions')
    .select(
      'id, transaction_date, description, reference, amount, is_reconciled, suggested_gl_account_id, matched_journal_entry_id',
    )
    .eq('bank_account_id', bankAccountId)
export type BankLine = RowOf<ReturnType<typeof bankLinesOf>>

/** What a posting or a match changes on the screen. */
export const AFTER_POSTING = ['bank_transactions', 'journal_entries', 'accounts']

/**
 * The id is that of a line of the ledger and entry_id that of its entry. Matching works with the
 * lines' ids.
 */
export interface UnmatchedLine {
  id: string
  entry_id: string
  entry_number: string
  entry_date: string
  description: string | null
  branch: string | null
  /**
   * Signed the way the bank's amount is, since the sum of the chosen ones is compared with it
   * directly.
   */
  amount: number
}

/**
 * What waits on one clearing account for one store. The same account can appear once per store, so
 * account and store together tell two of them apart.
 */
export interface Clearing {
  account_id: string
  branch_id: string | null
  open: number
  /** What the line's amount settles of it, the processor's fee included. */
  gross: number
}

/**
 * An inner list of entries is one suggestion: [['a'], ['b', 'c']] means a alone, or b and c
 * together.
 */
export interface LineMatches {
  /** Lines of the ledger that come to the amount, the likeliest first. */
  entries: string[][]
  /**
   * What the user can tick. The ids of the suggestions are looked up in here.
   */
  unmatched: UnmatchedLine[]
  clearing: Clearing[]
}

export const matchesOf = (lineId: string) => ({
  queryKey: ['bank_transactions', 'matches', lineId],
  async queryFn() {
    const { data } = await backendClient
      .rpc('bank_line_matches', { _bank_transaction_id: lineId })
      .throwOnError()
    return data as unknown as LineMatches
  },
})

/** The entries that a reconciled line stands for. */
export const entriesOfLine = (lineId: string) => ({
  queryKey: ['journal_entries', 'of-bank-line', lineId],
  // Starts from the lines of the ledger that carry the bank line's id, so an entry shows just its
  // part in this line, and one bank line can have several.
  async queryFn() {
    const { data } = await backendClient
      .from('journal_lines')
      .select('id, debit, credit, entry:journal_entries(id, entry_number, entry_date, description)')
      .eq('bank_transaction_id', lineId)
      .throwOnError()
    return data
  },
})

/**
 * Takes ids of ledger lines, despite the name entries. An empty list is what a bank line of zero
 * is marked with.
 */
export async function matchLine({ id, entries }: { id: string; entries: string[] }) {
  await backendClient
    .rpc('match_bank_line', { _bank_transaction_id: id, _journal_lines: entries })
    .throwOnError()
}

export interface LinePosting {
  id: string
  accountId: string
  branchId?: string | null
  fee?: number
  /** The books have the amount already, and whoever posts has seen that it is another one. */
  insist?: boolean
}

/** Returns the day of the entry: the line's own may be closed. */
export async function postBankTransaction({ id, accountId, branchId, fee = 0, insist }: LinePosting) {
  // The Select stands for "No store" with an empty string, which ?? would let through as an id; ||
  // turns it into null. Insist is false unless the caller says otherwise.
  const { data } = await backendClient
    .rpc('post_bank_line', {
      _bank_transaction_id: id,
      _account_id: accountId,
      _branch_id: branchId || null,
      _fee: fee,
      _insist: insist ?? false,
    })
    .throwOnError()
  return (data as { entry_date: string }).entry_date
}

/**
 * Asks for no more than the id, so a whole BankLine can be handed over as it is.
 */
export async function reopenLine({ id }: Pick<BankLine, 'id'>) {
  await backendClient.rpc('reopen_bank_line', { _bank_transaction_id: id }).throwOnError()
}

/**
 * Standing holds row numbers, not ids, so the caller can point at the lines it sent.
 */
export interface ImportedStatement {
  imported: number
  suggested: number
  /** The rows of the file that stand already. */
  standing: number[]
}

/**
 * Sends the lines in one request. A null opening balance means that neither the file nor the user
 * gave one.
 */
export async function importBankStatement(
  bankAccountId: string,
  lines: readonly StatementLine[],
  openingBalance: number | null,
) {
  const { data } = await backendClient
    .rpc('import_bank_statement', {
      _bank_account_id: bankAccountId,
      _lines: lines as unknown as Json,
      _opening_balance: openingBalance,
    })
    .throwOnError()
  return data as unknown as ImportedStatement
}

/**
 * Nothing but the name has to be filled in; the other texts may stay empty and the opening balance
 * may be null.
 */
export const bankAccountSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Name the account')),
  account_number: z.string(),
  bank_name: z.string(),
  branch_code: z.string(),
  linked_gl_account_id: z.string(),
  opening_balance: z.nullable(z.number()),
})

/**
 * The changes hold the fields that were touched. So 0 is put in for an emptied opening balance,
 * while an untouched one is left out of the update and isn't overwritten.
 */
export const saveBankAccount =
  (bookId: string) =>
  ({ changes, ...change }: RecordChange<z.output<typeof bankAccountSchema>>) =>
    saveRow('bank_accounts', { book_id: bookId })({
      ...change,
      changes:
        'opening_balance' in changes
          ? { ...changes, opening_balance: changes.opening_balance ?? 0 }
          : changes,
    })

/**
 * Rules of equal priority are listed by when they were created, which keeps their order steady.
 */
export const rulesOf = (bookId: string) => ({
  queryKey: ['bank_rules', 'all', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('bank_rules')
      .select()
      .eq('book_id', bookId)
      .order('priority')
      .order('created_at')
      .throwOnError()
    return data
  },
})
export type BankRule = Awaited<ReturnType<ReturnType<typeof rulesOf>['queryFn']>>[number]

/**
 * The values have to stay the same as those of the enum in bankRuleSchema, or the form offers a
 * choice that it then refuses.
 */
export const MATCH_TYPES = [
  { value: 'contains', label: 'Contains' },
  { value: 'starts_with', label: 'Starts with' },
  { value: 'equals', label: 'Equals' },
] as const

export const bankRuleSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Name the rule')),
  match_type: z.enum(['contains', 'starts_with', 'equals']),
  priority: z.nullable(z.number()),
  // Blanks are part of what is looked for.
  match_value: z.string().check(z.minLength(1, 'Enter what the bank writes')),
  gl_account_id: z.string().check(z.minLength(1, 'Choose an account')),
})

const DEFAULT_PRIORITY = 100

/**
 * The priority is taken from the values and not from the changes, so it is written even if nobody
 * touched the field. Because of ||, an empty field and a 0 both become 100; a 5 stays 5.
 */
export const createBankRule =
  (bookId: string) =>
  ({ changes, values, ...change }: RecordChange<z.output<typeof bankRuleSchema>>) =>
    saveRow('bank_rules', { book_id: bookId })({
      ...change,
      changes: { ...changes, priority: values.priority || DEFAULT_PRIORITY },
    })

/**
 * Hands over the state that the screen showed along with its opposite.
 */
export const switchRule = ({ id, is_active }: BankRule) =>
  updateExpected('bank_rules', id, { is_active }, { is_active: !is_active })

export const deleteRule = ({ id }: BankRule) => deleteRow('bank_rules', id)

export async function reapplyBankRules(bankAccountId: string) {
  const { data } = await backendClient
    .rpc('reapply_bank_rules', { _bank_account_id: bankAccountId })
    .throwOnError()
  return data
}

/** Whose money somebody else pays out later. */
const SETTLED = {
  card: 'Card',
  yoco: 'Yoco',
  zapper: 'Zapper',
  snapscan: 'SnapScan',
  eft: 'EFT',
  voucher: 'Voucher',
} satisfies Partial<Record<TenderName, string>>

/**
 * The value is the tender's key, which is what gets sent; the label adds the account from TENDERS.
 */
export const SETTLED_TENDERS = Object.entries(SETTLED).map(([value, name]) => ({
  value,
  label: `${name} (${TENDERS[value as TenderName].account})`,
}))

/**
 * The gross has to be above 0. The fee may be 0 or left empty, and an empty one is sent as 0.
 */
export const settlementSchema = z.object({
  bank_account_id: z.string().check(z.minLength(1, 'Choose the account that was paid')),
  branch_id: z.string(),
  tender: z.string(),
  day: z.string().check(z.minLength(1, 'Enter the day')),
  gross: z.number('Enter gross amount').check(z.positive('Enter gross amount')),
  fee: z.nullable(z.number().check(z.nonnegative('A fee is never below R0'))),
  reference: z.string().check(z.trim(), z.minLength(1, 'Enter settlement reference')),
})

/**
 * Insist is an argument of its own because it is no field of the form: it comes from the answer to
 * a question after a first refusal. The entry_id can be null, so already_posted is what to go by.
 */
export async function recordMerchantSettlement(
  { values }: Pick<RecordChange<z.output<typeof settlementSchema>>, 'values'>,
  insist = false,
) {
  const { data } = await backendClient
    .rpc('record_merchant_settlement', {
      _bank_account_id: values.bank_account_id,
      _tender: values.tender,
      _gross: values.gross,
      _fee: values.fee ?? 0,
      _reference: values.reference,
      _day: values.day,
      _branch_id: values.branch_id || null,
      _insist: insist,
    })
    .throwOnError()
  return data as { entry_id: string | null; already_posted: boolean }
}

/** A request stays short enough to be answered, however many lines are marked. */
const LINES_AT_ONCE = 100

/**
 * Goes by the lines as the screen has them, which may be older than the database.
 */
export const pendingOf = (lines: readonly BankLine[]) => lines.filter(({ is_reconciled }) => !is_reconciled)

/**
 * Sends the pending ids part by part and adds up the results: 250 lines go as 100, 100 and 50. A
 * part waits for the one before it. If one fails, the error ends the run, and what the earlier
 * parts did remains. With nothing pending no request is made and the result is 0.
 */
async function inParts(lines: readonly BankLine[], act: (ids: string[]) => Promise<number>): Promise<number> {
  const ids = pendingOf(lines).map(({ id }) => id)
  let count = 0
  for (let start = 0; start < ids.length; start += LINES_AT_ONCE) {
    count += await act(ids.slice(start, start + LINES_AT_ONCE))
  }
  return count
}

/** Matches those lines of which there is no doubt. */
export const matchLines = (bankAccountId: string) => (lines: readonly BankLine[]) =>
  inParts(lines, async (ids) => {
    // The answer is the number of lines matched, which can be lower than the number sent.
    const { data } = await backendClient
      .rpc('match_bank_lines', { _bank_account_id: bankAccountId, _bank_transactions: ids })
      .throwOnError()
    return data
  })

/** Those of a wrong file. What is reconciled stays. */
export const deleteLines = (lines: readonly BankLine[]) =>
  inParts(lines, async (ids) => {
    // The select makes the delete answer with the rows it removed, and the count comes from those.
    // In the test two ids are sent and 1 comes back, as one line had been reconciled since it was
    // read.
    const { data } = await backendClient
      .from('bank_transactions')
      .delete()
      .in('id', ids)
      .select('id')
      .throwOnError()
    reachedRow(data)
    return data.length
  })
