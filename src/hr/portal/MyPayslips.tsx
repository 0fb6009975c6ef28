import { useQuery } from '@tanstack/react-query'
import { Download, LoaderCircle } from 'lucide-react'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { useSave } from '@/ui/record/useSave'
import { payPeriod } from '../payPeriod'
import { downloadPayslip } from '../payslips/downloadPayslip'
import { type OwnPayslip, ownPayslipsOf } from './ownRecord'

const COLUMNS: DataColumn<OwnPayslip>[] = [
  { key: 'payslip_number', header: 'Payslip' },
  {
    key: 'period_start',
    header: 'Period',
    width: 200,
    hideOnPhone: true,
    cell: payPeriod,
  },
  {
    key: 'pay_date',
    header: 'Pay Date',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ pay_date }) => day(pay_date),
  },
  {
    key: 'gross_earnings',
    header: 'Gross',
    width: 120,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ gross_earnings }) => money(gross_earnings),
  },
  {
    key: 'net_pay',
    header: 'Net',
    width: 120,
    numeric: true,
    cell: ({ net_pay }) => <strong className="font-semibold">{money(net_pay)}</strong>,
  },
  {
    key: 'download',
    header: '',
    width: 68,
    sortable: false,

    cell: (payslip) => <DownloadButton payslip={payslip} />,
  },
]

export function MyPayslips({ employeeId }: { employeeId: string }) {
  const { data, error, refetch } = useQuery(ownPayslipsOf(employeeId))
  return (
    <DataTable
      label="My Payslips"
      name="payslips"
      bare
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      empty={{ title: 'No payslips yet' }}
    />
  )
}

function DownloadButton({ payslip }: { payslip: OwnPayslip }) {
  const { mutate, isPending } = useSave(downloadPayslip, {})
  return (
    <Button
      variant="ghost"
      size="icon"
      className="-my-2"
      instantTouch={false}
      aria-label={`Download payslip ${payslip.payslip_number}`}
      disabled={isPending}
      onClick={() => mutate(payslip.id)}
    >
      {isPending ? <LoaderCircle className="animate-spin" /> : <Download />}
    </Button>
  )
}
