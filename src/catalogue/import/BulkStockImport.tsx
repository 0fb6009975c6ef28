/*
 * Imports products from a CSV file in three screens: match the columns, look over the checked
 * rows, see what was imported. ProductsFile lets in only those who may manage products and holds
 * the chosen file; OpenedFile holds all that follows from it. Each screen appears once the state
 * behind it is filled, so the mapping leads to the preview and the preview to the outcome. The
 * preview carries an id that belongs to the import as a whole, and a run continued after an error
 * must use the same one.
 */
import { CircleCheck, CircleX } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { newId } from '@/shared/ids'
import { count, money } from '@/shared/officeText'
import { withVat } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { useMenuLock } from '../products/useMenuLock'
import { BULK_FIELDS, bulkPayload, logBulkImport, previewBulkImport } from './bulkImport'
import { autoMapImportHeaders, type ColumnMapping, parserOf } from './columns'
import type { CsvFile } from './csvFile'
import { ImportColumnsStep } from './ImportColumnsStep'
import { ImportFileStep } from './ImportFileStep'
import { ImportRows, IssueText } from './ImportRows'
import { ImportRun } from './ImportRun'
import type { CheckedRow, ImportTarget } from './importBatches'
import { NewProducts } from './NewProducts'
import { StepButtons } from './StepButtons'
import { useDecimalSign } from './useDecimalSign'
import { type ImportOutcome, useImportRun } from './useImportRun'

export default function BulkStockImport() {
  // Without a tenant only the page header shows. A missing branch goes on as null.
  const { tenantId, branchId } = usePortalContext().context
  return (
    <>
      <PageHeader title="Bulk Stock Import" subtitle="Import products from CSV file" />
      {tenantId && <ProductsFile target={{ entity: 'products', tenantId, branchId: branchId ?? null }} />}
    </>
  )
}

function ProductsFile({ target }: { target: ImportTarget }) {
  const { mayManage, isAsking } = useMayManage('manage_products', target.tenantId)
  const { locked, reason } = useMenuLock(target.tenantId)
  const [file, setFile] = useState<CsvFile | null>(null)
  // Waits for the answer about the permission, so that the refusal below does not flash up before
  // somebody who may import.
  if (isAsking) return null
  if (!mayManage || locked) {
    return <Alert variant="warning" title={reason ?? 'Importing products is for those who manage them.'} />
  }
  // Closing drops the file and unmounts OpenedFile, and the mapping, preview and outcome go with
  // it. The next file starts from nothing.
  if (file) return <OpenedFile target={target} file={file} onClose={() => setFile(null)} />
  return (
    <ImportFileStep
      parse={parserOf(BULK_FIELDS)}
      button="Select CSV File"
      faultOf={({ rows }) => (rows.length === 0 ? 'File must have header + at least 1 row' : undefined)}
      onFile={setFile}
    >
      <p>Upload a CSV file with your product data</p>
      <p className="text-xs">Required columns: Name, SKU, Category, Base Price</p>
      <p className="text-xs">Base Price is without VAT: 100.00 sells at R115.00.</p>
    </ImportFileStep>
  )
}

interface OpenedFileProps {
  target: ImportTarget
  file: CsvFile
  onClose: () => void
}

/**
 * Takes one file through to its result. The outcome is looked at first, then the preview, and the
 * column step is what remains when neither is there; clearing the preview is therefore all it
 * takes to go back to the columns.
 */
function OpenedFile({ target, file, onClose }: OpenedFileProps) {
  const userId = useAuth().user?.id
  // The guess from the headers is made once, on mounting; from then on the user's own choices
  // stand.
  const [mapping, setMapping] = useState<ColumnMapping>(() => autoMapImportHeaders(file.headers, BULK_FIELDS))
  const [preview, setPreview] = useState<{ id: string; rows: CheckedRow[] } | null>(null)
  const [outcome, setOutcome] = useState<ImportOutcome | null>(null)
  const importing = useImportRun()
  const amounts = useDecimalSign(file, mapping, BULK_FIELDS)
  // Checks the rows of amounts.file, which useDecimalSign returns for this file and mapping, and
  // not the file as it was read.
  const previewing = useSave(() => previewBulkImport(target, amounts.file, mapping), {
    failure: 'The rows could not be checked',
    // One id for each checked preview. Pressing "Go on" after an error sends the same id and rows
    // again, while going back and previewing anew makes another import.
    onSaved: (rows) => setPreview({ id: newId(), rows }),
  })

  // Shows one complaint at a time: missing Name or SKU comes before a fault in the amounts. The
  // rows are sent to be checked only when neither is found.
  function showPreview() {
    if (mapping.name === undefined || mapping.sku === undefined) {
      notify.error('Name and SKU mappings are required')
    } else if (amounts.fault) notify.error(amounts.fault)
    else previewing.mutate()
  }

  async function runImport() {
    if (!preview || !userId) return
    // Target gives entity, tenantId and branchId, and preview gives id and rows. The run and the
    // log below work from this same plan.
    const plan = { ...target, ...preview, userId, fileName: file.name, payload: bulkPayload }
    const outcome = await importing.run(plan)
    // Without an outcome the preview stays up, so the import can be taken further from there.
    if (!outcome) return
    setOutcome(outcome)
    notify.success(`Imported ${outcome.batch.committed_rows} products, ${errorsOf(outcome)} errors`)
    // Comes last, after the result is set: a log that fails raises a notice and leaves the result
    // on screen.
    await logBulkImport(plan, outcome).catch((error) => notify.error(error))
  }

  if (outcome) return <Result outcome={outcome} onClose={onClose} />
  if (!preview) {
    return (
      <ImportColumnsStep
        title="Map Columns"
        headers={file.headers}
        fields={BULK_FIELDS.map(({ marked, ...field }) => ({ ...field, required: marked }))}
        mapping={mapping}
        onChange={setMapping}
      >
        {amounts.question}
        <StepButtons onBack={onClose}>
          <Button disabled={previewing.isPending} onClick={showPreview}>
            Preview Data
          </Button>
        </StepButtons>
      </ImportColumnsStep>
    )
  }
  // Rows with at least one error count as invalid: of 10 rows, 3 with errors give "7 valid, 3
  // invalid". With no valid row the import button stays disabled.
  const valid = preview.rows.filter(({ errors }) => errors.length === 0).length
  // Back gets no handler while a run is going or has failed. A new preview would bring a new id,
  // and the run begun under the old one could not be continued.
  return (
    <Section title={`Preview (${count(valid)} valid, ${count(preview.rows.length - valid)} invalid)`}>
      <StepButtons onBack={importing.isRunning || importing.error ? undefined : () => setPreview(null)}>
        <Button className="ml-auto" disabled={importing.isRunning || valid === 0} onClick={runImport}>
          {importing.isRunning
            ? 'Importing...'
            : importing.error
              ? 'Go on'
              : `Import ${count(valid)} Products`}
        </Button>
      </StepButtons>
      <ImportRun {...importing} />
      <PreviewTable rows={preview.rows} />
    </Section>
  )
}

/** Refused by the backend, or added by somebody else between preview and import. */
const errorsOf = ({ batch }: ImportOutcome) => (batch.failed_rows ?? 0) + (batch.skipped_rows ?? 0)

/**
 * The keys follow what listed returns, so a field renamed there has to be renamed here too.
 */
const COLUMNS: DataColumn<ReturnType<typeof listed>>[] = [
  {
    key: 'issues',
    header: 'State',
    width: 190,
    // Empty text means that the row has no errors.
    cell: ({ issues }) =>
      issues ? (
        <span className="text-destructive">
          <IssueText>{issues}</IssueText>
        </span>
      ) : (
        <State>Valid</State>
      ),
  },
  {
    key: 'name',
    header: 'Name',
    searchable: true,
    // A missing name arrives here as '', since listed turns null and undefined into empty text;
    // sku works the same way.
    cell: ({ name }) => name || <State needs="now">Missing</State>,
  },
  {
    key: 'sku',
    header: 'SKU',
    searchable: true,
    cell: ({ sku }) => sku || <State needs="now">Missing</State>,
  },
  { key: 'category', header: 'Category', hideOnPhone: true },
  { key: 'price', header: 'Price excl. VAT', numeric: true, width: 130, cell: ({ price }) => money(price) },
  {
    key: 'sells_at',
    header: 'Sells at (incl. VAT)',
    numeric: true,
    width: 150,
    cell: ({ sells_at }) => money(sells_at),
  },
  { key: 'unit', header: 'Unit', width: 90, hideOnPhone: 'entirely' },
]

/**
 * Flattens a checked row into plain values for the table. The row number serves as the id, and the
 * errors become one text: two errors are joined by "; ", none gives ''.
 */
const listed = ({ rowNumber, mapped, errors }: CheckedRow) => ({
  id: String(rowNumber),
  issues: errors.join('; '),
  name: String(mapped.name ?? ''),
  sku: String(mapped.sku ?? ''),
  category: String(mapped.category),
  price: Number(mapped.base_price),
  sells_at: withVat(Number(mapped.base_price), null),
  unit: String(mapped.unit),
})

function PreviewTable({ rows }: { rows: readonly CheckedRow[] }) {
  // Sorted once, on mounting, with the faulty rows on top and the given order kept within each
  // group: if rows 2 and 4 of four have errors, the list runs 2, 4, 1, 3. Later renders during a
  // run keep these lines; a new preview mounts a new table.
  const [lines] = useState(() => {
    const all = rows.map(listed)
    return [...all.filter(({ issues }) => issues), ...all.filter(({ issues }) => !issues)]
  })
  return <DataTable label="Preview" rows={lines} columns={COLUMNS} inAddress={false} />
}

/**
 * The heading is the same whatever happened; the mark and its colour depend on whether at least
 * one product came in. With 12 committed, 2 failed and 1 skipped it shows 12 Imported and 3
 * Errors.
 */
function Result({ outcome, onClose }: { outcome: ImportOutcome; onClose: () => void }) {
  const imported = outcome.batch.committed_rows ?? 0
  const errors = errorsOf(outcome)
  const Mark = imported > 0 ? CircleCheck : CircleX
  return (
    <>
      <div className="flex flex-col items-center gap-3 py-6 text-center">
        <Mark aria-hidden className={imported > 0 ? 'size-10 text-success' : 'size-10 text-destructive'} />
        <h2 className="font-semibold text-lg">Import Complete</h2>
        <p className="flex gap-2">
          <Badge variant="success">{count(imported)} Imported</Badge>
          {errors > 0 && <Badge variant="destructive">{count(errors)} Errors</Badge>}
        </p>
        <NewProducts created={imported} />
        <Button onClick={onClose}>Import Another File</Button>
      </div>
      {outcome.faults.length > 0 && (
        <ImportRows
          label="Rows that were not imported"
          rows={outcome.faults.map(({ rowNumber, errors, name }) => ({ rowNumber, errors, raw: { name } }))}
        />
      )}
    </>
  )
}
