import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { newId } from '@/shared/ids'
import { useEdited } from '@/ui/record/useEdited'
import { useSave } from '@/ui/record/useSave'
import { inOrder, type PosTable, tablesQuery } from '../tables/tables'
import { fixturesQuery, saveFloorLayout, type TableChange, type TableChanges } from './floorPlan'
import { type Fixture, newFixture, type Placement } from './layout'

const NO_CHANGES: TableChanges = new Map()
/** Long enough to be seen by who looks at the floor. */
const VERIFIED_MS = 3000

const byId = (fixtures: readonly Fixture[]): Record<string, Fixture> =>
  Object.fromEntries(fixtures.map((fixture) => [fixture.id, fixture]))

/**
 * A floor as it is being drawn. Only what was changed here is held: what others do meanwhile, such as a new table, shows
 * beside it.
 */
export function useLayout(branchId: string, floorId: string) {
  const client = useQueryClient()
  const allTables = useQuery(tablesQuery(branchId))
  const storedFixtures = useQuery(fixturesQuery(floorId))
  const [changes, setChanges] = useState(NO_CHANGES)
  const { isDirty: areFixturesChanged, ...drawn } = useEdited(
    byId(storedFixtures.data ?? []),
    'fixtures',
    floorId,
  )

  const stored = useMemo(
    () => allTables.data?.filter(({ floor_plan_id }) => floor_plan_id === floorId),
    [allTables.data, floorId],
  )
  const tables = useMemo(
    () => stored?.map((table) => (changes.has(table.id) ? { ...table, ...changes.get(table.id) } : table)),
    [stored, changes],
  )
  /** What has left the floor since can't be saved there. */
  const waiting = useMemo(
    () => new Map([...changes].filter(([id]) => stored?.some((table) => table.id === id))),
    [changes, stored],
  )
  const fixtures = storedFixtures.data && Object.values(drawn.value)
  const isDirty = waiting.size > 0 || areFixturesChanged

  const changeTable = (id: string, change: TableChange) =>
    setChanges((now) => {
      const before = { ...stored?.find((table) => table.id === id), ...now.get(id) }
      return differs(before, change) ? new Map(now).set(id, { ...now.get(id), ...change }) : now
    })
  const changeFixture = (id: string, change: Partial<Placement>) =>
    drawn.change((now) => (now[id] ? { ...now, [id]: { ...now[id], ...change } } : now))

  const [isVerified, setVerified] = useState(false)
  useEffect(() => {
    if (!isVerified) return
    const seen = setTimeout(() => setVerified(false), VERIFIED_MS)
    return () => clearTimeout(seen)
  }, [isVerified])

  const saving = useSave(
    () =>
      saveFloorLayout({
        branchId,
        floorId,
        tables: stored ?? [],
        fixtures: storedFixtures.data ?? [],
        changes: waiting,
        changedFixtures: fixtures ?? [],
      }),
    {
      success: 'Layout saved and verified',
      failure: 'Save failed',
      onSaved(saved) {
        client.setQueryData<PosTable[]>(tablesQuery(branchId).queryKey, (known = []) =>
          inOrder([...known.filter(({ floor_plan_id }) => floor_plan_id !== floorId), ...saved.tables]),
        )
        client.setQueryData(fixturesQuery(floorId).queryKey, saved.fixtures)
        // What was moved while it saved still waits.
        setChanges((now) => new Map([...now].filter(([id, change]) => changes.get(id) !== change)))
        setVerified(true)
      },
      onFailed() {
        // Somebody else may have changed the floor: the next try counts with that.
        void client.invalidateQueries({ queryKey: ['pos_tables'] })
        void client.invalidateQueries({ queryKey: ['floor_fixtures'] })
        return false
      },
    },
  )
  return {
    /** Undefined until the floor's own have been read. */
    tables,
    fixtures,
    allTables: allTables.data,
    error: allTables.error ?? storedFixtures.error,
    readAgain: () => Promise.all([allTables.refetch(), storedFixtures.refetch()]),
    isDirty,
    isSaving: saving.isPending,
    /** For a moment after the backend has given back what it was sent. */
    isVerified,
    save: async () => void ((await saving.attempt()) && drawn.settle()),
    discard() {
      setChanges(NO_CHANGES)
      drawn.discard()
    },
    changeTable,
    changeFixture,
    addFixture(type: string): string {
      const fixture = newFixture(newId(), type)
      drawn.change((now) => ({ ...now, [fixture.id]: fixture }))
      return fixture.id
    },
    removeFixture: (id: string) => drawn.change(({ [id]: _, ...others }) => others),
    /** Its tables stand in no section any more, also those that were to be put there. */
    leaveSection: (sectionId: string) =>
      setChanges(
        (now) =>
          new Map(
            [...now].map(([id, change]) => [
              id,
              change.section_id === sectionId ? { ...change, section_id: null } : change,
            ]),
          ),
      ),
  }
}

export type LayoutState = ReturnType<typeof useLayout>

const differs = (before: object, change: object): boolean =>
  Object.entries(change).some(([name, value]) => (before as Record<string, unknown>)[name] !== value)
