/*
 * Adds a kitchen station or edits one, depending on whether `station` is null. The schema says
 * what may be saved, `useRecordForm` ties it to the starting values and the save, and `RecordForm`
 * draws the fields around the resulting `form`.
 */
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { Station } from './stations'
import { KITCHEN_STATION_TYPES } from './stationTypes'

/**
 * The name is trimmed before its length is checked, so three spaces are refused like an empty
 * field. `display_order` takes any whole number, 0 included, while `workflow_order` is either null
 * or at least 1.
 */
const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  station_type: z.string(),
  display_order: z.number('Enter a whole number').check(z.int('Enter a whole number')),
  workflow_order: z.nullable(
    z
      .number('Enter a whole number, or none')
      .check(z.int('Enter a whole number'), z.minimum(1, 'Begin at 1')),
  ),
  is_active: z.boolean(),
})

export function StationForm({ branchId, station }: { branchId: string; station: Station | null }) {
  // The starting values of a new station have to fit the schema in all but the name: null is
  // allowed as a step, 0 would not be.
  const form = useRecordForm({
    schema,
    record: station ?? {
      name: '',
      station_type: 'hot',
      display_order: 0,
      workflow_order: null,
      is_active: true,
    },
    save: saveRow('kitchen_stations', { branch_id: branchId }),
    success: station
      ? { title: 'Station updated', description: 'Kitchen station has been updated successfully' }
      : { title: 'Station created', description: 'Kitchen station has been created successfully' },
    failure: 'Error',
  })
  const { control } = form
  // The name is trimmed here as in the schema, so one made of spaces still counts as incomplete.
  return (
    <RecordForm
      form={form}
      title={station ? 'Edit Station' : 'Add Station'}
      saveLabel={station ? 'Update' : 'Create'}
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Station Name" required>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="station_type" label="Station Type">
        {(field) => <Select {...field} options={KITCHEN_STATION_TYPES} />}
      </FormField>
      <FormField control={control} name="display_order" label="Display Order" required>
        {(field) => <NumberField {...field} decimals={0} />}
      </FormField>
      <FormField
        control={control}
        name="workflow_order"
        label="Hand-over Step"
        hint="Leave it empty where dishes begin. What is completed there goes on to the station with step 1, then to step 2."
      >
        {(field) => <NumberField {...field} decimals={0} placeholder="None" />}
      </FormField>
      <FormCheckbox control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}
