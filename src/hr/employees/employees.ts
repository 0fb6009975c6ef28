/*
 * Describes the queries for lists of employees and of people who can sign in, each as a key with
 * the function that reads it. All of them are read page by page to the end, so each has an order
 * that ends in a unique id. The keys carry the tenant, and the branch where the result depends on
 * it, so that answers for different stores are kept apart.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { inScope } from '../inScope'

const COLUMNS = `id, employee_number, first_name, last_name, email, phone_mobile, employment_status, employment_type,
  pay_frequency, basic_salary, hourly_rate, date_engaged, is_active, department_id, position_id, branch_id, user_id`

/**
 * Many share a last name. Without the id as second order, such rows could change places between
 * two pages, and one would come twice and another not at all.
 */
const readEmployees = (tenantId: string, branchId: string | null) =>
  readAllPages((from, to) =>
    inScope(backendClient.from('hr_employees').select(COLUMNS).eq('tenant_id', tenantId), branchId)
      .order('last_name')
      .order('id')
      .range(from, to),
  )
export type EmployeeRow = Awaited<ReturnType<typeof readEmployees>>[number]

/** The people of a store, or with null those of head office, by their last names. */
export const employeesOf = (tenantId: string, branchId: string | null) => ({
  queryKey: ['hr_employees', tenantId, branchId],
  queryFn: () => readEmployees(tenantId, branchId),
})

/** Everybody in the company whom the user may see, wherever he works. */
export const colleaguesOf = (tenantId: string) => ({
  queryKey: ['hr_employees', 'colleagues', tenantId],
  // Takes no branch and leaves pay out, as it serves to find and tell apart people across the
  // company. The rows are therefore not of the type EmployeeRow.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_employees')
        .select('id, employee_number, first_name, last_name, is_active, user_id, branch_id')
        .eq('tenant_id', tenantId)
        .order('last_name')
        .order('id')
        .range(from, to),
    ),
})

async function readUsers(tenantId: string, branchId: string | null) {
  const assignments = await readAllPages((from, to) => {
    // The inner join leaves out assignments whose profile can't be read, so `profiles` is never
    // null further down.
    const assigned = backendClient
      .from('user_assignments')
      .select('profiles!inner (id, full_name, email)')
      .eq('customer_id', tenantId)
      .order('id')
      .range(from, to)
    // An assignment without a branch holds for the whole company, so its user belongs to each
    // store as well.
    return branchId ? assigned.or(`branch_id.is.null,branch_id.eq.${branchId}`) : assigned
  })
  // Somebody with several assignments comes up once for each. The map keeps one entry per user.
  const names = new Map(
    assignments.map(({ profiles: { id, full_name, email } }) => [id, full_name || email || 'Unnamed']),
  )
  // Sorted only here, because the pages come in the order of the assignments and the name may be
  // an e-mail address.
  return [...names]
    .map(([id, name]) => ({ id, name }))
    .sort((one, other) => one.name.localeCompare(other.name))
}

/** Who signs in or clocks in at a store, or with null anywhere in the company. */
export const usersOf = (tenantId: string, branchId: string | null) => ({
  queryKey: ['profiles', 'logins', tenantId, branchId],
  queryFn: () => readUsers(tenantId, branchId),
})

export const employeeName = ({ first_name, last_name }: { first_name: string; last_name: string }): string =>
  `${first_name} ${last_name}`
