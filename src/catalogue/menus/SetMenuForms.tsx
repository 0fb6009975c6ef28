import { type Guard, guarded } from '@/catalogue/governance/useHqEditGuard'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { saveRow } from '@/core/writes'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  type CourseLimit,
  limitSchema,
  NEW_SET_MENU,
  type NewSetMenuItem,
  SET_MENU_COURSE_GROUPS,
  type SetMenu,
  saveLimit,
  setMenuItemSchema,
  setMenuSchema,
} from './setMenus'

const COURSES = SET_MENU_COURSE_GROUPS.map((course) => ({ value: course, label: course }))

export function SetMenuForm({ tenantId, guard }: { tenantId: string; guard: Guard }) {
  const form = useRecordForm({
    schema: setMenuSchema,
    record: NEW_SET_MENU,
    save: saveRow('set_menus', { tenant_id: tenantId }),
    success: 'Set menu created',
    refresh: ['set_menus'],
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Create set menu')}
      title="New Set Menu"
      saveLabel="Create"
      savingLabel="Creating..."
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="Lunch Special" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} placeholder="Pick 1 starter + 1 main + 1 dessert" />}
      </FormField>
      <FormField control={control} name="price" label="Price (R)">
        {(field) => <NumberField {...field} prefix="R" min={0} />}
      </FormField>
    </RecordForm>
  )
}

interface InMenuProps<Values> {
  menu: SetMenu
  guard: Guard
  /** What was entered last: the next one is often for the same course. */
  last: Values
  onSaved: (values: Values) => void
}

export function SetMenuItemForm({ menu, last, guard, onSaved }: InMenuProps<NewSetMenuItem>) {
  const form = useRecordForm({
    schema: setMenuItemSchema,
    record: last,
    save: saveRow('set_menu_items', { set_menu_id: menu.id }),
    success: 'Item added to set menu',
    refresh: ['set_menu_items'],
    onSaved: (_, { values }) => onSaved(values),
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Add set menu item')}
      title="Add Item to Set Menu"
      subtitle={menu.name}
      saveLabel="Add"
      incomplete={!form.watch('product_id')}
    >
      <FormField control={control} name="course_group" label="Course Group">
        {(field) => <Select {...field} options={COURSES} />}
      </FormField>
      <FormField control={control} name="product_id" label="Product" required>
        {(field) => <ProductSelect {...field} priced />}
      </FormField>
      <FormField control={control} name="price_adjustment" label="Price Adjustment (R)">
        {(field) => <NumberField {...field} prefix="R" />}
      </FormField>
    </RecordForm>
  )
}

export function CourseLimitForm({ menu, last, guard, onSaved }: InMenuProps<CourseLimit>) {
  const form = useRecordForm({
    schema: limitSchema,
    record: last,
    save: saveLimit(menu.id),
    success: 'Limit saved',
    refresh: ['set_menu_limits'],
    onSaved: (_, { values }) => onSaved(values),
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Save course limit')}
      title="Course Selection Limits"
      subtitle={menu.name}
      saveLabel="Save Limit"
    >
      <FormField control={control} name="course_group" label="Course Group">
        {(field) => <Select {...field} options={COURSES} />}
      </FormField>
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
