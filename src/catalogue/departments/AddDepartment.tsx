import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createDepartment, type ListedDepartment } from './departments'

const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  parent_id: z.string(),
  description: z.string().check(z.trim()),
})

interface AddDepartmentProps {
  tenantId: string
  majors: readonly ListedDepartment[]
  parentId: string
}

export function AddDepartment({ tenantId, majors, parentId }: AddDepartmentProps) {
  const form = useRecordForm({
    schema,
    record: { name: '', parent_id: parentId, description: '' },
    save: ({ id, values }) =>
      createDepartment(tenantId, {
        id,
        name: values.name,
        parentId: values.parent_id || null,
        description: values.description || null,
        sortOrder: (majors.find((major) => major.id === values.parent_id)?.minors ?? majors).length,
      }),
    success: (_, { values }) => (values.parent_id ? 'Minor department created' : 'Major department created'),
    failure: 'Failed to create',
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Add Department"
      subtitle="Create a major department, or pick a parent to add a minor (sub) department."
      saveLabel="Create"
      savingLabel="Creating..."
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} placeholder="e.g. Beverages" />}
      </FormField>
      <FormField control={control} name="parent_id" label="Parent (optional)">
        {(field) => (
          <Select
            {...field}
            options={[
              { value: '', label: 'None — create as Major' },
              ...majors.map(({ id, name }) => ({ value: id, label: `Under: ${name}` })),
            ]}
          />
        )}
      </FormField>
      <FormField control={control} name="description" label="Description (optional)">
        {(field) => <Textarea {...field} rows={3} placeholder="What lives in this department?" />}
      </FormField>
    </RecordForm>
  )
}
