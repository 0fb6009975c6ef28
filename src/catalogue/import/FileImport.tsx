/*
 * Takes a CSV file of one entity through mapping, validation, duplicates and preview to a written
 * import. FileImport decides whether a file may be chosen at all, and OpenedFile then keeps the
 * rows that each step replaces with a fuller version: validated, then checked for collisions, then
 * decided upon. The duplicate check also fixes the import's id and branch, so it has to come
 * before the commit. The default decision and the branch belong to the parent and may change while
 * a file is open.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { newId } from '@/shared/ids'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { useMenuLock } from '../products/useMenuLock'
import {
  autoMapImportHeaders,
  type ColumnMapping,
  parserOf,
  unmappedFields,
  validateImportRows,
} from './columns'
import type { CsvFile } from './csvFile'
import { ImportCollisions } from './ImportCollisions'
import { ImportColumnsStep } from './ImportColumnsStep'
import { ImportFileStep } from './ImportFileStep'
import { ImportPreview } from './ImportPreview'
import { countsOf, ImportResult } from './ImportResult'
import { ImportRows } from './ImportRows'
import { ImportRun } from './ImportRun'
import { type CheckedRow, checkImportCollisions, type ImportDecision, importFigures } from './importBatches'
import { CSV_IMPORT_ENTITIES, type ImportEntity } from './importEntities'
import { NewProducts } from './NewProducts'
import { StepButtons } from './StepButtons'
import { useDecimalSign } from './useDecimalSign'
import { type ImportOutcome, useImportRun } from './useImportRun'

interface FileImportProps {
  entity: ImportEntity
  branchId: string | null
  defaultDecision: ImportDecision
  onDefaultDecision: (decision: ImportDecision) => void
  onRestart: () => void
}

/** One file, from its choice to what has become of its rows. */
export function FileImport(props: FileImportProps) {
  const { entity, branchId } = props
  const { needsBranch, label, fields } = CSV_IMPORT_ENTITIES[entity]
  const { locked, reason } = useMenuLock(usePortalContext().context.tenantId)
  const [file, setFile] = useState<CsvFile | null>(null)

  // Both refusals stand before the opened file. If one comes up midway, OpenedFile unmounts and
  // loses its mapping and rows, while the file itself stays chosen here and opens again at the
  // mapping step.
  if (needsBranch && !branchId) {
    return (
      <Alert variant="warning" title="Choose a branch first">
        Historical sales belong to one branch: pick it under "Target branch".
      </Alert>
    )
  }
  // The menu lock holds back products and categories only; the other entities can still be
  // imported.
  if (locked && (entity === 'products' || entity === 'categories')) {
    return <Alert variant="warning" title={reason} />
  }
  if (file) return <OpenedFile {...props} file={file} fields={fields} />
  return (
    <ImportFileStep
      parse={parserOf(fields)}
      button="Select CSV"
      faultOf={({ headers }) => (headers.length === 0 ? 'CSV is empty' : undefined)}
      onFile={setFile}
    >
      Upload your {label} CSV
    </ImportFileStep>
  )
}

type Step = 'map' | 'validate' | 'collisions' | 'preview'

type OpenedFileProps = FileImportProps & {
  file: CsvFile
  /**
   * The field list of products serves as the type for the lists of all entities.
   */
  fields: (typeof CSV_IMPORT_ENTITIES)['products']['fields']
}

function OpenedFile(props: OpenedFileProps) {
  const { entity, branchId, file, fields, defaultDecision, onDefaultDecision, onRestart } = props
  const tenantId = usePortalContext().context.tenantId ?? ''
  const userId = useAuth().user?.id
  // The step asked for, which is not always the one shown: see step below.
  const [chosenStep, setStep] = useState<Step>('map')
  const [mapping, setMapping] = useState<ColumnMapping>(() => autoMapImportHeaders(file.headers, fields))
  const [rows, setRows] = useState<CheckedRow[]>([])
  // The import's id and the branch whose records were compared, set together after each check. A
  // commit continued after an error goes out under the same id.
  const [checked, setChecked] = useState({ id: '', branchId })
  const [outcome, setOutcome] = useState<ImportOutcome | null>(null)
  const importing = useImportRun()
  const figures = useMemo(() => importFigures(rows), [rows])
  const hasCollisions = rows.some(({ collision }) => collision)
  // What was found at one branch says nothing of another.
  const isPastCheck = chosenStep === 'collisions' || chosenStep === 'preview'
  // Worked out on each render instead of being set. After a check at branch A, a switch to B shows
  // the validation step again and asks for a new check; a switch back to A returns to the chosen
  // step, as A's findings still hold.
  const step = isPastCheck && checked.branchId !== branchId ? 'validate' : chosenStep

  const amounts = useDecimalSign(file, mapping, fields)
  const validating = useSave(() => validateImportRows(amounts.file, mapping, fields), {
    onSaved(validated) {
      // Replaces the rows as a whole, and with them the collisions and decisions of an earlier
      // check.
      setRows(validated)
      setStep('validate')
    },
  })
  // Looks for existing records in this tenant and branch, handing over the default decision for
  // what it finds.
  const checking = useSave(
    async () => checkImportCollisions({ entity, tenantId, branchId }, rows, defaultDecision),
    {
      failure: 'Duplicates could not be checked',
      onSaved(found) {
        setRows(found)
        setChecked({ id: newId(), branchId })
        // Without a single collision there is nothing to decide, and the preview comes next.
        setStep(found.some(({ collision }) => collision) ? 'collisions' : 'preview')
      },
    },
  )

  // Names all unmapped required columns in one message, by key. The amounts are looked at only
  // when no column is missing, and the rows only when both are in order.
  function validate() {
    const missing = unmappedFields(fields, mapping).map(({ key }) => key)
    if (missing.length > 0) notify.error(`Map required columns: ${missing.join(', ')}`)
    else if (amounts.fault) notify.error(amounts.fault)
    else validating.mutate()
  }

  function decide(decision: ImportDecision, rowNumber?: number) {
    if (rowNumber === undefined) onDefaultDecision(decision)
    // Without a number each row is compared with itself, so every collision takes the decision;
    // with 7 only row 7 does. Rows without a collision are kept as they are.
    setRows((rows) =>
      rows.map((row) =>
        row.collision && (rowNumber ?? row.rowNumber) === row.rowNumber
          ? { ...row, collision: { ...row.collision, decision } }
          : row,
      ),
    )
  }

  function leavePreview() {
    // Part of it has been written as it was decided: what differs now is another import.
    if (importing.error) onRestart()
    else setStep(hasCollisions ? 'collisions' : 'validate')
  }

  async function commit() {
    if (!userId) return
    // Sends the checked id with the rows as decided. Pressing "Go on" comes through here again
    // with the same id.
    const outcome = await importing.run({
      ...{ id: checked.id, entity, tenantId, branchId, userId },
      ...{ fileName: file.name, rows },
    })
    // No outcome leaves the preview in place, where the run can be taken up again.
    if (!outcome) return
    const { created, updated, skipped, errors } = countsOf(outcome.batch)
    notify.success(`Imported ${created} new, ${updated} updated, ${skipped} skipped, ${errors} errors`)
    setOutcome(outcome)
  }

  // Once there is an outcome it hides the steps for good; the way on is a restart.
  if (outcome) {
    return (
      <ImportResult {...outcome}>
        {entity === 'products' && <NewProducts created={countsOf(outcome.batch).created} />}
        <Button onClick={onRestart}>Import another file</Button>
      </ImportResult>
    )
  }
  // Functions, so that only the current step is built. The Record type makes the compiler ask for
  // an entry when a step is added to Step.
  const steps: Record<Step, () => ReactNode> = {
    map: () => (
      <ImportColumnsStep
        title={`Map columns — ${file.name}`}
        headers={file.headers}
        fields={fields}
        mapping={mapping}
        onChange={setMapping}
      >
        {amounts.question}
        <StepButtons onBack={onRestart}>
          <Button disabled={validating.isPending} onClick={validate}>
            Validate {count(file.rows.length)} rows
          </Button>
        </StepButtons>
      </ImportColumnsStep>
    ),
    validate: () => (
      <Section
        title={`Validation — ${count(rows.length - figures.invalid)} valid · ${count(figures.invalid)} invalid`}
        note="Fix invalid rows in the source file and re-upload, or proceed with valid rows only."
      >
        <StepButtons onBack={() => setStep('map')}>
          <Button disabled={checking.isPending} onClick={() => checking.mutate()}>
            {checking.isPending ? 'Checking…' : 'Check for duplicates'}
          </Button>
        </StepButtons>
        <ImportRows label="Rows of the file" rows={rows} />
      </Section>
    ),
    // Every change here lands in rows, so the figures of the preview follow the decisions.
    collisions: () => (
      <ImportCollisions rows={rows} defaultDecision={defaultDecision} onDecide={decide}>
        <StepButtons onBack={() => setStep('validate')}>
          <Button onClick={() => setStep('preview')}>Continue to preview</Button>
        </StepButtons>
      </ImportCollisions>
    ),
    // The commit needs at least one record to create or update: with 5 rows skipped and nothing
    // else it stays disabled. Back has no handler during a run.
    preview: () => (
      <ImportPreview rows={rows} figures={figures} isHistory={CSV_IMPORT_ENTITIES[entity].needsBranch}>
        <StepButtons onBack={importing.isRunning ? undefined : leavePreview}>
          <Button
            className="ml-auto"
            disabled={importing.isRunning || figures.create + figures.update === 0}
            onClick={commit}
          >
            {importing.isRunning ? 'Committing…' : importing.error ? 'Go on' : 'Commit Import'}
          </Button>
        </StepButtons>
        <ImportRun {...importing} />
      </ImportPreview>
    ),
  }
  return <div className="min-w-0">{steps[step]()}</div>
}
