import { type Guard, guarded } from '@/catalogue/governance/useHqEditGuard'
import { saveRow } from '@/core/writes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { groupSchema, NEW_GROUP } from './modifierGroups'

interface ModifierGroupFormProps {
  tenantId: string
  /** Behind all others. */
  place: number
  guard: Guard
}

export function ModifierGroupForm({ tenantId, place, guard }: ModifierGroupFormProps) {
  const form = useRecordForm({
    schema: groupSchema,
    record: NEW_GROUP,
    save: saveRow('modifier_groups', { tenant_id: tenantId, display_order: place }),
    success: 'Modifier group created',
    refresh: ['modifier_groups'],
  })
  const { control } = form
  const asksInVain = form.watch('is_required') && !form.watch('min_select')
  return (
    <RecordForm
      form={guarded(form, guard, 'Create modifier group')}
      title="New Modifier Group"
      saveLabel="Create"
      savingLabel="Creating..."
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Sugar, Milk, Size" />}
      </FormField>
      <FormSwitch
        control={control}
        name="is_required"
        label="Required selection"
        hint={asksInVain && 'With a minimum of 0, tills go on without a choice.'}
      />
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="min_select" label="Min Select">
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
        <FormField control={control} name="max_select" label="Max Select">
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
      </div>
    </RecordForm>
  )
}
