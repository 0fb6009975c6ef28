import { useQuery } from '@tanstack/react-query'
import { Map as MapIcon } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { FootBar } from '@/ui/page/FootBar'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useAddress } from '@/ui/useAddress'
import { FloorSelector } from '../drawing/FloorSelector'
import { AddTable } from './AddTable'
import { DeleteFloor } from './DeleteFloor'
import { FixturePalette } from './FixturePalette'
import { FloorSections } from './FloorSections'
import { FloorForm } from './floorForms'
import { type Floor, type FloorSection, floorsQuery, sectionsQuery } from './floorPlan'
import { FixturePanel, TablePanel } from './ItemPanels'
import { PlanCanvas } from './PlanCanvas'
import { type LayoutState, useLayout } from './useLayout'

/** Where the tables of a branch stand, drawn while guests sit at them. */
export function FloorPlanDesigner({ branchId }: { branchId: string }) {
  const { data: floors, error, refetch } = useQuery(floorsQuery(branchId))
  const [params, change] = useAddress()
  const [isAdding, setAdding] = useState(false)
  const select = (floorId: string | null) =>
    change((now) => (floorId ? now.set('floor', floorId) : now.delete('floor')))
  if (!floors) {
    return error ? (
      <LoadError what="The floor plan" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-150" />
    )
  }
  const floor = floors.find(({ id }) => id === params.get('floor')) ?? floors[0]
  return (
    <>
      {floor ? (
        // Nothing of one floor may be saved on another.
        <FloorLayout key={floor.id} {...{ branchId, floors, floor, select }} onAdd={() => setAdding(true)} />
      ) : (
        <Section title="Floor Plan Designer" note="Design your restaurant floor layout">
          <EmptyState
            icon={MapIcon}
            title="No Floor Plans Yet"
            description="Create your first floor plan to start designing your restaurant layout. You'll be able to add tables, fixtures, and sections."
            action={{ label: 'Create First Floor', onClick: () => setAdding(true) }}
          />
        </Section>
      )}
      <FormDialog
        open={isAdding}
        onClose={() => setAdding(false)}
        onSaved={(floorId) => {
          setAdding(false)
          select(floorId)
        }}
      >
        <FloorForm branchId={branchId} floorCount={floors.length} />
      </FormDialog>
    </>
  )
}

interface FloorLayoutProps {
  branchId: string
  floors: readonly Floor[]
  floor: Floor
  select: (floorId: string | null) => void
  onAdd: () => void
}

function FloorLayout({ branchId, floors, floor, select, onAdd }: FloorLayoutProps) {
  const layout = useLayout(branchId, floor.id)
  const sections = useQuery(sectionsQuery(floor.id))
  const [selectedId, setSelected] = useState<string | null>(null)
  useLeaveGuard(layout.isDirty)
  const { tables, fixtures, isDirty } = layout
  const error = layout.error ?? sections.error
  const isRead = tables && fixtures && sections.data

  const mayDrop = async () =>
    !isDirty ||
    confirm({
      title: 'You have unsaved changes. Switch floor anyway?',
      consequence: `What you have changed on ${floor.name} has not been saved.`,
      action: 'Switch Floor',
      cancel: 'Keep editing',
      destructive: true,
    })

  return (
    <>
      <div className="mb-3 flex flex-wrap items-center gap-x-6 gap-y-2">
        <div>
          <h2 className="flex items-center gap-2 font-semibold">
            Floor Plan Designer {layout.isVerified && !isDirty && <State>Verified & saved</State>}
          </h2>
          <p className="text-muted-foreground text-xs">Drag tables to position them on the floor plan</p>
        </div>
        <div className="flex items-center gap-2">
          <span className="text-muted-foreground max-sm:hidden">Floor:</span>
          <FloorSelector
            floors={floors}
            selectedFloorId={floor.id}
            onSelect={async (id) => id !== floor.id && (await mayDrop()) && select(id)}
            showAdd
            onAdd={async () => (await mayDrop()) && onAdd()}
          />
          <DeleteFloor
            {...{ branchId, floor }}
            tableCount={tables?.length ?? 0}
            onDeleted={() => select(null)}
          />
        </div>
        {sections.data && <FloorSections {...{ branchId, floor, layout }} sections={sections.data} />}
      </div>
      {isRead ? (
        <div className="grid grid-cols-1 gap-6 lg:grid-cols-[minmax(0,50.125rem)_minmax(13rem,16rem)]">
          <PlanCanvas
            {...{ tables, fixtures, selectedId }}
            colourOf={({ section_id }) => sections.data.find(({ id }) => id === section_id)?.color}
            onSelect={setSelected}
            onPlace={(id, place) =>
              tables.some((table) => table.id === id)
                ? layout.changeTable(id, place)
                : layout.changeFixture(id, place)
            }
          />
          <Tools
            {...{ branchId, floor, layout, selectedId }}
            sections={sections.data}
            onSelect={setSelected}
          />
        </div>
      ) : error ? (
        <LoadError
          what={floor.name}
          error={error}
          onRetry={() => Promise.all([layout.readAgain(), sections.refetch()])}
        />
      ) : (
        <Skeleton className="h-150 max-w-200" />
      )}
      {isDirty && (
        <FootBar className="-mx-4 mt-6 lg:-mx-6 max-sm:mx-0">
          <p className="mr-auto font-semibold">Unsaved changes</p>
          <Button variant="ghost" disabled={layout.isSaving} onClick={layout.discard}>
            Discard
          </Button>
          <Button disabled={layout.isSaving || !isRead} onClick={layout.save}>
            {layout.isSaving ? 'Saving...' : 'Save Layout'}
          </Button>
        </FootBar>
      )}
    </>
  )
}

interface ToolsProps {
  branchId: string
  floor: Floor
  sections: readonly FloorSection[]
  layout: LayoutState
  selectedId: string | null
  onSelect: (id: string | null) => void
}

/** What is selected stands in sight, beside the canvas or right under it, and the fixtures scroll. */
function Tools({ branchId, floor, sections, layout, selectedId, onSelect }: ToolsProps) {
  const table = layout.tables?.find(({ id }) => id === selectedId)
  const fixture = layout.fixtures?.find(({ id }) => id === selectedId)
  return (
    <aside className="flex flex-col gap-5 lg:sticky lg:top-4 lg:h-[min(37.5rem,100dvh-17.5rem)] lg:self-start">
      <AddTable branchId={branchId} floorId={floor.id} tables={layout.allTables ?? []} onAdded={onSelect} />
      <FixturePalette onAdd={(type) => onSelect(layout.addFixture(type))} />
      {fixture && (
        <FixturePanel
          fixture={fixture}
          onChange={(change) => layout.changeFixture(fixture.id, change)}
          onDelete={() => {
            layout.removeFixture(fixture.id)
            onSelect(null)
          }}
        />
      )}
      {table && (
        <TablePanel {...{ table, sections }} onChange={(change) => layout.changeTable(table.id, change)} />
      )}
    </aside>
  )
}
