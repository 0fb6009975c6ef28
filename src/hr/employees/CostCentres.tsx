import { useQuery } from '@tanstack/react-query'
import { saveRow } from '@/core/writes'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { HrProps } from '../hrSections'
import { StructureList } from './StructureList'
import { ACTIVE_FIELD, costCentreSchema, costCentresOf } from './structure'
import { useOwner } from './useOwner'

type CostCentre = Awaited<ReturnType<ReturnType<typeof costCentresOf>['queryFn']>>[number]

export default function CostCentres({ tenantId }: HrProps) {
  const found = useQuery(costCentresOf(tenantId))
  const { newOnesFor, keeps } = useOwner()
  return (
    <StructureList
      table="hr_cost_centres"
      name="Cost Centre"
      found={found}
      columns={[
        { key: 'code', header: 'Code', width: 110, searchable: true },
        { key: 'name', header: 'Name', searchable: true },
        {
          key: 'gl_account_code',
          header: 'GL Account',
          width: 140,
          hideOnPhone: 'entirely',
          cell: ({ gl_account_code }) => gl_account_code || '—',
        },
      ]}
      nameOf={({ code, name }) => `${code} – ${name}`}
      mayAdd={keeps(newOnesFor)}
      mayChange={({ branch_id }) => keeps(branch_id)}
      form={(costCentre) => (
        <CostCentreForm tenantId={tenantId} branchId={newOnesFor} costCentre={costCentre} />
      )}
    />
  )
}

function CostCentreForm({ tenantId, branchId, costCentre }: HrProps & { costCentre: CostCentre | null }) {
  const { control, ...form } = useRecordForm({
    schema: costCentreSchema,
    record: costCentre ?? { is_active: true },
    save: saveRow('hr_cost_centres', { tenant_id: tenantId, branch_id: branchId }),
    success: costCentre ? 'Updated' : 'Created',
  })
  return (
    <RecordForm
      form={form}
      title={costCentre ? 'Edit Cost Centre' : 'New Cost Centre'}
      saveLabel={costCentre ? 'Update' : 'Create'}
    >
      <FormField control={control} name="code" label="Code" required>
        {(field) => (
          <Input
            {...field}
            autoComplete="off"
            placeholder="CC-001"
            onValueChange={(typed) => field.onValueChange(typed.toUpperCase())}
          />
        )}
      </FormField>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField
        control={control}
        name="gl_account_code"
        label="GL Account Code"
        hint="Pay runs book the wages of its people there."
      >
        {(field) => <Input {...field} placeholder="7100" />}
      </FormField>
      <FormCheckbox control={control} {...ACTIVE_FIELD} />
    </RecordForm>
  )
}
