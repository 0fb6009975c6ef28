/*
 * Shows a store's weekly returns, warns of weeks whose deadline has passed, and opens the dialogs
 * that generate a return or mark one as submitted. The recent returns feed the deadline and the
 * list of missed weeks, while the history table reads through its own source. The panel holds the
 * state of both dialogs: a flag for generating, and the return itself for submitting. Rows reach
 * that state through the callback given to the column builder.
 */
import { useQuery } from '@tanstack/react-query'
import { Clock, Printer } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { usePermission } from '@/frame/permissions/usePermissions'
import { count, day } from '@/shared/officeText'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { useSave } from '@/ui/record/useSave'
import { CfrSubmissionDialog } from './CfrSubmissionDialog'
import {
  type CfrReturn,
  cfrWeekRange,
  daysUntilReturnDue,
  openWeeks,
  type ReturnWanted,
  recentReturnsQuery,
  returnsOf,
} from './cfrReturns'
import { GenerateReturn } from './GenerateReturn'
import { returnPaper } from './registerPaper'

const DAY_MS = 24 * 60 * 60 * 1000
/** From then on it can't wait for the next quiet hour. */
const SOON_DAYS = 2

/** The weekly returns to the Central Firearms Register. */
export default function CfrReturnsPanel() {
  // The hooks below run before the check for a missing tenant or branch, because React needs the
  // same hooks in the same order at each render. That is why they have to cope with a branch that
  // isn't known yet.
  const { tenantId, branchId } = usePortalContext().context
  // Begins with the week that holds the day seven days ago, as an ordinary return and not a nil
  // one. It is kept here and not in the generating dialog, which unmounts on closing, so what was
  // chosen is still there when it opens again.
  const [wanted, setWanted] = useState<ReturnWanted>(() => ({
    type: 'saps_350a',
    isNil: false,
    ...cfrWeekRange(new Date(Date.now() - 7 * DAY_MS)),
  }))
  const [isGenerating, setGenerating] = useState(false)
  // Doubles as the open flag: null means that no submission dialog is shown.
  const [submitting, setSubmitting] = useState<CfrReturn | null>(null)
  const { hasPermission } = usePermission('manage_firearms_register', tenantId, branchId)
  // The query waits until there is a branch, so the fallback text is never sent as one.
  const { data: returns } = useQuery({ ...recentReturnsQuery(branchId ?? ''), enabled: Boolean(branchId) })
  // Stays undefined until the returns have loaded. The header then shows no deadline at all, which
  // differs from an empty list, where no week is waiting.
  const open = useMemo(() => returns && openWeeks(returns), [returns])
  // Rebuilt only when the right changes, since a state setter keeps its identity between renders.
  const columns = useMemo(() => columnsFor(hasPermission, setSubmitting), [hasPermission])
  const source = useMemo(() => returnsOf(branchId ?? ''), [branchId])
  if (!tenantId || !branchId) return null
  // Negative days mean the deadline has passed. A week due today counts 0 and is not missed yet.
  // These weeks are part of the open ones, and the last open week also gives the header its
  // deadline; with none open, cfrWeekRange() without a date supplies it.
  const missed = (open ?? []).filter(({ end }) => daysUntilReturnDue(end) < 0)
  return (
    <div className="flex h-full min-h-0 grow flex-col gap-3">
      <PageHeader
        title="SAPS 350(a)/(b) Returns"
        subtitle={
          <>
            Weekly submissions to the CFR under Reg 39. <strong>Nil returns are compulsory.</strong>
          </>
        }
        state={open && <Deadline end={(open.at(-1) ?? cfrWeekRange()).end} />}
        actions={
          <Button disabled={!hasPermission} onClick={() => setGenerating(true)}>
            Generate weekly return
          </Button>
        }
      />
      {missed.length > 0 && (
        <Alert
          variant="destructive"
          title={missed.length === 1 ? 'Missed weekly return' : 'Missed weekly returns'}
        >
          <ul className="grid gap-x-6 sm:grid-cols-2">
            {missed.map(({ start, end }) => (
              <li key={start}>
                Week {day(start)} — {day(end)} not submitted
              </li>
            ))}
          </ul>
        </Alert>
      )}
      <DataTable
        label="Return history"
        fill
        source={source}
        columns={columns}
        defaultSort={{ key: 'period_start', direction: 'desc' }}
        empty={{ title: 'No returns yet' }}
      />
      {isGenerating && (
        <GenerateReturn
          store={{ tenantId, branchId }}
          wanted={wanted}
          onChange={setWanted}
          onClose={() => setGenerating(false)}
        />
      )}
      <CfrSubmissionDialog cfr={submitting} onClose={() => setSubmitting(null)} />
    </div>
  )
}

/** Of the oldest week that waits. */
function Deadline({ end }: { end: string }) {
  // With -3 it reads "overdue 3d" and needs action now; 0, 1 and 2 are marked soon; from 3 on the
  // days are shown without a mark.
  const days = daysUntilReturnDue(end)
  return (
    <State needs={days < 0 ? 'now' : days <= SOON_DAYS ? 'soon' : undefined}>
      <Clock aria-hidden className="size-4 self-center" />
      Next deadline: {days < 0 ? `overdue ${-days}d` : `${days}d`}
    </State>
  )
}

/**
 * The latest step wins, so a return that was both submitted and acknowledged reads Acknowledged.
 */
const statusOf = ({ acknowledged_at, submitted_at }: CfrReturn) =>
  acknowledged_at ? 'Acknowledged' : submitted_at ? 'Submitted' : 'Generated'

/**
 * A component of its own, because a cell function can't hold a hook. Each row thereby has its own
 * pending state, and printing one return doesn't disable the buttons of the others.
 */
function PrintReturn({ made }: { made: CfrReturn }) {
  const { mutate, isPending } = useSave(async () => printHtmlInHiddenFrame(await returnPaper(made)), {})
  return (
    <Button size="icon" variant="ghost" aria-label="Print" disabled={isPending} onClick={() => mutate()}>
      <Printer />
    </Button>
  )
}

/**
 * Built by a function because the last column needs the user's right and the setter that opens the
 * submission dialog.
 */
const columnsFor = (maySubmit: boolean, onSubmit: (made: CfrReturn) => void): DataColumn<CfrReturn>[] => [
  {
    key: 'return_type',
    header: 'Type',
    width: 120,
    sortable: false,
    // A text pattern replaces only the first underscore, which is enough here: 'saps_350a' becomes
    // 'SAPS 350A'. Without a type the cell stays empty.
    cell: ({ return_type }) => return_type?.toUpperCase().replace('_', ' '),
  },
  {
    key: 'period_start',
    header: 'Period',
    hideOnPhone: true,
    cell: ({ period_start, period_end }) => `${day(period_start)} → ${day(period_end)}`,
  },
  {
    key: 'entry_count',
    header: 'Entries',
    width: 90,
    hideOnPhone: 'entirely',
    numeric: true,
    sortable: false,
    cell: ({ entry_count }) => count(entry_count),
  },
  {
    key: 'is_nil',
    header: 'Nil',
    width: 70,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ is_nil }) => (is_nil ? 'NIL' : '—'),
  },
  {
    key: 'submitted_at',
    header: 'Status',
    width: 130,
    hideOnPhone: 'entirely',
    sortable: false,
    // Marked until it is submitted, whoever is looking; the right to submit affects only the
    // button in the next column.
    cell: (made) => <State needs={made.submitted_at ? undefined : 'soon'}>{statusOf(made)}</State>,
  },
  {
    key: 'actions',
    header: 'Actions',
    width: 204,
    sortable: false,
    csv: false,
    // Printing is offered at every stage and without the right to manage. Marking as submitted
    // disappears once a submission date is there.
    cell: (made) => (
      <span className="flex items-center gap-1">
        <PrintReturn made={made} />
        {!made.submitted_at && (
          <Button size="sm" variant="outline" disabled={!maySubmit} onClick={() => onSubmit(made)}>
            Mark submitted
          </Button>
        )}
      </span>
    ),
  },
]
