/*
 * Sums up the newest stored run in four tiles, taking two queries in turn: the runs first, then
 * the rows of the first one. Until the rows are there, each tile shows a dash.
 */
import { useQuery } from '@tanstack/react-query'
import { Tile } from '../RunProgress'
import { robotRuns, rowsOfRun } from '../runs'
import { minutesFor } from './visualRun'
import { stepOf } from './visualSteps'

const SECURITY = 'security'

/** What the suite holds: as much as it last tried. Before the first run nobody knows. */
export function SuiteSize() {
  const newest = useQuery(robotRuns).data?.[0]
  // Held back until a run is known, since there is no id to ask with before that.
  const { data } = useQuery({ ...rowsOfRun(newest?.id ?? ''), enabled: newest !== undefined })
  const results = data?.results
  const modules = results && new Set(results.map(({ module }) => module)).size
  // Counted by step, so the results of all modules that belong to the security step are taken
  // together.
  const security = results?.filter(({ module }) => stepOf(module ?? '').id === SECURITY).length
  return (
    <dl className="grid w-full max-w-lg grid-cols-2 gap-2 sm:grid-cols-4">
      <Tile label="Test Cases" value={results?.length ?? '—'} />
      <Tile label="Modules" value={modules ?? '—'} />
      <Tile label="Security Tests" value={security ?? '—'} />
      <Tile label="Est. Duration" value={results ? `~${minutesFor(results)}min` : '—'} />
    </dl>
  )
}
