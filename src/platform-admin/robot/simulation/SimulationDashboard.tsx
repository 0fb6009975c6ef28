/*
 * Turns the raw results of a run into one row per module and shows them under a progress bar, a
 * live preview and a feed of the results. The states are worked out anew on each render from the
 * props, so nothing here has to be kept in step with the run. While the run goes on, the list
 * follows the active module by scrolling itself, and it is lower then to leave room for the
 * preview.
 */
import { Bot, Circle, CircleMinus, Loader2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { ResultSign } from '../RunSigns'
import type { SuiteResult } from '../robotFunctions'
import { LivePreview } from './LivePreview'
import { LiveTestFeed } from './LiveTestFeed'
import { ModuleProgressBar } from './ModuleProgressBar'
import { MODULE_ICONS } from './moduleIcons'
import { type ModuleState, moduleStates } from './moduleStates'

interface SimulationDashboardProps {
  activeModule: string
  results: readonly SuiteResult[]
  isRunning: boolean
}

/** All that the robot can try, each lit up as its results come in, and the page where it lives. */
export function SimulationDashboard({ activeModule, results, isRunning }: SimulationDashboardProps) {
  // With no results and no run, the robot has not started yet, so the modules count as waiting.
  // Once results are there and the run has stopped, those without any become untested.
  const modules = moduleStates(results, { activeModule, isOver: !isRunning && results.length > 0 })
  // Undefined when the active name is not in the list of modules. Then there is no preview, no row
  // is marked and the list stays where it is.
  const active = modules.find(({ module }) => module === activeModule)
  const list = useRef<HTMLUListElement>(null)
  // Handed to the active row alone, so it moves from row to row with the active module.
  const activeRow = useRef<HTMLLIElement>(null)
  // The list alone: the dialog around it stays where it is.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next module is what it follows
  useEffect(() => {
    // Effects run after React has updated the page, so the ref already points at the new row and
    // its measured place is the current one.
    if (list.current && activeRow.current) scrollTo(list.current, activeRow.current)
  }, [activeModule])
  return (
    <div className="grid gap-3">
      <ModuleProgressBar modules={modules} />
      {isRunning && active && (
        <LivePreview title="Robot Test Live Preview" route={active.route} badge={active.routeLabel}>
          <Loader2 aria-hidden className="size-4 animate-spin" />
          Testing: {active.label}
        </LivePreview>
      )}
      <LiveTestFeed results={results} />
      <ul
        ref={list}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached without a mouse
        tabIndex={0}
        aria-label="Modules"
        className={cn(
          'focus-ring relative overflow-y-auto rounded-md border',
          isRunning ? 'max-h-35' : 'max-h-75',
        )}
      >
        {modules.map((module) => (
          <ModuleRow
            key={module.id}
            module={module}
            isActive={module.id === active?.id}
            ref={module.id === active?.id ? activeRow : undefined}
          />
        ))}
      </ul>
      {!isRunning && results.length === 0 && (
        <p className="py-4 text-center text-muted-foreground">
          Start a test to see <strong>live screenshots</strong> of each page as the robot navigates your
          system
        </p>
      )}
    </div>
  )
}

/** By the shortest way: a row that is in sight moves nothing. */
function scrollTo(list: HTMLElement, { offsetTop, offsetHeight }: HTMLElement) {
  // The least scroll position at which the bottom of the row is still in view. The offset counts
  // from the top of the list because the list is positioned (`relative`); without that class it
  // would count from some element further out.
  const lowest = offsetTop + offsetHeight - list.clientHeight
  // For a list 140 high and a row of 40 at 300, `lowest` is 200. From 0 the list goes to 200, from
  // 250 it stays, and from 320 it goes back to 300. The outer `min` comes last, so the top of a
  // row taller than the list wins over its bottom.
  const top = Math.min(offsetTop, Math.max(lowest, list.scrollTop))
  if (top !== list.scrollTop) list.scrollTo({ top, behavior: 'smooth' })
}

interface ModuleRowProps {
  module: ModuleState
  isActive: boolean
  /**
   * Must be passed even when it is undefined, so the caller has to say which row the list follows.
   */
  ref: React.Ref<HTMLLIElement> | undefined
}

function ModuleRow({ module, isActive, ref }: ModuleRowProps) {
  const { id, label, detail, routeLabel, status, testCount, passCount } = module
  // A module without an icon of its own gets the robot's.
  const Icon = MODULE_ICONS[id] ?? Bot
  // Being active goes before having failed: the tint of a failure is left off the active row. The
  // detail line is shown for both.
  const hasFailed = status === 'fail'
  return (
    <li
      ref={ref}
      className={cn(
        'flex items-start gap-2 px-3 py-1.5',
        isActive && 'rounded-md ring-1 ring-primary ring-inset',
        hasFailed && !isActive && 'bg-destructive/8',
        status === 'pass' && !isActive && 'opacity-70',
      )}
    >
      <span className="mt-0.5">
        <ModuleSign status={status} />
      </span>
      <Icon
        aria-hidden
        className={cn(
          'mt-0.5 size-4 shrink-0',
          isActive ? 'text-primary' : hasFailed ? 'text-destructive' : 'text-muted-foreground',
          isActive && id === 'production' && 'animate-spin [animation-duration:3s]',
        )}
      />
      <div className="min-w-0 grow">
        <p className="flex items-center gap-2">
          <span className={cn(isActive && 'font-medium text-primary')}>{label}</span>
          {testCount > 0 && (
            <Badge variant="secondary">
              {passCount}/{testCount}
            </Badge>
          )}
          {isActive && <Badge variant="outline">{routeLabel}</Badge>}
          {status === 'untested' && <span className="text-muted-foreground text-xs">Not tested</span>}
        </p>
        {(isActive || hasFailed) && <p className="text-muted-foreground text-xs">{detail}</p>}
      </div>
    </li>
  )
}

function ModuleSign({ status }: Pick<ModuleState, 'status'>) {
  if (status === 'running')
    return <Loader2 aria-label="Running" className="size-4 animate-spin text-primary" />
  if (status === 'waiting') return <Circle aria-label="Waiting" className="size-4 text-mark" />
  // Hidden from screen readers because the row itself says "Not tested". The waiting and running
  // signs carry a label, as no text in the row says the same.
  if (status === 'untested') return <CircleMinus aria-hidden className="size-4 text-muted-foreground" />
  // What is left here is pass, fail or warn.
  return <ResultSign status={status} />
}
