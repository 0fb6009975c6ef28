/*
 * Shows what the till's open shift has taken and lets it be printed as a slip, or exported as a
 * page where the platform allows. While the dialog is open, a query finds the shift, reads its
 * drawer and turns that into one report. The same report feeds the summary on screen, the slip and
 * the table registered for export. Switching between X and Z reads nothing anew: it changes the
 * heading on paper and whether closing the shift is offered. Closing itself is handed to the
 * cash-up.
 */
import { useQuery } from '@tanstack/react-query'
import { Printer } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { ReportExportRegistry } from '@/frame/output/exportRegistry'
import { generationTime } from '@/frame/output/paperLook'
import { ReportActions } from '@/frame/output/ReportActions'
import { printSlip } from '@/printing/slips/printSlip'
import { clockTime } from '@/shared/clockTime'
import { dateTime, money } from '@/shared/officeText'
import { readDrawer } from '@/terminal/cashup/drawer'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { SHEET } from '../payment/sheet'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { startCashUp } from './cashUp'
import { shiftAtTill } from './shiftAtTill'
import { readShiftReport, type ShiftReport } from './shiftReport'
import { durationText, shiftReportSlip, shiftReportTable } from './shiftReportSlip'

/**
 * The keys are the tab values and the type of the chosen kind. The texts are the tab names, the
 * heading of the slip and the subtitle of the export, so a change here shows in all of these.
 */
const KINDS = { x: 'X-Report (Mid-Shift)', z: 'Z-Report (End Shift)' }
const SHOWN_PRODUCTS = 5

/** What the shift has taken so far. It changes nothing, and may be read as often as anybody likes. */
export function ShiftReportDialog() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('shiftReport')
  // Closing the dialog makes the component return null but does not unmount it, so the chosen tab
  // is still there at the next opening while the parent keeps it mounted.
  const [kind, setKind] = useState<keyof typeof KINDS>('x')
  // Nothing is read until the dialog opens. With networkMode 'always' the query also runs without
  // a connection, where the default would leave it paused. A gcTime of 0 lets the result go as
  // soon as no mounted component uses it.
  const {
    data: report,
    error,
    isPending,
    refetch,
  } = useQuery({
    queryKey: ['shift report'],
    queryFn: async () => {
      // No shift gives null, which is passed on as the loaded answer. The body can then tell "no
      // shift" from "still loading", and the query library accepts null where it would treat
      // undefined as a failure.
      const shift = await shiftAtTill(till)
      return shift && readShiftReport(await readDrawer(shift))
    },
    enabled: open,
    gcTime: 0,
    networkMode: 'always',
  })
  // This has to stay below the hooks, because React needs the same hooks in the same order on each
  // render, open or closed.
  if (!open) return null

  // Takes the report as an argument, so it can't run without one. The business name is read at the
  // moment of printing. A failure ends in a toast here, which is why the button may drop the
  // promise.
  async function print(shown: ShiftReport) {
    try {
      await printSlip(shiftReportSlip(till.read().place.businessName, KINDS[kind], shown))
    } catch (failure) {
      notify.error(failure)
    }
  }
  // Puts this dialog away first, then starts the cash-up, so the two don't lie on top of each
  // other.
  async function closeShift() {
    onOpenChange(false)
    await startCashUp(till, { closesShift: true })
  }
  // The body shows one of four states, and the order decides: an error comes before the loading
  // text, and a report that is null after loading means no open shift. The warning and the closing
  // button need both the Z tab and a report, so without a shift there is nothing to close.
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent className={SHEET} holdsPage={false} aria-describedby={undefined}>
        <DialogHeader className="grid-cols-[1fr_auto] items-center">
          <DialogTitle className="text-xl">Shift Report</DialogTitle>
          {report && <PaperActions title={KINDS[kind]} report={report} />}
        </DialogHeader>
        <DialogBody className="grid content-start gap-6">
          <Tabs value={kind} onValueChange={(value) => setKind(value as keyof typeof KINDS)}>
            <TabsList className="w-full *:flex-1">
              {Object.entries(KINDS).map(([value, name]) => (
                <TabsTrigger key={value} value={value}>
                  {name}
                </TabsTrigger>
              ))}
            </TabsList>
          </Tabs>
          {error ? (
            <LoadError what="The shift report" error={error} onRetry={refetch} />
          ) : isPending ? (
            <p className="text-muted-foreground">Loading report...</p>
          ) : report ? (
            <div id={PAPER}>
              <div data-report-table-id={PAPER} className="grid content-start gap-6">
                <ShiftSummary report={report} />
              </div>
            </div>
          ) : (
            <EmptyState title="No shift is open at this till" />
          )}
          {kind === 'z' && report && (
            <Alert variant="warning" title="Close Shift Warning">
              Closing the shift will log out the terminal and finalize all transactions. This action cannot be
              undone.
            </Alert>
          )}
        </DialogBody>
        <DialogFooter className="items-center">
          <Button variant="outline" size="lg" onClick={() => onOpenChange(false)}>
            Close
          </Button>
          <Button variant="outline" size="lg" disabled={!report} onClick={() => report && void print(report)}>
            <Printer aria-hidden />
            Print Report
          </Button>
          {kind === 'z' && report && (
            <Button size="lg" onClick={() => void closeShift()}>
              Close Shift &amp; Logout
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** Names the report for its paper. */
const PAPER = 'shift-report'

/** For a page of A4, a file or a mail. */
function PaperActions({ title, report }: { title: string; report: ShiftReport }) {
  const { businessName, userId, permissions } = useTillState(({ place }) => place)
  // Registers heading and table under the same id that the container and ReportActions carry. A
  // new title or report runs the cleanup and registers again, so the export follows the tab. The
  // period ends when the drawer was read, while generatedAt is the time of this registration. The
  // effect stands above the Android return because hooks can't be skipped.
  useEffect(() => {
    const { shift, countedAt } = report.drawer
    ReportExportRegistry.setMeta(PAPER, {
      title: 'Shift Report',
      subtitle: title,
      organisation: businessName,
      period: `${dateTime(shift.openedAt)} to ${dateTime(countedAt)}`,
      generatedAt: generationTime(),
    })
    ReportExportRegistry.setTable(PAPER, shiftReportTable(report))
    return () => ReportExportRegistry.removeTable(PAPER)
  }, [title, report, businessName])
  // The web view of the app has no dialog for pages, and keeps no files.
  if (isAndroidTerminal()) return null
  // Mailing needs both a user id and the view_analytics permission. If either is missing, the flag
  // is false.
  return (
    <ReportActions
      compact
      printContainerId={PAPER}
      reportTitle="Shift Report"
      canMail={Boolean(userId && permissions.view_analytics)}
    />
  )
}

function ShiftSummary({ report }: { report: ShiftReport }) {
  const { drawer, methods, refunds, orders, products, hours } = report
  // The strongest hour sets the scale of the bars: with a best of 400, an hour of 100 fills 25%.
  // An hour of -50 would give -12.5% and is held at 0. Without hours this is -Infinity, but then
  // no bar is drawn.
  const best = Math.max(...hours.map(({ total }) => total))
  // The average divides by orders, not by the transaction count beside it, and shows 0 when there
  // are none: 900 over 6 orders is 150. Cash and Card stay visible at zero, while the other rows
  // need a count or an amount. Discounts, refunds and pay-outs arrive as positive figures and get
  // their minus here. Products keep the order they come in, and their quantities lose trailing
  // zeros, so 1.500 reads 1.5.
  return (
    <>
      <dl className="grid grid-cols-2 gap-4 sm:grid-cols-4">
        <Tile label="Total Revenue" value={money(drawer.total)} />
        <Tile label="Transactions" value={String(drawer.txCount)} />
        <Tile label="Average Ticket" value={money(orders ? drawer.total / orders : 0)} />
        <Tile label="VAT Collected" value={money(drawer.vat)} />
      </dl>
      <p className="text-muted-foreground text-sm">
        Shift started {dateTime(drawer.shift.openedAt)} · Duration {durationText(drawer)}
      </p>
      <Section title="Payment Breakdown">
        <Row name="Cash" note={methods.cash.count} amount={money(methods.cash.total)} />
        <Row name="Card" note={methods.card.count} amount={money(methods.card.total)} />
        {methods.split.count > 0 && (
          <Row name="Split" note={methods.split.count} amount={money(methods.split.total)} />
        )}
        {methods.other.count > 0 && (
          <Row name="Other" note={methods.other.count} amount={money(methods.other.total)} />
        )}
        {drawer.cardTips > 0 && (
          <Row
            name="Card Tips"
            note="On top, as the card machine counts them"
            amount={money(drawer.cardTips)}
          />
        )}
        {drawer.discount > 0 && <Row name="Total Discounts" amount={money(-drawer.discount)} />}
        {refunds.count > 0 && <Row name={`Refunds (${refunds.count})`} amount={money(-refunds.total)} />}
      </Section>
      {drawer.payouts.length > 0 && (
        <Section title={`Pay-outs from Drawer (${drawer.payouts.length})`}>
          {drawer.payouts.map(({ id, kind, reason, reference, created_at, amount }) => (
            <Row
              key={id}
              name={reason || '—'}
              note={`${(kind || 'payout').toUpperCase()} · ${clockTime(created_at)}${reference ? ` · Ref ${reference}` : ''}`}
              amount={money(-amount)}
            />
          ))}
        </Section>
      )}
      {products.length > 0 && (
        <Section title="Top Products">
          {products.slice(0, SHOWN_PRODUCTS).map(({ name, quantity, revenue }, at) => (
            <Row
              key={name}
              name={`${at + 1}. ${name}`}
              note={`×${Number(quantity.toFixed(3))}`}
              amount={money(revenue)}
            />
          ))}
        </Section>
      )}
      {hours.length > 0 && (
        <Section title="Hourly Sales">
          {hours.map(({ hour, count, total }) => (
            <li key={hour} className="flex items-center gap-3 py-1 tabular-nums">
              <span className="w-12">{hour}</span>
              <span className="h-2 flex-1 rounded-full bg-muted">
                <span
                  className="block h-full rounded-full bg-muted-foreground"
                  style={{ width: `${Math.max(0, Math.min(100, (total / best) * 100))}%` }}
                />
              </span>
              <span className="w-10 text-right text-muted-foreground">{count}</span>
              <span className="w-28 text-right">{money(total)}</span>
            </li>
          ))}
        </Section>
      )}
    </>
  )
}

/**
 * The term comes first in the markup, as a description list needs, and the reversed column puts
 * the value above it on screen.
 */
const Tile = ({ label, value }: { label: string; value: string }) => (
  <div className="flex flex-col-reverse">
    <dt className="text-muted-foreground text-sm">{label}</dt>
    <dd className="font-semibold text-2xl tabular-nums">{value}</dd>
  </div>
)

/**
 * Children land inside a ul, so they have to be li elements, as Row is and as the hourly lines
 * are.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <h3 className="border-b pb-1 font-semibold">{title}</h3>
    <ul>{children}</ul>
  </section>
)

/**
 * A note of 0 is still printed, so a method without sales shows its zero. Long names wrap, while
 * the amount keeps its width at the right edge.
 */
const Row = ({ name, note, amount }: { name: string; note?: ReactNode; amount: string }) => (
  <li className="flex items-baseline gap-3 border-hairline border-b py-2 tabular-nums">
    <span className="wrap-anywhere min-w-0">{name}</span>
    <span className="text-muted-foreground text-sm">{note}</span>
    <span className="ml-auto shrink-0">{amount}</span>
  </li>
)
