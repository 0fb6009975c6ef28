/*
 * Takes a bank statement to a bank account step by step: the text becomes a table, its columns are
 * mapped, its rows are checked, and the rows without a fault are sent. StatementImport holds the
 * table and Statement holds the mapping and the checked rows; a null in either place means that
 * the step before is on the screen, so going back is setting null. Lines, listing and proof are
 * all derived from the checked rows. After the import the view closes itself, unless some lines
 * stood already and have to be shown.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { autoMapImportHeaders, type ImportRow } from '@/catalogue/import/columns'
import { ImportColumnsStep } from '@/catalogue/import/ImportColumnsStep'
import { ImportFileStep } from '@/catalogue/import/ImportFileStep'
import { ImportRows, type ListedRow } from '@/catalogue/import/ImportRows'
import { StepButtons } from '@/catalogue/import/StepButtons'
import type { CsvTable } from '@/shared/csv'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type BankAccount, figuresOf, type ImportedStatement, importBankStatement } from './banking'
import {
  checkStatement,
  faultOfColumns,
  faultOfStatement,
  proveStatement,
  readStatement,
  STATEMENT_FIELDS,
  type StatementLine,
  statementLines,
} from './statementFile'

/**
 * Serves as the placeholder alone. It isn't the field's value, so Continue stays disabled until
 * something is really typed or pasted.
 */
const SAMPLE = 'Date,Description,Amount,Reference\n2026-01-15,Payment received,5000.00,REF001'

interface StatementImportProps {
  bank: BankAccount
  onClose: () => void
}

/** A statement on its way from a file, or from pasted text, to the lines of a bank account. */
export function StatementImport({ bank, onClose }: StatementImportProps) {
  // Setting this back to null unmounts Statement, and with it go the mapping, the checked rows and
  // the opening balance.
  const [file, setFile] = useState<CsvTable | null>(null)
  return (
    <div className="grid grid-cols-1 gap-5">
      <PageHeader
        title="Import Bank Statement (CSV)"
        subtitle={bank.name}
        actions={
          <Button variant="outline" onClick={onClose}>
            All transactions
          </Button>
        }
      />
      {file ? (
        <Statement file={file} bank={bank} onBack={() => setFile(null)} onClose={onClose} />
      ) : (
        <>
          <ImportFileStep
            parse={readStatement}
            button="Select CSV"
            faultOf={faultOfStatement}
            onFile={setFile}
          >
            Choose the statement as the bank's site saves it.
          </ImportFileStep>
          <PastedText onFile={setFile} />
        </>
      )}
    </div>
  )
}

/**
 * The second way in. It uses the same reader and the same fault check as the file step, so that
 * pasted text and a file are held to the same rules.
 */
function PastedText({ onFile }: { onFile: (file: CsvTable) => void }) {
  const [text, setText] = useState('')

  // Text can fail in two ways, by a fault that is returned or by an error thrown while reading.
  // Both end as a notice, and the text stays in the field to be mended.
  function read() {
    try {
      const file = readStatement(text)
      const fault = faultOfStatement(file)
      if (fault) notify.error(fault)
      else onFile(file)
    } catch (error) {
      notify.error(error)
    }
  }

  return (
    <div className="grid grid-cols-1 gap-3">
      <Field
        label="Or paste it"
        hint="Paste CSV with columns: Date, Description, Amount, Reference. Active bank rules will auto-suggest a GL account for each row."
      >
        {(field) => (
          <Textarea
            {...field}
            rows={10}
            className="font-mono"
            placeholder={SAMPLE}
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
        )}
      </Field>
      <Button variant="outline" className="justify-self-end" disabled={!text.trim()} onClick={read}>
        Continue
      </Button>
    </div>
  )
}

/** Shows a day and an amount as they were understood: 05/03/2026 could be another day to whoever wrote it. */
function asRead(rows: readonly ImportRow[], lines: readonly StatementLine[]): ListedRow[] {
  // Lines are found by the row number of the file and not by position: rows with a fault have no
  // line, so the two lists differ in length.
  const read = new Map(lines.map((line) => [line.row, line]))
  return rows.map((row) => {
    const line = read.get(row.rowNumber)
    // A row with a fault keeps its cells as the file has them, which is what the user has to look
    // for there.
    if (!line) return row
    const { date, description, amount, reference } = line
    // A line without a date is listed as "Today", so that the user sees which day it will get.
    return {
      ...row,
      raw: { date: date ? day(date) : 'Today', amount: money(amount), description, reference },
    }
  })
}

interface StatementProps {
  file: CsvTable
  bank: BankAccount
  onBack: () => void
  onClose: () => void
}

/**
 * Shows one of three things: the result once there is one, the choice of columns while nothing has
 * been checked, or else the checked rows with the import button.
 */
function Statement({ file, bank, onBack, onClose }: StatementProps) {
  // Guessed from the headers once, when the table arrives; after that the user's changes stand,
  // also when coming back from the checked rows.
  const [mapping, setMapping] = useState(() => autoMapImportHeaders(file.headers, STATEMENT_FIELDS))
  const [rows, setRows] = useState<ImportRow[] | null>(null)
  // Null means that nothing was typed, which is not the same as an opening balance of 0.
  const [opening, setOpening] = useState<number | null>(null)
  // Tells whether the account has any lines yet. The import button waits for it, because the
  // question about the opening balance depends on the answer.
  const { data: figures } = useQuery(figuresOf(bank.id))

  // The checked rows go into the state when this succeeds, which is what moves the view on to the
  // next step.
  const checking = useSave(() => checkStatement(file, mapping), { onSaved: setRows })
  const lines = useMemo(() => statementLines(rows ?? [], file.separator), [rows, file])
  const listed = useMemo(() => asRead(rows ?? [], lines), [rows, lines])
  const proof = useMemo(() => proveStatement(lines), [lines])
  // A typed opening balance goes before the one derived from the file. With ?? a typed 0 counts as
  // an answer; null is sent where neither is known.
  const importing = useSave(() => importBankStatement(bank.id, lines, opening ?? proof.opening), {
    success: ({ imported }) =>
      imported > 0
        ? {
            title: `${count(imported)} transactions imported`,
            description: 'Bank rules were auto-applied where matched.',
          }
        : { title: 'Nothing new', description: 'All of these transactions stand already.' },
    failure: 'Error',
    refresh: ['bank_transactions', 'bank_accounts'],
    // Closes where nothing was left out. Otherwise the view stays, and importing.data brings up
    // LeftOut.
    onSaved: ({ standing }) => standing.length === 0 && onClose(),
  })

  // A fault in the mapping is reported before any row is checked, since a check with the wrong
  // columns would find fault with the rows instead.
  function check() {
    const fault = faultOfColumns(mapping)
    if (fault) notify.error(fault)
    else checking.mutate()
  }

  // Comes before the look at rows, which are still set after an import and would show the button
  // again.
  if (importing.data) return <LeftOut result={importing.data} lines={lines} />
  if (!rows) {
    return (
      <ImportColumnsStep
        title="Which column holds what?"
        headers={file.headers}
        fields={STATEMENT_FIELDS}
        mapping={mapping}
        onChange={setMapping}
      >
        <StepButtons onBack={onBack}>
          <Button disabled={checking.isPending} onClick={check}>
            Check {count(file.rows.length)} rows
          </Button>
        </StepButtons>
      </ImportColumnsStep>
    )
  }
  // isProved has three outcomes. False blocks the import and explains why, true is confirmed in a
  // sentence, and anything else says nothing and lets the import go ahead; hence the strict
  // comparison with false. The title counts by subtraction: 10 rows that gave 8 lines read as 2
  // with a fault. The opening balance is asked for where the account has no lines and the file
  // gives none.
  return (
    <Section
      title={`${count(lines.length)} transactions · ${count(rows.length - lines.length)} with a fault`}
      note="Rows with a fault are left out: mend them in the file and import it again. What stands already isn't doubled."
    >
      {proof.isProved === false && (
        <Alert variant="destructive" title="These lines don't come to the balance that the file says">
          One is missing, or an amount is in another column than you said. Go back and look at the columns. A
          file whose balances are of no use can be imported without them.
        </Alert>
      )}
      {proof.isProved && (
        <p className="text-muted-foreground">They lead to the closing balance that the file says.</p>
      )}
      {figures?.lines === 0 && proof.opening === null && (
        <Field
          label="Opening balance"
          hint="What the account held before the first of these transactions"
          className="max-w-xs py-2"
        >
          {(field) => <NumberField {...field} prefix="R" value={opening} onValueChange={setOpening} />}
        </Field>
      )}
      <StepButtons onBack={() => setRows(null)}>
        <Button
          disabled={lines.length === 0 || !figures || proof.isProved === false || importing.isPending}
          onClick={() => importing.mutate()}
        >
          {importing.isPending ? 'Importing…' : 'Import'}
        </Button>
      </StepButtons>
      <ImportRows label="Rows of the file" rows={listed} />
    </Section>
  )
}

/**
 * The lines sent are needed beside the result, as the answer names what was left out by row number
 * alone.
 */
interface LeftOutProps {
  result: ImportedStatement
  lines: readonly StatementLine[]
}

/**
 * The id is added in LeftOut, from the row number, to give each row of the table a key.
 */
const LEFT_OUT: DataColumn<StatementLine & { id: string }>[] = [
  { key: 'row', header: 'Row', width: 80 },
  { key: 'date', header: 'Date', width: 130, cell: ({ date }) => day(date), hideOnPhone: true },
  { key: 'description', header: 'Description', searchable: true },
  { key: 'amount', header: 'Amount (R)', width: 130, numeric: true, cell: ({ amount }) => money(amount) },
]

/**
 * Picks the lines whose row number is in standing. For [2, 5] these are the lines read from rows 2
 * and 5 of the file, whatever their place in the list.
 */
function LeftOut({ result: { imported, standing }, lines }: LeftOutProps) {
  const left = new Set(standing)
  return (
    <Section
      title={`${count(imported)} imported · ${count(standing.length)} left out`}
      note="These transactions stand already, from a statement before."
    >
      <DataTable
        label="Left out"
        inAddress={false}
        rows={lines.filter(({ row }) => left.has(row)).map((line) => ({ ...line, id: String(line.row) }))}
        columns={LEFT_OUT}
      />
    </Section>
  )
}
