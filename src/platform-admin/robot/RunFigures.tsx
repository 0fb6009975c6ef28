/*
 * Shows the key figures of a run as tiles, of which all but the critical count can be clicked.
 * Passed, failed, warnings and critical come from counts stored with the run, while the total, the
 * pass rate and the fixes are worked out from its loaded rows. A click writes the card into the
 * shared ShownResults, and ResultList filters by it. With a run to compare, the score and the
 * three stored counts of passed, failed and warnings also say how far they have moved.
 */
import type { ReactNode } from 'react'
import { count } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import type { ShownResults } from './ResultList'
import { ResultSign, scoreColours } from './RunSigns'
import { countOf, findingsOf, passRate, type RobotRun, type RunRows } from './runs'

interface RunFiguresProps {
  run: RobotRun
  rows: RunRows
  compared: RobotRun | undefined
  shown: ShownResults
  onShow: (shown: ShownResults) => void
}

/** The figures of a run. A click on one narrows the list of tests to what it counts. */
export function RunFigures({ run, rows, compared, shown, onShow }: RunFiguresProps) {
  const { results } = rows
  const { fixed, retests } = findingsOf(rows)
  // A run without a score counts as 0 and so takes the colour of a bad one.
  const score = run.stability_score ?? 0
  const colours = scoreColours(score)
  // Changes the card alone, so the search, the tab and the open modules survive a click.
  const show = (card: string) => onShow({ ...shown, card })
  // A second click on the pressed figure releases it: with 'fail' chosen, Failed sets 'all' again,
  // and the tab beside the search decides once more.
  const toggle = (status: string) => show(shown.card === status ? 'all' : status)
  // Builds the three tiles that work alike. The status picks the sign, the filter and which
  // direction is good: more passes, but fewer failures and warnings. The column names the stored
  // count, which is read from both runs.
  const counted = (label: string, status: string, column: 'pass_count' | 'fail_count' | 'warning_count') => (
    <RunFigure
      label={label}
      value={
        <>
          <ResultSign status={status} /> {count(run[column])}
        </>
      }
      note={
        compared && (
          <Change
            now={run[column]}
            before={compared[column]}
            isBetter={status === 'pass' ? 'more' : 'less'}
          />
        )
      }
      isPressed={shown.card === status}
      onClick={() => toggle(status)}
    />
  )
  // Score lets go of the card only, so a chosen tab applies again; Total Tests resets the tab as
  // well and thus lists every status.
  return (
    <div className="grid grid-cols-2 gap-2 sm:grid-cols-4 xl:grid-cols-7">
      <RunFigure
        label="Score"
        value={<span className={colours.text}>{score}</span>}
        note={
          <>
            /100 stability{' '}
            {compared && <Change now={score} before={compared.stability_score ?? 0} isBetter="more" />}
            <span className="mt-1 block h-1 overflow-hidden rounded-full bg-muted">
              <span className={cn('block h-full', colours.bar)} style={{ width: `${score}%` }} />
            </span>
          </>
        }
        isPressed={shown.card === 'all'}
        onClick={() => show('all')}
      />
      <RunFigure
        label="Total Tests"
        value={count(results.length)}
        note={`${passRate(results)}% pass rate`}
        onClick={() => onShow({ ...shown, card: 'all', tab: 'all' })}
      />
      {counted('Passed', 'pass', 'pass_count')}
      {counted('Failed', 'fail', 'fail_count')}
      {counted('Warnings', 'warning', 'warning_count')}
      <RunFigure
        label="Auto-Fixed"
        value={count(fixed.length)}
        note={`${countOf(retests, 'pass')} re-tests OK`}
        isPressed={shown.card === 'fix'}
        onClick={() => toggle('fix')}
      />
      <RunFigure
        label="Critical"
        value={
          <>
            <ResultSign status={run.critical_count > 0 ? 'fail' : 'pass'} /> {count(run.critical_count)}
          </>
        }
        note={run.critical_count > 0 ? 'Needs attention' : 'No blockers!'}
      />
    </div>
  )
}

interface RunFigureProps {
  label: string
  value: ReactNode
  note: ReactNode
  /**
   * Left out where the tile is no toggle, as with Total Tests; aria-pressed is then not written.
   */
  isPressed?: boolean
  onClick?: () => void
}

function RunFigure({ label, value, note, isPressed, onClick }: RunFigureProps) {
  // Without a handler the tile is a plain div, so the keyboard doesn't stop at something that does
  // nothing.
  const Box = onClick ? 'button' : 'div'
  return (
    <Box
      {...(onClick && { type: 'button', onClick, 'aria-pressed': isPressed })}
      className={cn(
        'flex flex-col rounded-md border border-hairline px-3 py-2 text-left aria-pressed:border-primary',
        onClick && 'focus-ring pressable hover:bg-muted',
      )}
    >
      <span className="text-muted-foreground">{label}</span>
      <span className="flex items-center gap-1.5 font-semibold text-xl tabular-nums leading-8 tracking-[-0.02em]">
        {value}
      </span>
      <span className="text-muted-foreground text-xs tabular-nums">{note}</span>
    </Box>
  )
}

interface ChangeProps {
  now: number
  before: number
  isBetter: 'more' | 'less'
}

/**
 * Colour and arrow are decided apart: the colour says whether the move is good, the arrow which
 * way it went. Failures going from 5 to 3 give a green '↓ 2', passes going from 40 to 37 a red '↓
 * 3'.
 */
function Change({ now, before, isBetter }: ChangeProps) {
  // No change counts as good in both directions.
  const isGood = isBetter === 'more' ? now >= before : now <= before
  // On a tie the arrow points the good way: '↑ 0' for passes, '↓ 0' for failures.
  const isUp = now > before || (now === before && isBetter === 'more')
  return (
    <span className={isGood ? 'text-success' : 'text-destructive'}>
      {isUp ? '↑' : '↓'} {Math.abs(now - before)} vs prev
    </span>
  )
}
