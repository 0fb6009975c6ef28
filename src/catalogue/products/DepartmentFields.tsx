import { useQuery } from '@tanstack/react-query'
import { useController } from 'react-hook-form'
import { createDepartment } from '@/catalogue/departments/departments'
import { newId } from '@/shared/ids'
import { Field } from '@/ui/fields/Field'
import { useSave } from '@/ui/record/useSave'
import { OptionalSelect } from './OptionalSelect'
import type { ProductControl } from './ProductFields'
import { departmentChoices } from './productLookups'

/** A product stands in a minor department, or in a major one itself: two choices of one value. */
export function DepartmentFields({ control, tenantId }: { control: ProductControl; tenantId: string }) {
  const { field } = useController({ control, name: 'department_group_id' })
  const { value, onChange, disabled } = field
  const { data = [] } = useQuery(departmentChoices(tenantId))
  const chosen = data.find(({ id }) => id === value)
  const majorId = chosen?.parent_id ?? chosen?.id ?? ''
  const majors = data.filter(({ parent_id: parentId }) => !parentId)
  const minors = data.filter(({ parent_id: parentId }) => majorId && parentId === majorId)

  const { mutate: create } = useSave(
    async ({ name, parentId }: { name: string; parentId: string | null }) => {
      const id = newId()
      const sortOrder = (parentId ? minors : majors).length
      await createDepartment(tenantId, { id, name, parentId, description: null, sortOrder })
      return id
    },
    {
      success: (_, { parentId }) => (parentId ? 'Minor department created' : 'Major department created'),
      failure: 'Failed',
      refresh: ['department_groups'],
      onSaved: (id) => onChange(id),
    },
  )

  return (
    <>
      <Field label="Major Department" className="sm:col-span-2">
        {(aria) => (
          <OptionalSelect
            {...aria}
            ref={field.ref}
            name="major"
            disabled={disabled}
            value={majorId}
            onValueChange={onChange}
            onBlur={field.onBlur}
            rows={majors}
            placeholder="Select major dept"
            nothing="No departments yet"
            onCreate={(name) => create({ name, parentId: null })}
            newLabel="New major dept…"
          />
        )}
      </Field>
      <Field label="Minor Department" className="sm:col-span-2">
        {(aria) => (
          <OptionalSelect
            {...aria}
            ref={NOT_FOCUSED}
            name="minor"
            disabled={disabled || !majorId}
            value={value === majorId ? '' : value}
            onValueChange={(id) => onChange(id || majorId)}
            onBlur={field.onBlur}
            rows={minors}
            placeholder={majorId ? 'Select minor dept' : 'Select major first'}
            nothing={majorId ? 'No minor depts' : 'Select major first'}
            onCreate={(name) => create({ name, parentId: majorId })}
            newLabel="New minor dept…"
          />
        )}
      </Field>
    </>
  )
}

/** A fault leads to the first of the two. */
const NOT_FOCUSED = () => {}
