import { Circle, type LucideIcon, RectangleHorizontal, Square } from 'lucide-react'
import { useState } from 'react'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { type PosTable, tableFields, USUAL_CAPACITY } from '../tables/tables'
import { WholeField } from '../tables/WholeField'
import { placeTable } from './floorPlan'
import { NEW_TABLE_PLACE } from './layout'

type Shape = 'square' | 'round' | 'rectangle'

const SHAPES: { shape: Shape; label: string; icon: LucideIcon }[] = [
  { shape: 'square', label: 'Square', icon: Square },
  { shape: 'round', label: 'Round', icon: Circle },
  { shape: 'rectangle', label: 'Rect', icon: RectangleHorizontal },
]

interface AddTableProps {
  branchId: string
  floorId: string
  /** All of the branch: numbers are unique there. */
  tables: readonly PosTable[]
  onAdded: (tableId: string) => void
}

/** New tables, and those that no till shows because they stand on no floor. */
export function AddTable({ branchId, floorId, tables, onAdded }: AddTableProps) {
  const [shape, setShape] = useState<Shape | null>(null)
  const placing = useSave((table: PosTable) => placeTable(floorId, table), {
    refresh: ['pos_tables'],
    onSaved: ({ id }) => onAdded(id),
  })
  const unplaced = tables.filter(({ floor_plan_id }) => !floor_plan_id)
  return (
    <Section title="Add Table">
      <div className="grid grid-cols-3 gap-2">
        {SHAPES.map(({ shape, label, icon: Icon }) => (
          <Button key={shape} variant="outline" size="sm" className="px-1" onClick={() => setShape(shape)}>
            <Icon />
            {label}
          </Button>
        ))}
      </div>
      {unplaced.length > 0 && (
        <div className="mt-3">
          <p className="mb-1.5 text-muted-foreground text-xs">On no floor yet. Press one to put it here:</p>
          <div className="flex max-h-24 flex-wrap gap-1.5 overflow-y-auto">
            {unplaced.map((table) => (
              <Button
                key={table.id}
                variant="outline"
                size="sm"
                instantTouch={false}
                aria-label={`Put table ${table.table_number} on this floor`}
                disabled={placing.isPending}
                onClick={() => placing.mutate(table)}
              >
                {table.table_number}
              </Button>
            ))}
          </div>
        </div>
      )}
      <FormDialog
        open={shape !== null}
        onClose={() => setShape(null)}
        onSaved={(id) => {
          setShape(null)
          onAdded(id)
        }}
      >
        <TableForm {...{ branchId, floorId, tables }} shape={shape ?? 'square'} />
      </FormDialog>
    </Section>
  )
}

type TableFormProps = Omit<AddTableProps, 'onAdded'> & { shape: Shape }

function TableForm({ branchId, floorId, tables, shape }: TableFormProps) {
  const form = useRecordForm({
    schema: z.object({
      ...tableFields(tables, { taken: 'Table number already exists' }),
      shape: z.enum(['square', 'round', 'rectangle']),
    }),
    record: { capacity: USUAL_CAPACITY, shape },
    save: saveRow('pos_tables', { branch_id: branchId, floor_plan_id: floorId, ...NEW_TABLE_PLACE }),
    success: 'Table added',
    refresh: ['pos_tables'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Add Table"
      saveLabel="Add Table"
      savingLabel="Adding..."
      incomplete={!form.watch('table_number')}
    >
      <FormField control={control} name="table_number" label="Table Number">
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g., T1, A1" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="capacity" label="Capacity">
          {(field) => <WholeField {...field} otherwise={USUAL_CAPACITY} />}
        </FormField>
        <FormField control={control} name="shape" label="Shape">
          {(field) => (
            <Select
              {...field}
              options={[
                { value: 'square', label: 'Square' },
                { value: 'round', label: 'Round' },
                { value: 'rectangle', label: 'Rectangle' },
              ]}
            />
          )}
        </FormField>
      </div>
    </RecordForm>
  )
}
