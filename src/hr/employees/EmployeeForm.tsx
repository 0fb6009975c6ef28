import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordForm } from '@/ui/record/RecordForm'
import { useFaultInSight } from '@/ui/record/useFaultInSight'
import { type RecordChange, useRecordForm } from '@/ui/record/useRecordForm'
import { usePayrollScope } from '../PayrollScopeProvider'
import { EmergencyContacts } from './EmergencyContacts'
import { EmployeeField } from './EmployeeFields'
import { EmploymentFields } from './EmploymentFields'
import {
  drawEmployeeNumber,
  type Employee,
  employeeSchema,
  NEW_EMPLOYEE,
  papersSchema,
  saveEmployee,
} from './employeeRecord'
import { EMPLOYEE_SECTIONS } from './employeeSections'
import { colleaguesOf, employeeName } from './employees'
import { departmentsOf, positionsOf } from './structure'

/** One employee in eight parts. Who keeps the papers of staff without paying them gets those without pay. */
export function EmployeeForm({ employee }: { employee: Employee | null }) {
  const { tenantId, branchId, holds } = usePayrollScope()
  const client = useQueryClient()
  const { data: colleagues } = useQuery(colleaguesOf(tenantId))
  const { data: positions = [] } = useQuery(positionsOf(tenantId))
  const { data: departments = [] } = useQuery(departmentsOf(tenantId))
  const place = employee ? employee.branch_id : branchId
  const seesPay = holds('pay_staff', place)
  const isOwn = useAuth().user?.id === employee?.user_id
  // Nobody else could change theirs.
  const mayChangeOwn = useMayDecide(tenantId).forCompany
  const readOnly = isOwn && !mayChangeOwn
  const [begun] = useState(() => ({
    ...NEW_EMPLOYEE,
    branch_id: branchId,
    employee_number: drawEmployeeNumber(colleagues),
  }))
  const save = saveEmployee(tenantId, employee?.account_id ?? null, { positions, departments })
  const schema = (seesPay ? employeeSchema : papersSchema) as typeof employeeSchema
  const form = useRecordForm({
    schema,
    record: employee ?? begun,
    save: (change: RecordChange<Parameters<typeof save>[0]['values']>) =>
      save(change).catch((error) => {
        // A part of it may stand there now.
        void client.invalidateQueries({ queryKey: ['hr_employees'] })
        throw error
      }),
    success: employee ? 'Employee updated' : 'Employee created',
    refresh: ['hr_employees', 'hr_positions'],
  })
  const { control, watch } = form
  const sections = EMPLOYEE_SECTIONS.filter(({ forPay }) => seesPay || !forPay)
  const [open, setOpen] = useState(sections[0]!.key)
  useFaultInSight(control, (names) => {
    const atFault = sections.filter(({ fields, more = [] }) =>
      [...fields.map(({ name }) => name), ...more].some((name) => names.has(name)),
    )
    if (atFault[0] && !atFault.some(({ key }) => key === open)) setOpen(atFault[0].key)
  })
  const { note, fields } = sections.find(({ key }) => key === open)!
  return (
    <RecordForm
      form={form}
      title={employee ? employeeName(employee) : 'New Employee'}
      state={employee && <State>{employee.employee_number}</State>}
      readOnly={readOnly}
      saveLabel={employee ? 'Save Changes' : 'Create Employee'}
      tabs={
        <Tabs value={open} onValueChange={setOpen} className="min-w-0">
          <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
            {sections.map(({ key, label }) => (
              <TabsTrigger key={key} value={key} className="px-2.5">
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      }
    >
      <div className="grid grid-cols-1 content-start gap-4 sm:min-h-104 sm:grid-cols-6">
        {note && <p className="text-muted-foreground text-xs sm:col-span-6">{note}</p>}
        {fields.map(
          (field) =>
            field.name in schema.shape && <EmployeeField key={field.name} control={control} field={field} />,
        )}
        {open === 'contact' && employee && !readOnly && holds('manage_staff', place) && (
          <div className="sm:col-span-6">
            <EmergencyContacts employeeId={employee.id} />
          </div>
        )}
        {open === 'employment' && (
          <EmploymentFields
            control={control}
            employeeId={employee?.id ?? null}
            isTerminated={watch('employment_status') === 'terminated'}
            stored={employee ?? {}}
            seesPay={seesPay}
          />
        )}
        {open === 'tax' && watch('tax_status') === 'directive' && (
          <FormField
            control={control}
            name="directive_percent"
            label="Directive"
            required
            className="sm:col-span-3"
          >
            {(field) => <NumberField {...field} min={0} max={100} suffix="%" />}
          </FormField>
        )}
      </div>
    </RecordForm>
  )
}
