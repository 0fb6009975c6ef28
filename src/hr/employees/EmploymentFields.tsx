import { useQuery } from '@tanstack/react-query'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select, type SelectOption } from '@/ui/fields/Select'
import { HEAD_OFFICE_LABEL, usePayrollScope } from '../PayrollScopeProvider'
import { EMPLOYMENT_STATES, EMPLOYMENT_TYPES } from './choices'
import type { EmployeeControl } from './EmployeeFields'
import { colleaguesOf, employeeName, usersOf } from './employees'
import { costCentresOf, departmentsOf, positionsOf } from './structure'

interface EmploymentFieldsProps {
  control: EmployeeControl
  employeeId: string | null
  isTerminated: boolean
  /** What stood there when the form was opened: it is offered also when it is no longer active. */
  stored: { department_id?: string | null; position_id?: string | null; cost_centre_id?: string | null }
  seesPay: boolean
}

const HALF = 'sm:col-span-3'
const WHOLE = 'sm:col-span-6'
const NONE = { value: '', label: '—' }

function offered<Row extends { id: string; is_active: boolean }>(
  rows: readonly Row[] | undefined,
  stored: string | null | undefined,
  nameOf: (row: Row) => string,
  missing: string,
): SelectOption[] {
  const shown = (rows ?? []).filter(({ id, is_active }) => is_active || id === stored)
  if (rows && shown.length === 0) return [{ value: 'none', label: missing, disabled: true }]
  return [NONE, ...shown.map((row) => ({ value: row.id, label: nameOf(row) }))]
}

export function EmploymentFields(props: EmploymentFieldsProps) {
  const { control, employeeId, isTerminated, stored, seesPay } = props
  const { tenantId } = usePayrollScope()
  const { data: departments } = useQuery(departmentsOf(tenantId))
  const { data: positions } = useQuery(positionsOf(tenantId))
  const { data: costCentres } = useQuery(costCentresOf(tenantId))
  const { data: colleagues = [] } = useQuery(colleaguesOf(tenantId))
  const leaders = colleagues.filter(({ id, is_active }) => is_active && id !== employeeId)
  return (
    <>
      <Placement control={control} />
      <FormField
        control={control}
        name="date_engaged"
        label="Date Engaged"
        className={HALF}
        hint="Leave is counted from this day."
      >
        {(field) => <DateField {...field} />}
      </FormField>
      <FormField control={control} name="employment_type" label="Employment Type" className={HALF}>
        {(field) => <Select {...field} options={EMPLOYMENT_TYPES} />}
      </FormField>
      <FormField control={control} name="employment_status" label="Status" className={HALF}>
        {(field) => <Select {...field} options={EMPLOYMENT_STATES} />}
      </FormField>
      <FormField control={control} name="department_id" label="Department" className={HALF}>
        {(field) => (
          <Select
            {...field}
            placeholder="—"
            options={offered(
              departments,
              stored.department_id,
              ({ name }) => name,
              'No departments — create some first',
            )}
          />
        )}
      </FormField>
      {isTerminated && (
        <>
          <FormField
            control={control}
            name="date_terminated"
            label="Last Day"
            required
            className={HALF}
            hint="The last payslip is worked out up to this day."
          >
            {(field) => <DateField {...field} />}
          </FormField>
          <FormField control={control} name="termination_reason" label="Reason" className={HALF}>
            {(field) => <Input {...field} />}
          </FormField>
        </>
      )}
      <FormField control={control} name="position_id" label="Position" className={HALF}>
        {(field) => (
          <Select
            {...field}
            placeholder="—"
            options={offered(
              positions,
              stored.position_id,
              ({ title }) => title,
              'No positions — create some first',
            )}
          />
        )}
      </FormField>
      <FormField control={control} name="cost_centre_id" label="Cost Centre" className={HALF}>
        {(field) => (
          <Select
            {...field}
            placeholder="—"
            options={offered(
              costCentres,
              stored.cost_centre_id,
              ({ code, name }) => `${code} – ${name}`,
              'No cost centres',
            )}
          />
        )}
      </FormField>
      <FormField
        control={control}
        name="reports_to_employee_id"
        label="Reports To"
        className={HALF}
        hint="Decides on leave, and sees the team in the employee portal."
      >
        {(field) => (
          <SearchSelect
            {...field}
            placeholder="—"
            options={[NONE, ...leaders.map((each) => ({ value: each.id, label: employeeName(each) }))]}
          />
        )}
      </FormField>
      {seesPay && <Login control={control} employeeId={employeeId} />}
    </>
  )
}

const PLACEMENT =
  'Determines whose payroll this employee is paid on. HQ-placed staff appear in head-office runs; branch-placed staff appear only in that branch’s pay runs.'

function Placement({ control }: { control: EmployeeControl }) {
  const { canSwitch, label, branches, mayHeadOffice } = usePayrollScope()
  if (!canSwitch) {
    return (
      <div className={`text-muted-foreground text-xs ${WHOLE}`}>
        <p>Locked to {label}. Branch managers can only employ staff in their own branch.</p>
        <p>{PLACEMENT}</p>
      </div>
    )
  }
  const headOffice = { value: '', label: `${HEAD_OFFICE_LABEL} — not assigned to a branch` }
  return (
    <FormField control={control} name="branch_id" label="Branch Placement" className={WHOLE} hint={PLACEMENT}>
      {(field) => (
        <Select
          {...field}
          options={[
            ...(mayHeadOffice ? [headOffice] : []),
            ...branches
              .filter(({ id, is_active }) => is_active || id === field.value)
              .map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      )}
    </FormField>
  )
}

/** Who this is among those who sign in or clock in at a till. Nobody is two employees. */
function Login({ control, employeeId }: Pick<EmploymentFieldsProps, 'control' | 'employeeId'>) {
  const { tenantId, branchId, canSwitch } = usePayrollScope()
  const { data: users = [] } = useQuery(usersOf(tenantId, canSwitch ? null : branchId))
  const { data: colleagues = [] } = useQuery(colleaguesOf(tenantId))
  const taken = new Set(
    colleagues.flatMap(({ id, is_active, user_id }) => (is_active && id !== employeeId ? user_id : [])),
  )
  return (
    <FormField
      control={control}
      name="user_id"
      label="Signs In As"
      className={HALF}
      hint="Whose clocked hours are paid, and who reads these payslips."
    >
      {(field) => (
        <SearchSelect
          {...field}
          placeholder="—"
          options={[
            NONE,
            ...users.filter(({ id }) => !taken.has(id)).map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      )}
    </FormField>
  )
}
