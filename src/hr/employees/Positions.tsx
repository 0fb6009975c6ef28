import { useQuery } from '@tanstack/react-query'
import { saveRow } from '@/core/writes'
import { money } from '@/shared/officeText'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'
import { labelIn, OCCUPATIONAL_LEVELS } from './choices'
import { StructureList } from './StructureList'
import { ACTIVE_FIELD, paidPositionSchema, positionSchema, positionsOf } from './structure'

type Position = Awaited<ReturnType<ReturnType<typeof positionsOf>['queryFn']>>[number]

const salaryBand = ({ min_salary, max_salary }: Position) =>
  min_salary || max_salary ? `${money(min_salary ?? 0)} – ${money(max_salary ?? 0)}` : '—'

export default function Positions({ tenantId }: HrProps) {
  const found = useQuery(positionsOf(tenantId))
  const { holds } = usePayrollScope()
  // They are the same for all stores.
  const keeps = holds('manage_staff', null)
  return (
    <StructureList
      table="hr_positions"
      name="Position"
      found={found}
      columns={[
        { key: 'title', header: 'Title', searchable: true },
        {
          key: 'occupational_level',
          header: 'Occupational Level',
          hideOnPhone: true,
          value: ({ occupational_level }) => labelIn(OCCUPATIONAL_LEVELS, occupational_level),
        },
        ...(holds('pay_staff')
          ? [
              {
                key: 'max_salary' as const,
                header: 'Salary Band',
                numeric: true,
                width: 240,
                hideOnPhone: 'entirely' as const,
                cell: salaryBand,
              },
            ]
          : []),
      ]}
      nameOf={({ title }) => title}
      mayAdd={keeps}
      mayChange={() => keeps}
      form={(position) => <PositionForm tenantId={tenantId} position={position} />}
    />
  )
}

function PositionForm({ tenantId, position }: { tenantId: string; position: Position | null }) {
  const seesPay = usePayrollScope().holds('pay_staff', null)
  const { control, ...form } = useRecordForm({
    schema: (seesPay ? paidPositionSchema : positionSchema) as typeof paidPositionSchema,
    record: position ?? { is_active: true },
    save: saveRow('hr_positions', { tenant_id: tenantId }),
    success: position ? 'Updated' : 'Created',
    refresh: ['hr_positions', 'hr_employees'],
  })
  return (
    <RecordForm
      form={form}
      title={position ? 'Edit Position' : 'New Position'}
      saveLabel={position ? 'Update' : 'Create'}
    >
      <FormField control={control} name="title" label="Title" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="occupational_level" label="Occupational Level (EE)">
        {(field) => <Select {...field} placeholder="Select level..." options={OCCUPATIONAL_LEVELS} />}
      </FormField>
      {seesPay && (
        <div className="grid grid-cols-2 gap-4">
          <FormField control={control} name="min_salary" label="Min Salary">
            {(field) => <NumberField {...field} min={0} prefix="R" />}
          </FormField>
          <FormField control={control} name="max_salary" label="Max Salary">
            {(field) => <NumberField {...field} min={0} prefix="R" />}
          </FormField>
        </div>
      )}
      <FormCheckbox control={control} {...ACTIVE_FIELD} />
    </RecordForm>
  )
}
