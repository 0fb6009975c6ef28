import { useQuery } from '@tanstack/react-query'
import { saveRow } from '@/core/writes'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { HrProps } from '../hrSections'
import { StructureList } from './StructureList'
import { ACTIVE_FIELD, departmentSchema, departmentsOf } from './structure'
import { useOwner } from './useOwner'

type Department = Awaited<ReturnType<ReturnType<typeof departmentsOf>['queryFn']>>[number]

export default function Departments({ tenantId }: HrProps) {
  const found = useQuery(departmentsOf(tenantId))
  const { newOnesFor, keeps } = useOwner()
  return (
    <StructureList
      table="hr_departments"
      name="Department"
      found={found}
      columns={[
        { key: 'name', header: 'Name', searchable: true },
        { key: 'code', header: 'Code', width: 120, searchable: true, cell: ({ code }) => code || '—' },
      ]}
      nameOf={({ name }) => name}
      mayAdd={keeps(newOnesFor)}
      mayChange={({ branch_id }) => keeps(branch_id)}
      form={(department) => (
        <DepartmentForm tenantId={tenantId} branchId={newOnesFor} department={department} />
      )}
    />
  )
}

function DepartmentForm({ tenantId, branchId, department }: HrProps & { department: Department | null }) {
  const { control, ...form } = useRecordForm({
    schema: departmentSchema,
    record: department ?? { is_active: true },
    save: saveRow('hr_departments', { tenant_id: tenantId, branch_id: branchId }),
    success: department ? 'Department updated' : 'Department created',
  })
  return (
    <RecordForm
      form={form}
      title={department ? 'Edit Department' : 'New Department'}
      saveLabel={department ? 'Update' : 'Create'}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="code" label="Code">
        {(field) => <Input {...field} placeholder="e.g. OPS, HR, FIN" />}
      </FormField>
      <FormCheckbox control={control} {...ACTIVE_FIELD} />
    </RecordForm>
  )
}
