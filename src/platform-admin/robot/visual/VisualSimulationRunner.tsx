/*
 * Leads through a run in three views: the start view, the run as it is replayed, and the finished
 * outcome with its report. `useVisualRun` holds the state, and which parts are drawn follows from
 * `isRunning` and `outcome`. The results stay on the page from the replay into the outcome, and
 * the preview goes when the run ends. The report comes from the server when it could write one, or
 * else is put together here from the same outcome, results and time.
 */
import { Bot, Download, ExternalLink, Play } from 'lucide-react'
import { openWhenKnown } from '@/shared/openAddress'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { RunProgress, Tile } from '../RunProgress'
import { scoreColours } from '../RunSigns'
import { writeAuditReport } from '../robotFunctions'
import { LivePreview } from '../simulation/LivePreview'
import { useElapsed } from '../useElapsed'
import { SuiteSize } from './SuiteSize'
import { useVisualRun } from './useVisualRun'
import { VisualResults } from './VisualResults'
import { downloadVisualReport } from './visualReport'
import type { VisualOutcome, VisualResult, WrittenReport } from './visualRun'

/**
 * Each line is also its own React key, so no two may be the same.
 */
const WHAT_IT_DOES = [
  '✅ Creates real demo data (clients, branches, products, sales, etc.)',
  '🛡️ Tests auth, RLS isolation, role escalation',
  '🔧 Auto-fixes detected issues + re-tests cascading modules',
  '📄 Generates audit report & emails it to Global Admin',
  '🧹 Cleans up ALL demo data after testing',
]

/** The robot's day as somebody at the screens would see it. */
export function VisualSimulationRunner({ onComplete }: { onComplete: () => void }) {
  const run = useVisualRun(onComplete)
  const { isRunning, phase, route, progress, total, results, outcome } = run
  // Has to stand above the early return, as hooks must run in the same order on each render. It
  // keeps the last count after the run, which is what the downloaded report gives as its duration.
  const elapsed = useElapsed(isRunning)
  // A failed run ends up here too: it leaves neither a running state nor an outcome, just as
  // `clear` does.
  if (!isRunning && !outcome) return <StartView onStart={run.start} />
  return (
    <div data-simulation className="grid gap-4">
      <RunProgress isRunning={isRunning} elapsed={elapsed} progress={progress}>
        {isRunning
          ? `${phase || 'Processing...'}${total === null ? '' : ` — Testing ${results.length} / ${total}`}`
          : '✅ Simulation Complete'}
      </RunProgress>
      {outcome && <Outcome outcome={outcome} results={results} />}
      {isRunning && (
        <LivePreview title="Visual Simulation Preview" route={route} badge={phase}>
          <span aria-hidden className="size-2 animate-pulse rounded-full bg-success" />
          {phase}
        </LivePreview>
      )}
      {results.length > 0 && <VisualResults results={results} />}
      {outcome && outcome.defects.length > 0 && <DefectRegister defects={outcome.defects} />}
      {outcome && (
        <div className="flex flex-wrap justify-end gap-2">
          <Button variant="outline" onClick={run.clear}>
            New Simulation
          </Button>
          {outcome.report ? (
            <OpenReport report={outcome.report} />
          ) : (
            <Button onClick={() => downloadVisualReport({ ...outcome, results, elapsed })}>
              <Download />
              Download Report
            </Button>
          )}
        </div>
      )}
    </div>
  )
}

/**
 * Shown before a run and again after `clear`. It knows nothing of the run itself and just passes
 * the click on.
 */
function StartView({ onStart }: { onStart: () => void }) {
  return (
    <div className="grid justify-items-center gap-4 rounded-md border px-4 py-6 text-center">
      <Bot aria-hidden className="size-10 text-primary" strokeWidth={1.5} />
      <div>
        <h3 className="font-semibold text-base">Full Visual Human Simulation</h3>
        <p className="text-muted-foreground">
          Creates demo data, tests all workflows, runs security checks, generates audit report
        </p>
      </div>
      <SuiteSize />
      <ul className="grid gap-1 text-left">
        {WHAT_IT_DOES.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      <Button size="lg" onClick={onStart}>
        <Play />
        Start Full Deep Simulation
      </Button>
    </div>
  )
}

/**
 * Results come along with the outcome because the summary has no count of security tests.
 */
interface OutcomeProps {
  outcome: VisualOutcome
  results: readonly VisualResult[]
}

/**
 * Compared with the category of a result, which is the label of its step in `visualSteps`. The two
 * texts must stay the same to the letter, or the count drops to 0.
 */
const SECURITY = 'Security & Auth Tests'

/**
 * The tiles are there for each run, even at 0, while most badges appear just when there is
 * something to tell. A coverage of 0 is shown as "?%".
 */
function Outcome({ outcome: { summary, report }, results }: OutcomeProps) {
  const { score, pass, fail, warn, coverage, fixesApplied, fixesManual, retests, retestsPassed } = summary
  // Counts the lines on the page, so the figure can be checked against the size of that group in
  // the list.
  const security = results.filter(({ category }) => category === SECURITY).length
  return (
    <>
      <dl className="grid grid-cols-2 gap-2 sm:grid-cols-4 lg:grid-cols-7">
        <Tile label="Score /100" value={score} className={scoreColours(score).text} />
        <Tile label="Passed" value={pass} />
        <Tile label="Failed" value={fail} />
        <Tile label="Warnings" value={warn} />
        <Tile label="Auto-Fixed" value={fixesApplied} />
        <Tile label="Re-Tests ✓" value={`${retestsPassed}/${retests}`} />
        <Tile label="Coverage" value={`${coverage || '?'}%`} />
      </dl>
      <p className="flex flex-wrap gap-2">
        {report && <Badge variant="success">Report Generated</Badge>}
        {report?.isMailed && <Badge variant="success">Emailed to Admin</Badge>}
        {fixesApplied > 0 && <Badge variant="info">{fixesApplied} Auto-Fixed</Badge>}
        {fixesManual > 0 && <Badge variant="warning">{fixesManual} Need Manual Fix</Badge>}
        {retests > 0 && (
          <Badge variant="secondary">
            {retestsPassed}/{retests} Re-Tests Passed
          </Badge>
        )}
        <Badge variant="secondary">{security} Security Tests</Badge>
      </p>
    </>
  )
}

/**
 * Takes the defects as the server listed them. Those fixed along the way stay in the list and in
 * its count, and are told apart by their badge.
 */
function DefectRegister({ defects }: Pick<VisualOutcome, 'defects'>) {
  return (
    <Section title="Defect Register" action={<Badge variant="destructive">{defects.length}</Badge>}>
      <ul className="max-h-[150px] overflow-y-auto rounded-md border px-3 py-1">
        {defects.map(({ severity, module, issue, auto_fixed }) => (
          <li key={`${module} ${issue}`} className="flex items-center gap-2 py-1">
            <Badge variant={severity === 'critical' ? 'destructive' : 'secondary'}>{severity}</Badge>
            <span className="shrink-0 font-medium">{module}</span>
            <span className="min-w-0 grow truncate" title={issue}>
              {issue}
            </span>
            {auto_fixed && <Badge variant="info">AUTO-FIXED</Badge>}
          </li>
        ))}
      </ul>
    </Section>
  )
}

/** The server's links are good for an hour, and somebody may come back to the page later. */
const LINK_MS = 50 * 60_000

function OpenReport({ report }: { report: WrittenReport }) {
  // While the address is being fetched the button is disabled, so a second click can't ask for
  // another report.
  const opening = useSave(
    () =>
      openWhenKnown(async () => {
        // Worked out when the address is asked for and not when the button is drawn, as the page
        // may have stood open for long in between. After 20 minutes the stored link is used, after
        // 55 a new one is fetched.
        const isFresh = Date.now() - report.madeAt < LINK_MS
        // The new link isn't kept: `report` stays as it was, so each later click asks the server
        // again.
        return isFresh ? report.url : (await writeAuditReport(report.runId, false)).report_url
      }),
    { failure: 'The report could not be opened' },
  )
  return (
    <Button disabled={opening.isPending} onClick={() => opening.mutate()}>
      <ExternalLink />
      View Full Report
    </Button>
  )
}
