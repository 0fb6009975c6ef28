/*
 * Shows a branch's sales reports and its day-ends in a dialog at the till, and prints the report
 * on screen. The chosen period becomes a first and a last day, `useReport` reads one report for
 * them, and all three report tabs draw from that result, so changing between them needs no new
 * query. Printing uses the same result, so paper and screen agree. The Day-End tab doesn't use the
 * report: its dashboard gets the branch, and running a day from it closes this dialog and hands
 * over to beginDayEnd.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarCheck, Printer } from 'lucide-react'
import { Suspense, useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { printSlip } from '@/printing/slips/printSlip'
import { failureText } from '@/shared/failures/failures'
import { day } from '@/shared/officeText'
import { onDemand } from '@/shared/onDemand'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { beginDayEnd } from '../cash-up/dayEnd'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { ProductsReport, SalesSummary, StaffReport } from './ReportTabs'
import { REPORTS, type ReportInput, type ReportKind } from './reportKinds'
import { reportPage } from './reportPage'
import { type Days, daysOf, PERIODS, periodLabel, type ReportPeriod } from './reportPeriod'
import { reportSlip } from './reportSlip'
import { readSalesReport } from './salesReport'

/** What the branch has sold, for whoever stands at the till. */
export default function SalesReportsDialog() {
  const { open, onOpenChange } = useTillDialog('salesReports')
  // Without a session there is no branch and the dialog stays empty. SalesReports can therefore
  // count on a branch id in its hooks.
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="h-[92dvh] w-[96%] max-w-7xl">
        {branchId && <SalesReports branchId={branchId} />}
      </DialogContent>
    </Dialog>
  )
}

/** Which days of the branch are closed, as this device knows it. */
const DAY_ENDS = 'day-ends'

/**
 * The dashboard's code is loaded when it is first needed, and the Suspense around it shows a
 * skeleton until then. It is a named export, so it is handed on as the default that a lazy
 * component expects.
 */
const DayEndDashboard = onDemand(async () => ({
  default: (await import('@/dayend/hub/DayEndDashboard')).DayEndDashboard,
}))

/**
 * The keys must match those of REPORTS: the tab buttons are drawn from there, their contents from
 * here. A kind that is missing here would get a button that opens nothing.
 */
const TABS = { sales: SalesSummary, products: ProductsReport, staff: StaffReport }

function SalesReports({ branchId }: { branchId: string }) {
  const till = useTill()
  const [tab, setTab] = useState<ReportKind | typeof DAY_ENDS>('sales')
  // Null on the Day-End tab, which has no printout of its own. This is what disables the print
  // buttons there.
  const kind = tab === DAY_ENDS ? null : tab
  const [period, setPeriod] = useState<ReportPeriod>('today')
  // Both ends begin on the same date, so a custom period opens as a single day. The function form
  // works the dates out on mount and not on every render.
  const [custom, setCustom] = useState<Days>(() => ({ from: sastDateString(), to: sastDateString() }))
  const branchName = useTillState(({ place }) => place.branchData?.name) ?? ''
  const days = daysOf(period, custom)
  // Where there is a report, it is shown even if a later refetch failed; the error takes its place
  // only when there is nothing to show.
  const { data: report, error, refetch } = useReport(branchId, days)
  // Makes a click handler out of a way to print. The assertions on `kind` and `report` hold
  // because both buttons are disabled while either is missing; a new button needs the same
  // condition.
  const print = (how: (input: ReportInput) => unknown) => async () => {
    try {
      // Awaited inside the try, so that a printer that rejects later ends in the toast just like a
      // page that can't be built.
      await how({ kind: kind!, period: periodLabel(days), branchName, report: report! })
    } catch (error) {
      console.error('[POS Reports] not printed:', error)
      notify.error(`Print failed — ${failureText(error)}`)
    }
  }
  return (
    <>
      <DialogHeader>
        <DialogTitle className="text-2xl leading-8">Reports</DialogTitle>
        <DialogDescription>
          Terminal reports use this till’s own records when the internet is unavailable.
        </DialogDescription>
      </DialogHeader>
      <div className="flex flex-wrap items-center gap-2 px-4 pb-3 sm:px-6">
        {Object.entries(PERIODS).map(([value, label]) => (
          <Button
            key={value}
            variant="outline"
            aria-pressed={value === period}
            onClick={() => setPeriod(value as ReportPeriod)}
          >
            {label}
          </Button>
        ))}
        {period === 'custom' && (
          <span className="flex items-center gap-2">
            <CustomDay label="From" value={custom.from} onChange={(from) => setCustom({ ...custom, from })} />
            →
            <CustomDay label="To" value={custom.to} onChange={(to) => setCustom({ ...custom, to })} />
          </span>
        )}
      </div>
      <Tabs
        value={tab}
        onValueChange={(value) => setTab(value as ReportKind | typeof DAY_ENDS)}
        className="min-h-0 flex-1 gap-2"
      >
        <div className="flex flex-wrap items-center gap-x-6 px-4 sm:px-6">
          <TabsList>
            {Object.entries(REPORTS).map(([value, { tab, icon: Icon }]) => (
              <TabsTrigger key={value} value={value} className="min-w-28">
                <Icon aria-hidden />
                {tab}
              </TabsTrigger>
            ))}
            <TabsTrigger value={DAY_ENDS} className="min-w-28">
              <CalendarCheck aria-hidden />
              Day-End
            </TabsTrigger>
          </TabsList>
          <span className="ml-auto flex items-baseline gap-3 tabular-nums">
            {report?.isOffline && <State needs="soon">Offline cache</State>}
            {periodLabel(days)}
          </span>
        </div>
        {Object.entries(TABS).map(([value, Report]) => (
          <TabsContent key={value} value={value} asChild>
            <DialogBody>
              {report ? (
                <Report report={report} />
              ) : error ? (
                <LoadError what="The report" error={error} onRetry={refetch} />
              ) : (
                <Skeleton className="h-72" role="status" aria-label="Loading…" aria-hidden={false} />
              )}
            </DialogBody>
          </TabsContent>
        ))}
        <TabsContent value={DAY_ENDS} asChild>
          <DialogBody>
            <Suspense fallback={<Skeleton className="h-72" />}>
              <DayEndDashboard
                branchId={branchId}
                onDevice
                compact
                onRun={(_, date) => {
                  // Closed first, so that the day-end starts with the reports out of the way. The
                  // date is the one the dashboard passes, not the period chosen above.
                  till.close('salesReports')
                  notify.info(`Opening Day-End for ${day(date)}`)
                  beginDayEnd(till, date)
                }}
                askManager={(question) =>
                  till.ask('managerOverride', { ...question, permission: 'manage_day_end', onlineOnly: true })
                }
              />
            </Suspense>
          </DialogBody>
        </TabsContent>
      </Tabs>
      <DialogFooter>
        {/* The web view of the app has no dialog for pages. */}
        {!isAndroidTerminal() && (
          <Button
            variant="outline"
            size="lg"
            disabled={!report || !kind}
            onClick={print((input) => printHtmlInHiddenFrame(reportPage(input)))}
          >
            A4 PDF / Print
          </Button>
        )}
        <Button
          variant="outline"
          size="lg"
          disabled={!report || !kind}
          onClick={print((input) => printSlip(reportSlip(input)))}
        >
          <Printer aria-hidden />
          Receipt (80mm)
        </Button>
      </DialogFooter>
    </>
  )
}

function useReport(branchId: string, days: Days) {
  const till = useTill()
  // The key holds the branch and both days, so each period has its own cached report. One that
  // hasn't been read yet has no data, which shows the skeleton and disables printing instead of
  // leaving the old figures under a new date. A failure isn't retried by itself; the cashier does
  // that from the error shown.
  return useQuery({
    queryKey: ['sales', 'pos-report', branchId, days.from, days.to],
    // The catalogue is read when the query runs and isn't part of the key, so a change to it
    // doesn't fetch the report again by itself.
    queryFn: () => readSalesReport(branchId, days, till.read().place.catalogue),
    // The next sale is a moment away.
    staleTime: 0,
    retry: false,
  })
}

interface CustomDayProps {
  label: string
  value: string
  onChange: (day: string) => void
}

/**
 * The label is the accessible name as well as the placeholder, because the field has no visible
 * label beside it.
 */
const CustomDay = ({ label, value, onChange }: CustomDayProps) => (
  <DateField aria-label={label} placeholder={label} className="w-44" value={value} onValueChange={onChange} />
)
