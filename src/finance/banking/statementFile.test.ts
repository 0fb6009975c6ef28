/*
 * Runs small bank statements, written out as text, through the whole chain of the import and
 * compares the lines that come out. The helper below does it in the order the chain needs: the
 * text is read into a table, its headers are mapped to fields, its rows are checked, the rows
 * without errors become lines, and the lines are proved against their balances. Days and the
 * faults of a whole file are tested apart, straight on their functions.
 */
import { describe, expect, it } from 'vitest'
import { autoMapImportHeaders } from '../../catalogue/import/columns'
import {
  checkStatement,
  faultOfStatement,
  proveStatement,
  readStatement,
  readStatementDay,
  STATEMENT_FIELDS,
  statementLines,
} from './statementFile'

describe('as banks write it', () => {
  // A year of two digits gets "20" before it, so 5/3/26 is in 2026. The day stands first, so
  // 03/15/2026 asks for month 15 and is refused. 1250.40 must not pass for a day, since columns
  // without names are told by whether their cells read as days.
  it.each([
    ['05/03/2026', '2026-03-05'],
    ['5/3/26', '2026-03-05'],
    ['2026-03-05', '2026-03-05'],
    ['2026/03/05 08:30', '2026-03-05'],
    ['20260305', '2026-03-05'],
    ['5 Mar 2026', '2026-03-05'],
    ['01Mar2026', '2026-03-01'],
    ['05-March-2026', '2026-03-05'],
    ['03/15/2026', null],
    ['30/02/2026', null],
    ['5 Foo 2026', null],
    ['1250.40', null],
  ])('the day %s is %s', (text, day) => {
    expect(readStatementDay(text)).toBe(day)
  })
})

/**
 * Gives the proof, the lines as short arrays and the numbers of the faulty rows. Faults are taken
 * from the checked rows, because statementLines has already dropped those.
 */
async function read(text: string) {
  const file = readStatement(text)
  // Uses the mapping by headers alone, with no choice by a user, so each statement here must be
  // understood without help.
  const rows = await checkStatement(file, autoMapImportHeaders(file.headers, STATEMENT_FIELDS))
  const lines = statementLines(rows, file.separator)
  return {
    ...proveStatement(lines),
    lines: lines.map(({ row, date, description, amount, reference }) => [
      ...[row, date, description, amount, reference],
    ]),
    faults: rows.filter(({ errors }) => errors.length > 0).map(({ rowNumber }) => rowNumber),
  }
}

it('reads quoted fields, and names the lines that have no amount or day', async () => {
  // Row numbers count the names as 1 and the blank line as 4. Row 5 is a balance brought forward
  // and is left out without a fault, 6 has no amount, 7 has no such day, and 8 has no day at all,
  // which is allowed.
  const statement = `Date,Description,Amount,Reference
2026-01-15,Payment received,5000.00,REF001
16/01/2026,"Rent, January","-28,000.00",

17/01/2026,Balance brought forward,,
18/01/2026,Card fee,see below,
99/01/2026,Card fee,-5,
,Undated,7,`
  expect(await read(statement)).toMatchObject({
    lines: [
      [2, '2026-01-15', 'Payment received', 5000, 'REF001'],
      [3, '2026-01-16', 'Rent, January', -28000, ''],
      [8, null, 'Undated', 7, ''],
    ],
    faults: [6, 7],
  })
})

it('reads semicolons and two columns of amounts, with a minus or without', async () => {
  // The comma marks the cents here, so only the semicolon can part the fields. Both fees come to
  // -65, as what went out is taken without its sign: 0 - |65| and 0 - |-65|.
  const statement = `Posting Date;Details;Debit;Credit;Balance
05/03/2026;Cash deposit JHB;;3 500,00;4 500,00
05/03/2026;Service fee;65,00;;4 435,00
06/03/2026;Service fee;-65,00;;4 370,00`
  expect(await read(statement)).toMatchObject({
    lines: [
      [2, '2026-03-05', 'Cash deposit JHB', 3500, ''],
      [3, '2026-03-05', 'Service fee', -65, ''],
      [4, '2026-03-06', 'Service fee', -65, ''],
    ],
    faults: [],
  })
})

/**
 * What each statement in the table below must come to, however its bank writes it: 0 + 10000 =
 * 10000, then 10000 - 505.50 = 9494.50. Where the fee has a column of its own, -500 and -5.50 make
 * up the same -505.50.
 */
const SALARY = ['2026-03-01', 'Salary', 10_000]
const SHOES = ['2026-03-02', 'Shoes', -505.5]

it.each([
  [
    'names below titles',
    `ACCOUNT TRANSACTION HISTORY,,,
Name:,MS N KHUMALO,,
Account:,62001234567,[Cheque],
Balance:,9494.50,9494.50,

Date, Amount, Balance, Description
2026/03/02, -505.50, 9494.50, Shoes
2026/03/01, 10000.00, 10000.00, Salary`,
  ],
  [
    'no names, and a mark before each line',
    `ALL,0,,OPEN,,,0,0
HIST,20260301,,10000.00,Salary,A1,4850,0
HIST,20260302,##,-505.50,Shoes,A2,4850,0
ALL,0,,CLOSE,,,0,0`,
  ],
  [
    'titles and no names',
    `Statement Enquiry :,
Account Number : ,1001234567
Account Description : ,Current Account
Statement Number : ,000123

01Mar2026,Salary,10000.00,10000.00
02Mar2026,Shoes,-505.50,9494.50`,
  ],
  [
    'money in, money out and a fee',
    `Nr,Account,Posting Date,Transaction Date,Description,Original Description,Parent Category,Category,Money In,Money Out,Fee,Balance
1,1234567890,2026-03-01,2026-03-01,Salary,SAL,Income,Salary,10000.00,,,10000.00
2,1234567890,2026-03-02,2026-03-02,Shoes,SHOES,Shopping,Clothes,,-500.00,-5.50,9494.50`,
  ],
  [
    'fees beside the amount, and a total',
    `Date,Description,Reference,Fees,Amount,Balance
01/03/2026,Salary,,0.00,10000.00,10000.00
02/03/2026,Shoes,,-5.50,-500.00,9494.50
Total:,,,-5.50,9500.00,`,
  ],
  [
    'kinds of lines, apostrophes, and the year above them',
    `2,62001234567,'MS N KHUMALO','CHEQUE ACCOUNT'
3,'Statement Number','From Date','To Date','Opening Balance','Closing Balance'
3,26,'1 March 2026','1 April 2026',0.00,9494.50
5,'Number','Date','Description1','Description2','Description3','Amount','Balance','Accrued Charges'
5,1,'01 Mar','Salary','','',10000.00,10000.00,0.00
5,2,'02 Mar','Shoes','','',-505.50,9494.50,5.50
6,'END'`,
  ],
  [
    'the currency behind the names of its columns',
    `Account Holder:,MS N KHUMALO
Date,Description,In (R),Out (R),Bank fees (R),Balance (R)
01 Mar 26,Salary,"10,000.00",,,"10,000.00"
02 Mar 26,Shoes,,-500.00,-5.50,"9,494.50"`,
  ],
  [
    'a balance brought forward',
    `Date;Description;Debit;Credit;Balance
01/03/2026;Opening balance;;;0,00
01/03/2026;Salary;;10 000,00;10 000,00
02/03/2026;Shoes;505,50;;9 494,50`,
  ],
])('reads a statement with %s, up to its closing balance', async (_, statement) => {
  const { lines, faults, opening, isProved } = await read(statement)
  const found = lines.map(([, date, description, amount]) => [date, description, amount])
  // Some statements put the newest line first. Sorting compares the arrays as text, which begins
  // with the day, so the older line leads.
  expect(found.sort()).toEqual([SALARY, SHOES])
  expect(faults).toEqual([])
  // The statement that begins with ALL has no column of balances, so there is nothing to prove:
  // null, which isn't the same as false. The others open at 10000 - 10000 = 0.
  expect([opening, isProved]).toEqual(statement.startsWith('ALL') ? [null, null] : [0, true])
})

it('notices that a line is missing', async () => {
  // Read downwards it opens at 100 - 100 = 0 and should end at 95, not 75. Read upwards it opens
  // at 75 + 5 = 80 and should end at 175, not 100. Neither way fits.
  const statement = 'Date,Description,Amount,Balance\n2026-03-01,Salary,100,100\n2026-03-03,Shoes,-5,75'
  expect(await read(statement)).toMatchObject({ isProved: false })
})

it.each([
  ['a,b,c\nd,e,f', 'Nothing in this file names its columns'],
  ['Date,Description,Amount', 'No valid rows'],
  ['Hello\nworld', 'No valid rows'],
  ['Date,Description,Amount\n2026-01-15,Fee,-5', undefined],
])('says what a file lacks: %j', (text, fault) => {
  const found = faultOfStatement(readStatement(text))
  // Only a part of the message is compared, and a file without a fault gives undefined, which
  // toContain can't take.
  if (fault) expect(found).toContain(fault)
  else expect(found).toBeUndefined()
})
