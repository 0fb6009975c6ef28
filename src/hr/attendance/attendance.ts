import { backendClient } from '@/core/backendClient'
import { askForBranch } from '@/device/terminalProxy'

const SHOWN_SHIFTS = 100

/** The newest shifts of a store, or without one of the company. */
export const shiftsOf = (tenantId: string, branchId?: string) => ({
  queryKey: ['staff_attendance', tenantId, branchId],
  queryFn: async () => {
    const shifts = backendClient
      .from('staff_attendance')
      .select('id, user_id, clock_in, clock_out, hours_worked, status, person:profiles(full_name)')
      .eq('tenant_id', tenantId)
    const { data } = await (branchId ? shifts.eq('branch_id', branchId) : shifts)
      .order('clock_in', { ascending: false })
      .limit(SHOWN_SHIFTS)
      .throwOnError()
    return data
  },
})
export type Shift = Awaited<ReturnType<ReturnType<typeof shiftsOf>['queryFn']>>[number]

/** Clocks the user himself in or out, on the server's time; without a direction it tells whether he is at work. */
export const askClock = (branchId: string, direction?: 'in' | 'out') =>
  askForBranch('staff_attendance', branchId, null, direction ? { clock: { direction } } : {})
