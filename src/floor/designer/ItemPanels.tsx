import { RotateCw, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import type { PosTable } from '../tables/tables'
import { WholeField } from '../tables/WholeField'
import { ColourDot } from './ColourDot'
import type { FloorSection, TableChange } from './floorPlan'
import { type Fixture, GRID_SIZE, type Placement, TABLE_SIZE, turned } from './layout'
import { fixtureLabel } from './palette'

interface TablePanelProps {
  table: PosTable
  sections: readonly FloorSection[]
  onChange: (change: TableChange) => void
}

export function TablePanel({ table, sections, onChange }: TablePanelProps) {
  const deletion = useSave(() => deleteRow('pos_tables', table.id), {
    success: 'Table deleted',
    refresh: ['pos_tables'],
  })
  async function remove() {
    const isAgreed = await confirm({
      title: 'Delete this table?',
      consequence: `Table ${table.table_number} leaves the floor, and tills show it no longer.`,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate()
  }
  return (
    <Panel
      title={`Table ${table.table_number}`}
      item={table}
      usualSize={TABLE_SIZE}
      onChange={onChange}
      onDelete={remove}
      isDeleting={deletion.isPending}
    >
      <Field label="Capacity">
        {(aria) => (
          <WholeField
            {...aria}
            value={table.capacity}
            otherwise={1}
            onValueChange={(capacity) => onChange({ capacity })}
          />
        )}
      </Field>
      <Field label="Section">
        {(aria) => (
          <Select
            {...aria}
            value={table.section_id ?? ''}
            onValueChange={(id) => onChange({ section_id: id || null })}
            options={[
              { value: '', label: 'No Section' },
              ...sections.map(({ id, name, color }) => ({
                value: id,
                label: (
                  <span className="flex items-center gap-2">
                    <ColourDot colour={color} />
                    {name}
                  </span>
                ),
              })),
            ]}
          />
        )}
      </Field>
    </Panel>
  )
}

interface FixturePanelProps {
  fixture: Fixture
  onChange: (change: Partial<Placement>) => void
  onDelete: () => void
}

export const FixturePanel = ({ fixture, ...props }: FixturePanelProps) => (
  <Panel title={fixtureLabel(fixture.fixture_type)} item={fixture} usualSize={GRID_SIZE} {...props} />
)

interface PanelProps {
  title: string
  item: Placement
  /** Of a side whose field is empty. */
  usualSize: number
  onChange: (change: Partial<Placement>) => void
  onDelete: () => void
  isDeleting?: boolean
  children?: ReactNode
}

function Panel({ title, item, usualSize, onChange, onDelete, isDeleting, children }: PanelProps) {
  return (
    <Section title={title} className="shrink-0 max-lg:order-first lg:border-t lg:pt-4">
      <div className="grid grid-cols-2 gap-3">
        {children}
        <fieldset className="col-span-2">
          <legend className="mb-1.5 text-muted-foreground text-xs">Size (w × h)</legend>
          <div className="grid grid-cols-2 gap-3">
            <WholeField
              aria-label="Width"
              value={item.width}
              otherwise={usualSize}
              onValueChange={(width) => onChange({ width })}
            />
            <WholeField
              aria-label="Height"
              value={item.height}
              otherwise={usualSize}
              onValueChange={(height) => onChange({ height })}
            />
          </div>
        </fieldset>
        {/* While something waits to be saved, the help stands over this row's end. */}
        <div className="col-span-2 grid grid-cols-2 gap-3 lg:in-[body:has([data-foot-bar])]:pr-9">
          <Button variant="outline" onClick={() => onChange({ rotation: turned(item.rotation) })}>
            <RotateCw />
            Rotate
          </Button>
          <Button variant="outline" disabled={isDeleting} onClick={onDelete}>
            <Trash2 />
            Delete
          </Button>
        </div>
      </div>
    </Section>
  )
}
