import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow } from '@/core/writes'
import { MISSING } from '@/shared/missing'
import { addDays, startOfTradingDayIso, type TradingDate } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { ofEmployeesInScope } from '../inScope'
import type { Range } from './month'

/** The hours of a store's people, or with null of those of head office. */
export const timesheetsOf = (tenantId: string, branchId: string | null, { from, to }: Range) => ({
  queryKey: ['hr_timesheets', tenantId, branchId, from, to],
  queryFn: () =>
    readAllPages((first, last) =>
      ofEmployeesInScope(
        backendClient
          .from('hr_timesheets')
          .select('*, employee:hr_employees!inner(first_name, last_name, user_id)')
          .eq('tenant_id', tenantId)
          .gte('work_date', from)
          .lte('work_date', to),
        branchId,
      )
        .order('work_date', { ascending: false })
        .order('id')
        .range(first, last),
    ),
})
export type Timesheet = Awaited<ReturnType<ReturnType<typeof timesheetsOf>['queryFn']>>[number]

export interface Hours {
  worked_hours: number
  overtime_hours: number
  sunday_hours: number
  public_holiday_hours: number
}

export function sumHours(rows: readonly Hours[]): Hours {
  const sum = (column: keyof Hours) => rows.reduce((total, row) => total + row[column], 0)
  return {
    worked_hours: sum('worked_hours'),
    overtime_hours: sum('overtime_hours'),
    sunday_hours: sum('sunday_hours'),
    public_holiday_hours: sum('public_holiday_hours'),
  }
}

/** What else is known of somebody's day, for whoever types his hours. */
export const dayOfWork = (employeeId: string, userId: string | null, day: TradingDate) => ({
  queryKey: ['hr_timesheets', 'day', employeeId, day],
  queryFn: async () => {
    const [sheets, shifts] = await Promise.all([
      backendClient
        .from('hr_timesheets')
        .select('id, worked_hours, source, payslip_id')
        .eq('employee_id', employeeId)
        .eq('work_date', day)
        .throwOnError(),
      userId
        ? backendClient
            .from('staff_attendance')
            .select('id, clock_in, clock_out, hours_worked, notes')
            .eq('user_id', userId)
            .gte('clock_in', startOfTradingDayIso(day))
            .lt('clock_in', startOfTradingDayIso(addDays(day, 1)))
            .order('clock_in')
            .throwOnError()
        : { data: [] },
    ])
    return { sheets: sheets.data, shifts: shifts.data }
  },
})

const HOURS_OF_A_DAY = 24

const hours = z.nullable(z.number().check(z.minimum(0), z.maximum(HOURS_OF_A_DAY, 'A day has 24 hours')))

export const hoursSchema = z
  .object({
    employee_id: z.string().check(z.minLength(1)),
    work_date: z.string().check(z.minLength(1)),
    worked_hours: hours,
  })
  .check(
    z.refine(({ worked_hours }) => worked_hours !== null, {
      path: ['worked_hours'],
      message: MISSING,
    }),
  )

type HoursChange = RecordChange<z.output<typeof hoursSchema>>

/** A day has one row of typed hours until they are paid: typed once more, they are corrected. */
export const saveHours = (tenantId: string) => {
  const save = saveRow('hr_timesheets', { tenant_id: tenantId })
  return async (change: HoursChange) => {
    const { employee_id, work_date, worked_hours } = change.values
    const { data: typed } = change.isNew
      ? await backendClient
          .from('hr_timesheets')
          .select('id')
          .match({ employee_id, work_date, source: 'manual' })
          .is('payslip_id', null)
          .maybeSingle()
          .throwOnError()
      : { data: null }
    if (!typed) return save(change as Parameters<typeof save>[0])
    return save({ id: typed.id, isNew: false, seen: {}, changes: { worked_hours } })
  }
}

export async function approveHours(id: string): Promise<void> {
  await saveRow('hr_timesheets')({
    id,
    isNew: false,
    seen: { payslip_id: null },
    changes: { status: 'approved' },
  })
}
