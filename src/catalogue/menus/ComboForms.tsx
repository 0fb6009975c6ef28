import { useMemo } from 'react'
import { type Guard, guarded } from '@/catalogue/governance/useHqEditGuard'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { saveRow } from '@/core/writes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  type Combo,
  type ComboGroup,
  comboGroupSchema,
  comboItemSchema,
  comboSchema,
  NEW_COMBO,
  NEW_COMBO_GROUP,
  NEW_COMBO_ITEM,
} from './combos'
import { placeBehind } from './order'

const REFRESHED = ['combos']

export function ComboForm({
  tenantId,
  combo,
  guard,
}: {
  tenantId: string
  combo: Combo | null
  guard: Guard
}) {
  const form = useRecordForm({
    schema: comboSchema,
    record: combo ?? NEW_COMBO,
    save: saveRow('combos', { tenant_id: tenantId }),
    success: combo ? 'Combo updated' : 'Combo created',
    refresh: REFRESHED,
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Save combo')}
      title={combo ? 'Edit Combo' : 'New Combo'}
      incomplete={!form.watch('name').trim() || form.watch('price') === null}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Burger Meal Deal" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={3} placeholder="Optional description" />}
      </FormField>
      <FormField control={control} name="price" label="Combo Price (incl. VAT)" required>
        {(field) => <NumberField {...field} prefix="R" min={0} placeholder="79.90" />}
      </FormField>
      <FormSwitch control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}

export function ComboGroupForm({ combo, guard }: { combo: Combo; guard: Guard }) {
  const form = useRecordForm({
    schema: comboGroupSchema,
    record: NEW_COMBO_GROUP,
    save: saveRow('combo_groups', { combo_id: combo.id, display_order: placeBehind(combo.groups) }),
    success: 'Choice group added',
    refresh: REFRESHED,
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Add choice group')}
      title="Add Choice Group"
      subtitle={combo.name}
      saveLabel="Add Group"
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Group Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Choose your Side" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="min_select" label="Min Selections">
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
        <FormField control={control} name="max_select" label="Max Selections">
          {(field) => <NumberField {...field} min={1} decimals={0} />}
        </FormField>
      </div>
    </RecordForm>
  )
}

export function ComboItemForm({ group, guard }: { group: ComboGroup; guard: Guard }) {
  const form = useRecordForm({
    schema: useMemo(() => comboItemSchema(group), [group]),
    record: NEW_COMBO_ITEM,
    save: saveRow('combo_group_items', { group_id: group.id, display_order: placeBehind(group.items) }),
    success: 'Product added to group',
    refresh: REFRESHED,
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Add product to group')}
      title="Add Product to Group"
      subtitle={group.name}
      saveLabel="Add"
      incomplete={!form.watch('product_id')}
    >
      <FormField control={control} name="product_id" label="Product" required>
        {(field) => <ProductSelect {...field} priced />}
      </FormField>
      <FormField
        control={control}
        name="price_adjustment"
        label="Price Adjustment (upgrade/discount)"
        hint="Positive = upgrade surcharge, negative = discount"
      >
        {(field) => <NumberField {...field} prefix="R" placeholder="0.00" />}
      </FormField>
    </RecordForm>
  )
}
