import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import type { TradingDate } from '@/shared/tradingDay'

export type Shift = 'morning' | 'afternoon' | 'evening'

export interface Task {
  text: string
  done: boolean
}

/** What a shift begins with on a day for which nobody has saved a list. */
const DEFAULT_TASKS: Record<Shift, readonly string[]> = {
  morning: [
    'Unlock and open store',
    'Turn on POS terminals',
    'Check cash float in drawer',
    'Start coffee machines',
    'Set up display counters',
    'Check stock levels',
    'Review daily specials',
    'Brief staff on targets',
  ],
  afternoon: [
    'Restock display items',
    'Check food temperatures',
    'Review sales so far',
    'Cash up morning staff',
    'Clean front of house',
    'Prep for evening rush',
  ],
  evening: [
    'Final stock count on perishables',
    'Cash up all waiters',
    'Run X reading',
    'Count cash drawer',
    'Clean kitchen stations',
    'Lock back door',
    'Set alarm',
    'Run Z reading and close day',
  ],
}

export interface ShiftOfDay {
  branchId: string
  shift: Shift
  date: TradingDate
}

/** Stored tasks may be bare words. */
function tasksOf(items: Json): Task[] {
  return (items as (string | Partial<Task>)[]).map((item) =>
    typeof item === 'string'
      ? { text: item, done: false }
      : { text: item.text ?? '', done: item.done === true },
  )
}

export const tasksOfShift = ({ branchId, shift, date }: ShiftOfDay) => ({
  queryKey: ['shift_checklists', branchId, shift, date],
  async queryFn(): Promise<Task[]> {
    const { data } = await backendClient
      .from('shift_checklists')
      .select('items')
      .match({ branch_id: branchId, shift_type: shift, checklist_date: date })
      .maybeSingle()
      .throwOnError()
    return tasksOf(data?.items ?? [...DEFAULT_TASKS[shift]])
  },
})

/** What somebody has ticked or unticked since the list was saved, by the task's place. */
export type Ticks = ReadonlyMap<number, boolean>

/** The list with these ticks on top: others may have saved theirs meanwhile. */
export const withTicks = (tasks: readonly Task[], ticks: Ticks): Task[] =>
  tasks.map((task, place) => ({ ...task, done: ticks.get(place) ?? task.done }))

/** Answers with the list as it now stands, with what others have ticked. */
export async function saveTicks({
  branchId,
  shift,
  date,
  tasks,
  ticks,
}: ShiftOfDay & { tasks: readonly Task[]; ticks: Ticks }) {
  const { data } = await backendClient
    .rpc('save_checklist', {
      _branch_id: branchId,
      _shift_type: shift,
      _checklist_date: date,
      _items: withTicks(tasks, ticks) as unknown as Json,
      _changed: [...ticks.keys()],
    })
    .throwOnError()
  return { tasks: tasksOf(data.items), isCompleted: data.status === 'completed' }
}
