/*
 * Two dialogs that each add one row: a floor to a branch, or a section to a floor. Each hands a
 * schema, a starting record and a save function to useRecordForm, then passes the form it gets
 * back to RecordForm and to the fields. The ids of the parent rows go to saveRow directly, so they
 * are never fields that somebody could edit.
 */
import { useQueryClient } from '@tanstack/react-query'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { ColourInput } from '@/ui/fields/ColourInput'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'

/**
 * Trimmed before it is measured, so a name of three spaces becomes empty and is refused. Both
 * schemas share this rule.
 */
const name = z.string().check(z.trim(), z.minLength(1, 'Enter a name'))
const floorSchema = z.object({ name, floor_level: z.nullable(z.int()) })

export function FloorForm({ branchId, floorCount }: { branchId: string; floorCount: number }) {
  const client = useQueryClient()
  // The count also serves as the suggested level: with two floors there already, the new one
  // starts at 2, and the first one starts at 0.
  const isFirst = floorCount === 0
  const form = useRecordForm({
    schema: floorSchema,
    record: { name: isFirst ? 'Ground Floor' : '', floor_level: floorCount },
    // The schema lets an emptied level through as null, and it is written as 0 here. The rest of
    // the change passes on untouched.
    save: ({ changes, ...change }) =>
      saveRow('floor_plans', { branch_id: branchId })({
        ...change,
        changes: { ...changes, floor_level: changes.floor_level ?? 0 },
      }),
    success: 'Floor added',
    // It is opened next.
    onSaved: () => client.invalidateQueries({ queryKey: ['floor_plans'] }),
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={isFirst ? 'Create First Floor' : 'Add Floor Level'}
      saveLabel={isFirst ? 'Create Floor' : 'Add Floor'}
      savingLabel={isFirst ? 'Creating...' : 'Adding...'}
      incomplete={!form.watch('name')}
    >
      <FormField control={control} name="name" label="Floor Name">
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g., Ground Floor" />}
      </FormField>
      <FormField control={control} name="floor_level" label="Level (ordering)">
        {(field) => <NumberField {...field} decimals={0} className="w-24" />}
      </FormField>
    </RecordForm>
  )
}

const USUAL_COLOUR = '#3B82F6'
/**
 * Anchored at both ends and blind to case: #3b82f6 passes, #fff and a bare 3B82F6 do not.
 */
const sectionSchema = z.object({
  name,
  color: z
    .string()
    .check(z.regex(/^#[\da-f]{6}$/i, 'Enter a hash sign and six digits or letters from A to F')),
})

export function SectionForm({ branchId, floorId }: { branchId: string; floorId: string }) {
  // The record starts without a name, which keeps the form incomplete until one is typed. The
  // colour it starts with already passes the schema.
  const form = useRecordForm({
    schema: sectionSchema,
    record: { color: USUAL_COLOUR },
    save: saveRow('floor_sections', { branch_id: branchId, floor_plan_id: floorId }),
    success: 'Section added',
    refresh: ['floor_sections'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Add Section"
      saveLabel="Add Section"
      savingLabel="Adding..."
      incomplete={!form.watch('name')}
    >
      <FormField control={control} name="name" label="Section Name">
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g., Bar, Patio, Dining" />}
      </FormField>
      <FormField control={control} name="color" label="Color">
        {(field) => <ColourInput {...field} placeholder={USUAL_COLOUR} />}
      </FormField>
    </RecordForm>
  )
}
