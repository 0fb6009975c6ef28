import { expect, it } from 'vitest'
import { EMPTY_LINE, type JournalLine, linesSchema, totalsOf } from './journalLines'

const line = (debit: number | null, credit: number | null, account_id = 'a'): JournalLine => ({
  ...EMPTY_LINE,
  id: 'line',
  account_id,
  debit,
  credit,
})

it('adds up to the cent, whatever a computer makes of tenths', () => {
  expect(totalsOf([line(0.1, null), line(0.2, null), line(null, 0.3)])).toEqual({
    debit: 0.3,
    credit: 0.3,
    difference: 0,
  })
  expect(totalsOf([line(100, null), line(null, 99.99)]).difference).toBe(0.01)
})

it.each([
  ['no lines', [], 'A journal entry must have at least 2 lines'],
  ['a cent off', [line(100, null), line(null, 99.99)], 'Debits must equal credits'],
  ['both sides', [line(5, null), line(5, 10)], 'Cannot have both debit and credit'],
  ['no amount', [line(5, null), line(null, 5), line(null, null)], 'Must have a debit or credit amount'],
  ['no account', [line(5, null), line(null, 5, '')], 'Account is required'],
  ['below zero', [line(-5, null), line(null, -5)], 'Amounts cannot be negative'],
])('refuses %s', (_, lines, message) => {
  expect(linesSchema.safeParse(lines).error?.issues.map((issue) => issue.message)).toContain(message)
})
