import { useQuery } from '@tanstack/react-query'
import { Mail, Printer } from 'lucide-react'
import { formatMoney } from '@/shared/money'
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
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { statementPaper } from './statementPage'
import { statementQuery } from './statements'
import {
  addressLines,
  closingNote,
  STATEMENT_COLUMNS,
  type Statement,
  statementDay,
  statementLines,
  statementReference,
  statementSummary,
} from './statementText'

interface StatementOfAccountDialogProps {
  statementId: string | null
  onClose: () => void
  onEmail?: (statementId: string) => void
  isMailing?: boolean
}

/** One client's account as at a day, as it is printed and mailed. */
export function StatementOfAccountDialog(props: StatementOfAccountDialogProps) {
  const { statementId, onClose, onEmail, isMailing } = props
  const { data, error, refetch, isPending } = useQuery({
    ...statementQuery(statementId ?? ''),
    enabled: statementId !== null,
  })
  return (
    <Dialog open={statementId !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-3xl" aria-describedby={undefined}>
        <DialogHeader>
          <div className="flex flex-wrap items-center gap-2">
            <DialogTitle className="grow">Statement of Account</DialogTitle>
            {onEmail && data && (
              <Button
                size="sm"
                variant="outline"
                disabled={!data.client?.email || isMailing}
                onClick={() => onEmail(data.id)}
              >
                <Mail />
                {isMailing ? 'Sending…' : 'Email'}
              </Button>
            )}
            <Button
              size="sm"
              variant="outline"
              disabled={!data}
              onClick={() => data && printHtmlInHiddenFrame(statementPaper(data))}
            >
              <Printer />
              Print
            </Button>
          </div>
        </DialogHeader>
        <DialogBody>
          {data ? (
            <StatementSheet statement={data} mailedAt={data.emailed_at} />
          ) : error ? (
            <LoadError what="This statement" error={error} onRetry={refetch} />
          ) : isPending ? (
            <Skeleton aria-label="Loading…" className="h-96" />
          ) : (
            <EmptyState title="This statement no longer exists" />
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function StatementSheet({ statement, mailedAt }: { statement: Statement; mailedAt: string | null }) {
  const { id, issuer, client, statement_date, opening_balance, closing_balance } = statement
  const day = statementDay(statement_date)
  const lines = statementLines(statement)
  return (
    <div className="grid grid-cols-1 gap-6">
      <div className="flex flex-wrap justify-between gap-4">
        <div>
          <p className="font-semibold text-lg uppercase">{issuer?.name ?? 'Company'}</p>
          <p className="text-muted-foreground">
            {[issuer?.phone, issuer?.email].filter(Boolean).join(' · ')}
          </p>
        </div>
        <div className="sm:text-right">
          <p className="font-semibold text-lg uppercase">Statement</p>
          <p>Date: {day}</p>
          <p>Ref: {statementReference(id)}</p>
          {mailedAt && <State>Emailed {statementDay(sastDateString(mailedAt)).slice(0, 6)}</State>}
        </div>
      </div>
      <div className="grid grid-cols-1 gap-6 sm:grid-cols-2">
        <div>
          <p className="text-muted-foreground">To</p>
          <p className="font-semibold">{client?.name}</p>
          {addressLines(statement).map((line) => (
            <p key={line} className="whitespace-pre-line">
              {line}
            </p>
          ))}
        </div>
        <div>
          <p className="text-muted-foreground">Account summary</p>
          <Facts facts={statementSummary(statement).map(([label, value]) => ({ label, value }))} />
        </div>
      </div>
      <Table>
        <TableHeader>
          <TableRow>
            {STATEMENT_COLUMNS.map((column, place) => (
              <TableHead key={column} numeric={place > 2}>
                {column}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableBody>
          <TableRow>
            <TableCell className="whitespace-nowrap">{day}</TableCell>
            <TableCell colSpan={4}>Opening balance</TableCell>
            <TableCell numeric>{formatMoney(opening_balance)}</TableCell>
          </TableRow>
          {lines.map((line, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a stored statement never move
            <TableRow key={place}>
              <TableCell className="whitespace-nowrap">{line.date}</TableCell>
              <TableCell>{line.type}</TableCell>
              <TableCell>{line.reference}</TableCell>
              <TableCell numeric>{line.debit}</TableCell>
              <TableCell numeric>{line.credit}</TableCell>
              <TableCell numeric>{line.balance}</TableCell>
            </TableRow>
          ))}
          {lines.length === 0 && (
            <TableRow>
              <TableCell colSpan={6}>No transactions in this period.</TableCell>
            </TableRow>
          )}
        </TableBody>
        <TableFooter>
          <TableRow>
            <TableCell colSpan={5}>Balance due</TableCell>
            <TableCell numeric>{formatMoney(closing_balance)}</TableCell>
          </TableRow>
        </TableFooter>
      </Table>
      <p className="text-muted-foreground">{closingNote(statement)}</p>
    </div>
  )
}
