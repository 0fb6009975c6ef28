import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { count, day, money } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { askReport } from '../report/askReport'
import { ReportScreen } from '../report/ReportScreen'
import type { ReportReply, ReportScope } from '../report/report'
import { TENDER_REPORT, type TenderDay } from './tendersByDay'

/** As many payments as the backend sends of a day. */
const MOST_LEGS = 2000

interface Leg {
  sale_id: string
  order_number: string | null
  method: string | null
  amount: number
  tip: number | null
  paid_at: string
}

export default function TenderReport({ customerId, branchId }: { customerId: string; branchId: string }) {
  const [opened, open] = useState<{ row: TenderDay; scope: ReportScope } | null>(null)
  return (
    <>
      <ReportScreen
        report={TENDER_REPORT}
        customerId={customerId}
        branchId={branchId}
        onRowClick={(row, scope) => open({ row, scope: { ...scope, from: row.day, to: row.day } })}
      />
      <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || open(null)}>
        <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
          {opened && <Legs {...opened} />}
        </DialogContent>
      </Dialog>
    </>
  )
}

function Legs({ row, scope }: { row: TenderDay; scope: ReportScope }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', 'payment-legs', scope],
    queryFn: async () => (await askReport('payment-legs', scope, {})) as ReportReply<Leg>,
  })
  return (
    <>
      <DialogHeader>
        <DialogTitle>{day(row.day)} — payment legs</DialogTitle>
        <p className="text-muted-foreground">
          {count(row.txns)} transactions •{' '}
          {data
            ? `${data.rows.length < MOST_LEGS ? '' : 'the first '}${count(data.rows.length)} legs • `
            : ''}
          {money(row.total)} total
        </p>
      </DialogHeader>
      <DialogBody>
        {error ? (
          <LoadError what="The payments" error={error} onRetry={refetch} />
        ) : data ? (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Time</TableHead>
                <TableHead>Sale</TableHead>
                <TableHead>Tender</TableHead>
                <TableHead numeric>Amount</TableHead>
                <TableHead numeric>Tip</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {data.rows.map((leg, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a sale may be paid twice with the same amount
                <TableRow key={`${leg.sale_id} ${place}`}>
                  <TableCell>{sastTimeString(leg.paid_at)}</TableCell>
                  <TableCell>{leg.order_number ?? leg.sale_id.slice(0, 8)}</TableCell>
                  <TableCell>{leg.method ?? 'unknown'}</TableCell>
                  <TableCell numeric>{money(leg.amount)}</TableCell>
                  <TableCell numeric>{leg.tip ? money(leg.tip) : '—'}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        ) : (
          <Skeleton className="h-60" />
        )}
      </DialogBody>
    </>
  )
}
