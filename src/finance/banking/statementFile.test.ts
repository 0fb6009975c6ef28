import { describe, expect, it } from 'vitest'
import { autoMapImportHeaders } from '../../catalogue/import/columns'
import { parseCsv } from '../../shared/csv'
import {
  checkStatement,
  faultOfStatement,
  readStatementAmount,
  readStatementDay,
  STATEMENT_FIELDS,
  statementLines,
} from './statementFile'

describe('as banks write it', () => {
  it.each([
    ['05/03/2026', '2026-03-05'],
    ['5/3/26', '2026-03-05'],
    ['2026-03-05', '2026-03-05'],
    ['2026/03/05 08:30', '2026-03-05'],
    ['20260305', '2026-03-05'],
    ['5 Mar 2026', '2026-03-05'],
    ['05-March-2026', '2026-03-05'],
    ['03/15/2026', null],
    ['30/02/2026', null],
    ['5 Foo 2026', null],
    ['1250.40', null],
  ])('the day %s is %s', (text, day) => {
    expect(readStatementDay(text)).toBe(day)
  })

  it.each([
    ['5,000.00', 5000],
    ['5 000,00', 5000],
    ['R5 000.00', 5000],
    ['-R1,250.40', -1250.4],
    ['R -12.5', -12.5],
    ['1.250,40', 1250.4],
    ['1,250', 1250],
    ['350.00-', -350],
    ['(R350.00)', -350],
    ['+.75', 0.75],
    // 1.25 or 1250?
    ['1.250', null],
    ['1,23,456', null],
    ['--5', null],
    ['(-5)', null],
    ['62001234567', null],
    ['free', null],
  ])('the amount %s is %s', (text, amount) => {
    expect(readStatementAmount(text)).toBe(amount)
  })
})

async function read(text: string) {
  const file = parseCsv(text)
  const rows = await checkStatement(file, autoMapImportHeaders(file.headers, STATEMENT_FIELDS))
  return {
    lines: statementLines(rows, file.separator).map(({ row, date, description, amount, reference }) => [
      ...[row, date, description, amount, reference],
    ]),
    faults: rows.filter(({ errors }) => errors.length > 0).map(({ rowNumber }) => rowNumber),
  }
}

it('reads quoted fields, and names the lines that have no amount or day', async () => {
  const statement = `Date,Description,Amount,Reference
2026-01-15,Payment received,5000.00,REF001
16/01/2026,"Rent, January","-28,000.00",

17/01/2026,Balance brought forward,,
18/01/2026,Card fee,see below,
99/01/2026,Card fee,-5,
,Undated,7,`
  expect(await read(statement)).toEqual({
    lines: [
      [2, '2026-01-15', 'Payment received', 5000, 'REF001'],
      [3, '2026-01-16', 'Rent, January', -28000, ''],
      [5, '2026-01-17', 'Balance brought forward', 0, ''],
      [8, null, 'Undated', 7, ''],
    ],
    faults: [6, 7],
  })
})

it('reads semicolons and two columns of amounts, with a minus or without', async () => {
  const statement = `Posting Date;Details;Debit;Credit;Balance
05/03/2026;Cash deposit JHB;;3 500,00;4 500,00
05/03/2026;Service fee;65,00;;4 435,00
06/03/2026;Service fee;-65,00;;4 370,00`
  expect(await read(statement)).toEqual({
    lines: [
      [2, '2026-03-05', 'Cash deposit JHB', 3500, ''],
      [3, '2026-03-05', 'Service fee', -65, ''],
      [4, '2026-03-06', 'Service fee', -65, ''],
    ],
    faults: [],
  })
})

it.each([
  ['2026-01-15,Payment received,5000.00,REF001\n2026-01-16,Fee,-5,', 'The first line is a transaction'],
  ['Date,Description,Amount', 'No valid rows'],
  ['Hello\nworld', 'No valid rows'],
  ['Date,Description,Amount\n2026-01-15,Fee,-5', undefined],
])('says what a file lacks: %j', (text, fault) => {
  const found = faultOfStatement(parseCsv(text))
  if (fault) expect(found).toContain(fault)
  else expect(found).toBeUndefined()
})
