/*
 * Lists the pay runs of a store or of head office and starts everything that can be done with
 * them. A row menu and the dialog of an opened run both take their choices from stepsOf and act
 * through one shared usePayRunSteps, so they agree. Opening goes by id: a row, a new run that was
 * saved and a run that was processed all lead to the same record dialog. The run held in banked
 * drives the bank file dialog, whichever place asked for it.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { capitalised } from '@/shared/capitals'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import type { HrProps } from '../hrSections'
import { BankFileDialog } from './BankFileDialog'
import { NewPayRun } from './NewPayRun'
import { PayRunDetails } from './PayRunDetails'
import { hasTaxYear, isLate, type PayRun, payRunsOf, readPayRun, stepsOf } from './payRuns'
import { taxYearOf, taxYearText } from './taxYear'
import { usePayRunSteps } from './usePayRunSteps'

const COLUMNS: DataColumn<PayRun>[] = [
  { key: 'run_number', header: 'Run #', searchable: true },
  {
    key: 'description',
    header: 'Description',
    under: 'run_number',
    searchable: true,
    hideOnPhone: 'entirely',
    // An empty text gets the dash as well as null, because a run may be created without a
    // description.
    cell: ({ description }) => description || '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 104,
    hideOnPhone: true,
    // The bare status, as the cell shows it. Whether a run is posted is added only by statusText
    // in the dialog, so processed runs have one value here, posted or not.
    value: ({ status }) => capitalised(status),
    // A run is late from the day after its pay date, unless it is posted, paid or cancelled: due
    // on 2027-01-25, it is marked from 2027-01-26.
    cell: (run) => <State needs={isLate(run) ? 'now' : undefined}>{capitalised(run.status)}</State>,
  },
  {
    key: 'total_gross',
    header: 'Gross',
    width: 118,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ total_gross }) => money(total_gross),
  },
  {
    key: 'total_paye',
    header: 'PAYE',
    width: 112,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ total_paye }) => money(total_paye),
  },
  {
    key: 'total_uif_ee',
    header: 'UIF (EE)',
    width: 92,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ total_uif_ee }) => money(total_uif_ee),
  },
  {
    key: 'total_net',
    header: 'Net',
    width: 118,
    numeric: true,
    cell: ({ total_net }) => money(total_net),
  },
]

/** The pay runs of a store or of head office, from the first draft to the payment. */
export default function PayRunList({ tenantId, branchId }: HrProps) {
  // The key is hr_pay_runs, tenant, branch. The record dialog below uses the first two parts, so
  // invalidating that prefix reaches this list too. Until the first answer comes, runs is
  // undefined, hence the empty array given to the new run form.
  const { data: runs, error, refetch } = useQuery(payRunsOf(tenantId, branchId))
  const { open } = useOpenRecord()
  const [isCreating, setCreating] = useState(false)
  // The run whose bank file is being asked for, or null while that dialog is closed. Set from the
  // row button and from the opened run.
  const [banked, toBank] = useState<PayRun | null>(null)
  const steps = usePayRunSteps()
  // The tax year of today, for the note and the warning. An opened run goes by the end of its own
  // period instead, so the two can name different years around the turn of a tax year.
  const year = taxYearOf(sastDateString())
  // Undefined until it is known. That is why the warning compares with false: a plain negation
  // would show it while the answer is still loading.
  const { data: hasTables } = useQuery(hasTaxYear(year))

  return (
    <>
      {hasTables === false && <TaxTablesMissing year={year} />}
      <DataTable
        label="Pay Runs"
        note={`Create, process and pay your payroll cycles. PAYE/UIF/SDL auto-calculated using SARS ${taxYearText(year)} tables.`}
        fill
        rows={runs}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice' }]}
        onRowClick={({ id }) => open(id)}
        rowButtons={['Payslips', 'EFT', 'Post to GL']}
        rowMenu={(run) => {
          const { isNew, hasPayslips, process, post, cancel } = stepsOf(run)
          const disabled = steps.isBusy(run)
          // Conditions that fail leave false in the array. A draft gets Process in the row and the
          // cancel entry; a processed run gets Payslips, EFT and Post to GL in the row, with
          // Process Again outside it. After posting, the third button stays in place, disabled and
          // named Posted.
          return [
            process && {
              label: isNew ? 'Process' : 'Process Again',
              inRow: isNew,
              disabled,
              // Who was left out and why is read there.
              onSelect: () => steps.process(run, { onSuccess: () => open(run.id) }),
            },
            hasPayslips && { label: 'Payslips', inRow: true, onSelect: () => open(run.id) },
            hasPayslips && { label: 'EFT', inRow: true, disabled, onSelect: () => toBank(run) },
            hasPayslips && {
              label: post ? 'Post to GL' : 'Posted',
              inRow: true,
              disabled: disabled || !post,
              onSelect: () => steps.post(run),
            },
            cancel && {
              label: 'Cancel Run…',
              destructive: true,
              disabled,
              // Offered for paid and posted runs too, since only the cancelled status rules it
              // out.
              onSelect: () => steps.cancel(run),
            },
          ]
        }}
        empty={{ title: 'No pay runs yet', description: 'Create one to begin.' }}
        actions={
          <Button size="sm" onClick={() => setCreating(true)}>
            <Plus />
            New Pay Run
          </Button>
        }
      />
      <RecordDialog
        name="pay run"
        queryKey={['hr_pay_runs', tenantId]}
        read={readPayRun}
        className="sm:max-w-5xl"
      >
        {(run) => run && <PayRunDetails run={run} steps={steps} onBankFile={toBank} />}
      </RecordDialog>
      <FormDialog
        open={isCreating}
        onClose={() => setCreating(false)}
        onSaved={(id) => {
          // The form closes before the new run opens, so the two dialogs do not stand over each
          // other. The run is read by its id alone and need not be in the list yet.
          setCreating(false)
          open(id)
        }}
      >
        <NewPayRun tenantId={tenantId} branchId={branchId} runs={runs ?? []} />
      </FormDialog>
      <BankFileDialog run={banked} onClose={() => toBank(null)} />
    </>
  )
}

/** Of the year whose tables are in use. They change each March. */
const TaxTablesMissing = ({ year }: { year: number }) => (
  <Alert variant="warning" title={`The SARS tables of ${taxYearText(year)} are missing`} className="shrink-0">
    Runs whose period ends in this tax year can’t be processed until the operator has added them.
  </Alert>
)
