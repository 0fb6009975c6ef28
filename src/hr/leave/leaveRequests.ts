import type { PostgrestError } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { reachedRow } from '@/core/writes'
import { capitalised } from '@/shared/capitals'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import { ofEmployeesInScope } from '../inScope'
import { countWorkingDays } from './workingDays'

const COLUMNS =
  `id, start_date, end_date, total_days, reason, status, submitted_at, review_notes, cancellation_reason,
  leave_type_id, type:hr_leave_types(name)` as const

/** The requests of a store's people, or with null of those of head office. */
export const leaveRequestsOf = (tenantId: string, branchId: string | null) => () =>
  ofEmployeesInScope(
    backendClient
      .from('hr_leave_requests')
      .select(`${COLUMNS}, employee_id, employee:hr_employees!inner(first_name, last_name)`)
      .eq('tenant_id', tenantId),
    branchId,
  )
export type LeaveRequest = RowOf<ReturnType<typeof leaveRequestsOf>>

export const ownRequestsOf = (employeeId: string) => ({
  queryKey: ['hr_leave_requests', 'own', employeeId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_leave_requests')
        .select(COLUMNS)
        .eq('employee_id', employeeId)
        .order('submitted_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})
export type OwnRequest = Awaited<ReturnType<ReturnType<typeof ownRequestsOf>['queryFn']>>[number]

/** What waits for somebody who leads people. Those who have left ask for nothing. */
export const teamRequestsOf = (leaderId: string) => ({
  queryKey: ['hr_leave_requests', 'team', leaderId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_leave_requests')
        .select(`${COLUMNS}, employee_id, employee:hr_employees!inner(first_name, last_name)`)
        .eq('employee.reports_to_employee_id', leaderId)
        .eq('employee.is_active', true)
        .eq('status', 'pending')
        .order('submitted_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export const teamOf = (leaderId: string) => ({
  queryKey: ['hr_employees', 'team', leaderId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_employees')
        .select('id, first_name, last_name, employee_number, email, position:hr_positions(title)')
        .eq('reports_to_employee_id', leaderId)
        .eq('is_active', true)
        .order('last_name')
        .order('id')
        .range(from, to),
    ),
})

export const leaveRequestSchema = z
  .object({
    employee_id: z.string().check(z.minLength(1)),
    leave_type_id: z.string().check(z.minLength(1)),
    start_date: z.string().check(z.minLength(1)),
    end_date: z.string().check(z.minLength(1)),
    reason: z.string(),
  })
  .check(
    z.refine(({ start_date, end_date }) => countWorkingDays(start_date, end_date) > 0, {
      path: ['end_date'],
      message: 'Invalid date range',
    }),
  )

export const LEAVE_STATES = ['pending', 'approved', 'rejected', 'cancelled'].map((value) => ({
  value,
  label: capitalised(value),
}))

/** All that shows leave, or the days that are left of it. */
export const REFRESHED_BY_LEAVE = ['hr_leave_requests', 'hr_leave_balances', 'hr_employees'] as const

export interface LeaveDecision {
  id: string
  status: 'approved' | 'rejected'
  notes?: string
}

export const decideLeave = ({ id, status, notes = '' }: LeaveDecision) =>
  change(
    backendClient
      .from('hr_leave_requests')
      .update({ status, review_notes: notes })
      .eq('id', id)
      .eq('status', 'pending')
      .select('id'),
    'decided or cancelled',
  )

/** Whoever cancels gives the days back. */
export const cancelLeave = (reason: string) => (id: string) =>
  change(
    backendClient
      .from('hr_leave_requests')
      .update({ status: 'cancelled', cancellation_reason: reason })
      .eq('id', id)
      .in('status', ['pending', 'approved'])
      .select('id'),
    'rejected or cancelled',
  )

/** Of the own leave, and that of people above him, the caller may read and not decide. */
const NO_RIGHT = '42501'

async function change(
  update: PromiseLike<{ data: { id: string }[] | null; error: PostgrestError | null }>,
  otherwise: string,
): Promise<void> {
  const { data, error } = await update
  if (error?.code === NO_RIGHT) {
    throw new Error('Somebody else decides on this leave: whom the person reports to, or head office.')
  }
  if (error) throw error
  reachedRow(data ?? [], `Nothing was changed: this request was ${otherwise} in the meantime.`)
}
