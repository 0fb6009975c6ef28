import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Printer, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { PeriodDay } from '@/frame/output/PeriodDay'
import { money } from '@/shared/officeText'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import {
  isAmount,
  periodText,
  STATEMENT_COLUMNS,
  type AccountStatement as Statement,
  statementPaper,
  statementQuery,
  statementRows,
  statementSums,
} from './statement'

/** What moved on a member's account between two days, on the screen and on paper. */
export function AccountStatement({ accountId, onClose }: { accountId: string; onClose: () => void }) {
  const [period, setPeriod] = useState({ from: '', to: '' })
  const { data, error, refetch, isFetching, isPlaceholderData } = useQuery({
    ...statementQuery({ accountId, ...period }),
    placeholderData: keepPreviousData,
  })
  const isShown = data && !error
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-4xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Account Statement{data && ` — ${data.account_number}`}</DialogTitle>
          <div className="flex flex-wrap items-center gap-2">
            <PeriodDay
              label="From"
              mayBeEmpty
              value={period.from}
              onChange={(from) => setPeriod({ ...period, from })}
            />
            <PeriodDay
              label="To"
              mayBeEmpty
              value={period.to}
              onChange={(to) => setPeriod({ ...period, to })}
            />
            <Button size="sm" variant="outline" disabled={isFetching} onClick={() => void refetch()}>
              <RefreshCw />
              Refresh
            </Button>
            <Button
              size="sm"
              variant="outline"
              disabled={!isShown || isPlaceholderData}
              onClick={() =>
                data && printHtmlInHiddenFrame(statementPaper(data, periodText(period, sastDateString())))
              }
            >
              <Printer />
              Print
            </Button>
          </div>
        </DialogHeader>
        <DialogBody>
          {isShown ? (
            <Sheet statement={data} />
          ) : error ? (
            <LoadError what="The statement" error={error} onRetry={refetch} />
          ) : (
            <Skeleton aria-label="Loading…" className="h-96" />
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/** On a phone the reference makes room for the amounts. */
const LOOKS = ['whitespace-nowrap', undefined, 'max-sm:hidden']

function Sheet({ statement }: { statement: Statement }) {
  const sums = statementSums(statement)
  return (
    <div className="grid grid-cols-1 gap-6">
      <Table className="max-sm:text-xs max-sm:[&_:is(td,th)]:px-1">
        <TableHeader>
          <TableRow>
            {STATEMENT_COLUMNS.map((column, place) => (
              <TableHead key={column} numeric={isAmount(place)} className={LOOKS[place]}>
                {column}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableBody>
          <TableRow>
            <TableCell colSpan={2}>Opening Balance</TableCell>
            <TableCell className={LOOKS[2]} />
            <TableCell colSpan={2} />
            <TableCell numeric>{money(statement.opening)}</TableCell>
          </TableRow>
          {statementRows(statement).map(({ id, cells }) => (
            <TableRow key={id}>
              {cells.map((text, place) => (
                <TableCell key={STATEMENT_COLUMNS[place]} numeric={isAmount(place)} className={LOOKS[place]}>
                  {text}
                </TableCell>
              ))}
            </TableRow>
          ))}
        </TableBody>
        <TableFooter>
          <TableRow>
            <TableCell colSpan={2}>Closing Balance</TableCell>
            <TableCell className={LOOKS[2]} />
            <TableCell colSpan={2} />
            <TableCell numeric>{money(statement.closing)}</TableCell>
          </TableRow>
        </TableFooter>
      </Table>
      {sums.length > 0 && (
        <Facts
          className="w-full max-w-72 justify-self-end"
          facts={sums.map(([label, value]) => ({ label, value }))}
        />
      )}
    </div>
  )
}
