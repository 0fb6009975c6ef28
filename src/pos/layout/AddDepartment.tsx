/*
 * Shows the form for a new department, with a live preview of its tile. The values live in the
 * record form; `save` hands them to `addDepartment` with the existing departments, and after that
 * the chosen colour goes up through `onAdded`. The parent passes a colour in as the starting
 * value, so it can carry the last one over to the next department.
 */
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { resolveButtonIcon } from '../buttons/buttonIcons'
import { DepartmentTile } from '../grid/DepartmentTiles'
import { ColourChoice } from './ColourChoice'
import { departmentChoices } from './departmentList'
import { IconChoice } from './IconChoice'
import { addDepartment, DEPARTMENT_QUERIES, type Department } from './posLayout'

/**
 * The name is trimmed before its length is checked, so spaces alone are refused. In `parent_id`
 * and `button_icon` an empty string means no choice, because the fields work with strings; `save`
 * turns it into null.
 */
const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  button_icon: z.string(),
  parent_id: z.string(),
  button_color: z.string(),
})

interface AddDepartmentProps {
  tenantId: string
  departments: readonly Department[]
  /** Of the department that was added last. */
  colour: string
  onAdded: (colour: string) => void
}

export function AddDepartment({ tenantId, departments, colour, onAdded }: AddDepartmentProps) {
  const form = useRecordForm({
    schema,
    record: { name: '', button_icon: '', parent_id: '', button_color: colour },
    save: ({ id, values }) =>
      addDepartment(tenantId, departments, {
        id,
        name: values.name,
        parent_id: values.parent_id || null,
        button_color: values.button_color,
        button_icon: values.button_icon || null,
      }),
    success: 'Department added',
    refresh: DEPARTMENT_QUERIES,
    // Runs after a successful save and takes the colour from the submitted values, not from what
    // the form shows by then.
    onSaved: (_, { values }) => onAdded(values.button_color),
  })
  // Watching these makes the preview and the two choosers follow each change. The choosers aren't
  // bound by a `FormField`, so they get their value from here and write back with `setValue`.
  const [name, icon, chosen] = form.watch(['name', 'button_icon', 'button_color'])
  const { control } = form
  return (
    <RecordForm form={form} title="Add Department" saveLabel="Add Department" incomplete={!name.trim()}>
      <FormField control={control} name="name" label="Department Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Burgers, Drinks, Desserts" />}
      </FormField>
      <FormField control={control} name="parent_id" label="Parent Department (optional)">
        {(field) => (
          <SearchSelect
            {...field}
            placeholder="Top level (Screen 1)"
            options={[{ value: '', label: 'Top Level (Screen 1)' }, ...departmentChoices(departments)]}
          />
        )}
      </FormField>
      <IconChoice
        label="Icon (optional)"
        value={icon}
        onChoose={(next) => form.setValue('button_icon', next ?? '', { shouldDirty: true })}
      />
      <ColourChoice
        label="Color"
        pickerLabel="Custom color"
        value={chosen}
        onChoose={(next) => form.setValue('button_color', next ?? '', { shouldDirty: true })}
      />
      <div>
        <p className="mb-1.5 text-muted-foreground text-xs">Preview</p>
        <div inert data-density="till" className="grid h-32 w-44 text-lg">
          <DepartmentTile
            department={{ name: name.trim() || 'Department', image_url: null }}
            icon={resolveButtonIcon({ name, button_icon: icon })}
            colour={chosen}
          />
        </div>
      </div>
    </RecordForm>
  )
}
