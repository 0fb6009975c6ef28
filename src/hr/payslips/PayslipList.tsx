import { useQuery } from '@tanstack/react-query'
import { Download, Mail } from 'lucide-react'
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Progress } from '@/ui/figures/Progress'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { PeopleNotes } from '../payroll/PeopleNotes'
import { type Mailed, mailPayslips, type PayslipRow, payeeName, payslipsOf } from './payslips'

type Amount = 'gross_earnings' | 'paye' | 'uif_employee' | 'other_deductions' | 'net_pay'

const amounts = (key: Amount, header: string, hideOnPhone?: 'entirely'): DataColumn<PayslipRow> => ({
  key,
  header,
  width: 110,
  numeric: true,
  hideOnPhone,
  cell: (row) => money(row[key]),
  footer: (rows) => money(rows.reduce((sum, row) => sum + row[key], 0)),
})

const COLUMNS: DataColumn<PayslipRow>[] = [
  {
    key: 'payslip_number',
    header: 'Payslip #',
    width: 140,
    searchable: true,
    hideOnPhone: true,
    scrollsAway: true,
  },
  { key: 'employee', header: 'Employee', value: payeeName, searchable: true },
  amounts('gross_earnings', 'Gross', 'entirely'),
  amounts('paye', 'PAYE', 'entirely'),
  amounts('uif_employee', 'UIF', 'entirely'),
  // Medical aid and loans, for instance. Without them a row doesn't come to its net.
  amounts('other_deductions', 'Other', 'entirely'),
  amounts('net_pay', 'Net'),
]

/** The payslips of a run: each is saved as a PDF, or mailed to whom it pays. */
export function PayslipList({ payRunId }: { payRunId: string }) {
  const { data: payslips, error, refetch } = useQuery(payslipsOf(payRunId))
  const [failed, setFailed] = useState<Mailed['failed']>([])
  const [done, setDone] = useState(0)
  const download = useSave(
    async ({ id }: PayslipRow) => (await import('./downloadPayslip')).downloadPayslip(id),
    {},
  )
  const mail = useSave(
    (ids: readonly string[]) => {
      setDone(0)
      return mailPayslips(ids, setDone)
    },
    {
      onSaved(mailed, ids) {
        setFailed(mailed.failed)
        if (ids.length === 1 && mailed.sent === 1) notify.success(`Sent to ${mailed.recipient}`)
        else if (mailed.sent === 0) notify.error(mailed.failed[0]?.reason ?? 'Send failed')
        else {
          const missed = mailed.failed.length > 0 ? ` (${mailed.failed.length} failed)` : ''
          notify.success(`Sent ${mailed.sent}/${ids.length} payslips${missed}`)
        }
      },
    },
  )

  async function mailAll(rows: readonly PayslipRow[]) {
    const isAgreed = await confirm({
      title: `Email ${rows.length} payslip${rows.length === 1 ? '' : 's'} to employees?`,
      consequence: 'Each goes to the address in the employee’s own record.',
      action: 'Email All',
    })
    if (isAgreed) mail.mutate(rows.map(({ id }) => id))
  }

  const buttons: DataColumn<PayslipRow> = {
    key: 'buttons',
    header: '',
    width: 92,
    sortable: false,
    csv: false,
    cell: (row) => (
      <span className="flex">
        <Button
          variant="ghost"
          size="icon"
          title="Download PDF"
          aria-label={`Download the payslip of ${payeeName(row)}`}
          disabled={download.isPending && download.variables.id === row.id}
          onClick={() => download.mutate(row)}
        >
          <Download />
        </Button>
        <Button
          variant="ghost"
          size="icon"
          title="Email to employee"
          aria-label={`Email the payslip to ${payeeName(row)}`}
          disabled={mail.isPending}
          onClick={() => mail.mutate([row.id])}
        >
          <Mail />
        </Button>
      </span>
    ),
  }
  const total = mail.variables?.length ?? 0
  return (
    <>
      {mail.isPending && total > 1 && <Progress label="Sending payslips" value={done} max={total} />}
      {!mail.isPending && failed.length > 0 && (
        <NotSent
          failed={failed}
          payslips={payslips ?? []}
          onRetry={() => mail.mutate(failed.map(({ id }) => id))}
        />
      )}
      <DataTable
        label="Payslips"
        inAddress={false}
        rows={payslips}
        error={error}
        onRetry={refetch}
        columns={[...COLUMNS, buttons]}
        empty={{ title: 'Nobody is paid in this run' }}
        actions={
          <Button
            size="sm"
            variant="outline"
            disabled={mail.isPending || !payslips?.length}
            onClick={() => payslips && mailAll(payslips)}
          >
            <Mail />
            {mail.isPending && total > 1 ? `Sent ${done} of ${total}` : 'Email all to employees'}
          </Button>
        }
      />
    </>
  )
}

interface NotSentProps {
  failed: Mailed['failed']
  payslips: readonly PayslipRow[]
  onRetry: () => void
}

function NotSent({ failed, payslips, onRetry }: NotSentProps) {
  const reasons = new Map(failed.map(({ id, reason }) => [id, reason]))
  const notes = payslips.flatMap((row) => {
    const text = reasons.get(row.id)
    return text ? { employee_id: row.employee_id, name: payeeName(row), text } : []
  })
  return (
    <Alert
      variant="warning"
      title="Not sent"
      actions={
        <Button size="sm" variant="outline" onClick={onRetry}>
          Try Again
        </Button>
      }
    >
      <PeopleNotes notes={notes} />
    </Alert>
  )
}
