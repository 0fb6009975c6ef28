import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'
import { EMPLOYMENT_STATES, EMPLOYMENT_TYPES, labelIn, PAY_FREQUENCIES } from './choices'
import { EmployeeForm } from './EmployeeForm'
import { readEmployee } from './employeeRecord'
import { colleaguesOf, type EmployeeRow, employeeName, employeesOf } from './employees'

const NEEDS: Record<string, 'soon' | 'now'> = { suspended: 'soon' }

const PAPERS: DataColumn<EmployeeRow>[] = [
  { key: 'employee_number', header: 'Employee #', width: 116, searchable: true, hideOnPhone: true },
  {
    key: 'last_name',
    header: 'Name',
    value: (row) => `${row.last_name} ${row.first_name}`,
    cell: employeeName,
    searchable: employeeName,
  },
  {
    key: 'email',
    header: 'Contact',
    hideOnPhone: true,
    searchable: true,
    cell: ({ email }) => email || '—',
  },
  {
    key: 'phone_mobile',
    header: 'Mobile',
    under: 'email',
    hideOnPhone: 'entirely',
    cell: ({ phone_mobile }) => phone_mobile,
  },
  {
    key: 'employment_type',
    header: 'Type',
    width: 108,
    hideOnPhone: true,
    value: (row) => labelIn(EMPLOYMENT_TYPES, row.employment_type),
  },
]

const PAY: DataColumn<EmployeeRow>[] = [
  {
    key: 'pay_frequency',
    header: 'Pay',
    width: 84,
    hideOnPhone: 'entirely',
    value: (row) => labelIn(PAY_FREQUENCIES, row.pay_frequency).toString().split(' (')[0],
  },
  {
    key: 'basic_salary',
    header: 'Basic',
    hideOnPhone: 'entirely',
    width: 112,
    numeric: true,
    cell: ({ basic_salary }) => (basic_salary ? money(basic_salary) : '—'),
  },
]

const STATE: DataColumn<EmployeeRow> = {
  key: 'employment_status',
  header: 'Status',
  width: 96,
  hideOnPhone: true,
  value: (row) => labelIn(EMPLOYMENT_STATES, row.employment_status),
  cell: (row) => (
    <State needs={NEEDS[row.employment_status]}>{labelIn(EMPLOYMENT_STATES, row.employment_status)}</State>
  ),
}

export default function EmployeeList({ tenantId, branchId }: HrProps) {
  const { data, error, refetch } = useQuery(employeesOf(tenantId, branchId))
  // A new employee gets a number that none of them has.
  useQuery(colleaguesOf(tenantId))
  const seesPay = usePayrollScope().holds('pay_staff')
  const { open, openNew } = useOpenRecord()
  return (
    <>
      <DataTable
        label="Employees"
        fill
        rows={data}
        error={error}
        onRetry={refetch}
        columns={[...PAPERS, ...(seesPay ? PAY : []), STATE]}
        filters={[{ key: 'employment_status', label: 'Status', kind: 'choice' }]}
        searchPlaceholder="Search by name, number, email..."
        onRowClick={({ id }) => open(id)}
        empty={{
          title: 'No employees yet',
          description: branchId
            ? 'Add your first to start payroll.'
            : 'Staff who are placed in a branch are listed there: choose the branch above.',
        }}
        actions={
          <Button size="sm" onClick={openNew}>
            <Plus />
            New Employee
          </Button>
        }
      />
      <RecordDialog
        name="employee"
        queryKey={['hr_employees', tenantId]}
        read={readEmployee}
        className="sm:max-w-3xl"
      >
        {(employee) => <EmployeeForm employee={employee} />}
      </RecordDialog>
    </>
  )
}
