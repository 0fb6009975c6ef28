import { describe, expect, it } from 'vitest'
import { varianceOf } from '../budgets/budgets'
import { weeksOf } from './CashFlowForecastReport'
import { lastMonths } from './DimensionalPlReport'
import {
  balanceSheet,
  columnsOf,
  incomeStatement,
  type Ledger,
  type LedgerAccount,
  type StatementLine,
  trialBalance,
  trialBalanceFile,
} from './statements'

/** Debits above zero, for Paarl, Worcester and no store. */
function account(code: string, account_type: string, balances: number[], moved = balances): LedgerAccount {
  const stores = ['paarl', 'worcester', null].flatMap((branch_id, place) =>
    balances[place] ? [{ branch_id, balance: balances[place], moved: moved[place]! }] : [],
  )
  return { id: code, account_code: code, name: `Account ${code}`, account_type, sub_type: null, stores }
}

const ledger: Ledger = {
  from: '2026-03-01',
  to: '2026-12-31',
  year_start: '2026-03-01',
  stores: [
    { id: 'paarl', name: 'Paarl' },
    { id: 'worcester', name: 'Worcester' },
  ],
  accounts: [
    { ...account('1000', 'asset', []), sub_type: 'header' },
    account('1100', 'asset', [1150.1, 230.2, -50]),
    account('2200', 'liability', [-150.1, -30.2, 0]),
    { ...account('3200', 'equity', [-100, 0, 0], [0, 0, 0]), id: null },
    account('4100', 'revenue', [-900, -200, 0], [-400, -200, 0]),
    account('6200', 'expense', [0, 0, 50]),
  ],
}

const amounts = (lines: StatementLine[], label: string) => lines.find((line) => line.label === label)?.amounts

describe('a book that is split by store', () => {
  const columns = columnsOf(ledger, 'split', null)
  const drawn = { ledger, columns }

  it('has a column for each store, one for what names none, and all together', () => {
    expect(columns.map(({ label }) => label)).toEqual(['Paarl', 'Worcester', 'Unallocated', 'Combined'])
    const named = { ...ledger, accounts: ledger.accounts.slice(0, 1) }
    expect(columnsOf(named, 'split', null).map(({ label }) => label)).toEqual([
      'Paarl',
      'Worcester',
      'Combined',
    ])
    expect(columnsOf(ledger, 'single', 'worcester').map(({ label }) => label)).toEqual(['Worcester'])
    expect(columnsOf(ledger, 'single', 'gone').map(({ label }) => label)).toEqual(['Combined'])
  })

  it('balances in each column', () => {
    const sheet = balanceSheet(drawn)
    expect(amounts(sheet, 'Total Assets')).toEqual([1150.1, 230.2, -50, 1330.3])
    expect(amounts(sheet, 'Total Liabilities & Equity')).toEqual([1150.1, 230.2, -50, 1330.3])
    expect(amounts(sheet, 'Profit of This Year')).toEqual([900, 200, -50, 1050])
    const trial = trialBalance(drawn)
    expect(amounts(trial, 'Total Debits')).toEqual([1150.1, 230.2, 50, 1380.3])
    expect(amounts(trial, 'Total Credits')).toEqual([1150.1, 230.2, 50, 1380.3])
  })

  it('has earned what moved in the period, and not what stands there', () => {
    const income = incomeStatement(drawn)
    expect(amounts(income, 'Revenue')).toEqual([400, 200, 0, 600])
    expect(amounts(income, 'Net Income')).toEqual([400, 200, -50, 550])
  })

  it('is written to a file without its headings', () => {
    expect(trialBalanceFile(drawn).slice(0, 3)).toEqual([
      ['Trial_Balance'],
      ['Code', 'Account', 'Paarl', 'Worcester', 'Unallocated', 'Combined'],
      ['1100', 'Account 1100', '1150.10', '230.20', '-50.00', '1330.30'],
    ])
  })
})

it.each([
  ['expense', 1000, 1250, { variance: 250, percent: 25, used: 125, isAdverse: true }],
  ['expense', 1000, 900, { variance: -100, percent: -10, used: 90, isAdverse: false }],
  ['revenue', 1000, 1250, { variance: 250, percent: 25, used: 125, isAdverse: false }],
  ['revenue', 1000, 900, { variance: -100, percent: -10, used: 90, isAdverse: true }],
  ['expense', 0, 900, { variance: 900, percent: null, used: null, isAdverse: true }],
] as const)('judges the %s of a budget of R%d by R%d', (type, budget, actual, verdict) => {
  expect(varianceOf({ type, budget, actual })).toEqual(verdict)
})

it('looks 13 weeks ahead where nobody says how many, and a year at most', () => {
  expect([null, 0, 60, -5, 8].map(weeksOf)).toEqual([13, 13, 52, 1, 8])
})

it('begins the report by class on the first of the month, three months ago', () => {
  expect(lastMonths(new Date(2026, 11, 19))).toEqual({ from: '2026-09-01', to: '2026-12-19' })
})
