/*
 * Filters the tests of a run by search and status, groups what is left by module and lists the
 * groups. The filter and the set of open modules live in the parent as one ShownResults; each
 * control here hands back a changed copy through onShow, and the new props bring the new list. The
 * figures above the list can write the same value, which is how a click there narrows what is
 * shown here.
 */
import { ChevronsDownUp, ChevronsUpDown } from 'lucide-react'
import { groupBy } from '@/shared/groupBy'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Section } from '@/ui/page/Section'
import { ModuleResultGroup } from './ModuleResultGroup'
import type { RobotResult } from './runs'

/** What a figure was clicked for goes before what was chosen beside the search. */
export interface ShownResults {
  search: string
  tab: string
  card: string
  /** The modules whose tests are listed. */
  open: ReadonlySet<string>
}

/**
 * Lets every status through and keeps all modules folded. Clear filters spreads it too, but puts
 * the open modules back in.
 */
export const ALL_SHOWN: ShownResults = { search: '', tab: 'all', card: 'all', open: new Set() }

const STATES = [
  { value: 'all', label: 'All' },
  { value: 'pass', label: 'Pass' },
  { value: 'fail', label: 'Fail' },
  { value: 'warning', label: 'Warn' },
  { value: 'fix', label: 'Fixed' },
]

/**
 * With card 'fail' and tab 'pass' the state is 'fail'; the tab counts only while the card is
 * 'all'.
 */
const stateShown = ({ card, tab }: ShownResults) => (card === 'all' ? tab : card)

/**
 * A test must have the wanted status and carry the search text in at least one of four fields,
 * whatever the case. Fields that are null simply don't match.
 */
export function shownOf(results: readonly RobotResult[], shown: ShownResults): RobotResult[] {
  const state = stateShown(shown)
  // Spaces around the search are ignored, so ' Stock ' finds 'stock count'.
  const words = shown.search.trim().toLowerCase()
  return results.filter(
    ({ status, test_name, module, actual_result, error_log }) =>
      (state === 'all' || status === state) &&
      [test_name, module, actual_result, error_log].some((text) => text?.toLowerCase().includes(words)),
  )
}

interface ResultListProps {
  results: readonly RobotResult[]
  shown: ShownResults
  onShow: (shown: ShownResults) => void
}

export function ResultList({ results, shown, onShow }: ResultListProps) {
  const found = shownOf(results, shown)
  // Tests without a module share one group, which ModuleResultGroup heads as 'Unnamed'.
  const modules = groupBy(found, ({ module }) => module ?? '')
  const state = stateShown(shown)
  const isNarrowed = shown.search !== '' || state !== 'all'
  // Replaces the whole set of open modules and leaves search and filters alone. Expand all passes
  // only the modules found just now, so one that the filter hides is folded when it comes back.
  const open = (modules: Iterable<string>) => onShow({ ...shown, open: new Set(modules) })
  function toggle(module: string) {
    // Works on a copy, because the set in shown belongs to the parent's state.
    const next = new Set(shown.open)
    // delete answers false if the module was not in the set, that is, if it was folded; only then
    // is it added.
    if (!next.delete(module)) next.add(module)
    open(next)
  }
  return (
    <div className="grid gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          text={shown.search}
          onType={(search) => onShow({ ...shown, search })}
          placeholder="Search tests, modules, results…"
        />
        <SegmentedToggle
          options={STATES}
          value={state}
          onChange={(tab) => onShow({ ...shown, tab, card: 'all' })}
        />
        <Button
          size="sm"
          variant="outline"
          aria-label="Expand all"
          title="Expand all"
          onClick={() => open(modules.keys())}
        >
          <ChevronsUpDown />
        </Button>
        <Button
          size="sm"
          variant="outline"
          aria-label="Collapse all"
          title="Collapse all"
          onClick={() => open([])}
        >
          <ChevronsDownUp />
        </Button>
        {isNarrowed && (
          <p role="status" className="ml-auto flex items-center gap-2 text-muted-foreground">
            Showing {count(found.length)} of {count(results.length)} tests
            <Button size="sm" variant="ghost" onClick={() => onShow({ ...ALL_SHOWN, open: shown.open })}>
              Clear filters
            </Button>
          </p>
        )}
      </div>
      <Section title="Test Results by Module" note={`${modules.size} modules`}>
        {modules.size === 0 && <p className="py-6 text-muted-foreground">No tests match your filter.</p>}
        <ul className="border-t">
          {[...modules].map(([module, tests]) => (
            <ModuleResultGroup
              key={module}
              module={module}
              results={tests}
              isOpen={shown.open.has(module)}
              onToggle={() => toggle(module)}
            />
          ))}
        </ul>
      </Section>
    </div>
  )
}
