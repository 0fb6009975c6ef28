import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Check, Moon, Sun, Sunrise } from 'lucide-react'
import { useId, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { floorDaysOf } from '../floorDays'
import {
  type Shift,
  type ShiftOfDay,
  saveTicks,
  type Task,
  type Ticks,
  tasksOfShift,
  withTicks,
} from './checklists'

const SHIFTS = {
  morning: { label: 'Morning', Icon: Sunrise },
  afternoon: { label: 'Afternoon', Icon: Sun },
  evening: { label: 'Evening', Icon: Moon },
}

const OPTIONS = Object.entries(SHIFTS).map(([shift, { label, Icon }]) => ({
  value: shift as Shift,
  label: (
    <span className="flex items-center gap-2">
      <Icon aria-hidden className="size-4 text-muted-foreground" />
      {label}
    </span>
  ),
}))

const isShift = (text: string | null): text is Shift => text !== null && text in SHIFTS

export default function ShiftChecklistsPage() {
  const { branchId } = usePortalContext().context
  const [address, changeAddress] = useAddress()
  const days = useQuery({ ...floorDaysOf(branchId ?? ''), enabled: Boolean(branchId) })
  const chosen = address.get('shift')
  const shift = isShift(chosen) ? chosen : 'morning'
  const date = days.data?.[shift === 'evening' ? 'evening' : 'today']
  if (!branchId) return null
  return (
    <>
      <PageHeader
        title="Shift Checklists"
        actions={
          <Select
            aria-label="Shift"
            className="w-40"
            options={OPTIONS}
            value={shift}
            onValueChange={(next) => changeAddress((params) => params.set('shift', next))}
          />
        }
      />
      {date && <Checklist key={`${shift} ${date}`} of={{ branchId, shift, date }} />}
      {!date && days.error && <LoadError what="The checklist" error={days.error} onRetry={days.refetch} />}
      {!date && !days.error && <Skeleton className="h-96 max-w-[40rem]" />}
    </>
  )
}

const NO_TICKS: Ticks = new Map()

function Checklist({ of }: { of: ShiftOfDay }) {
  const client = useQueryClient()
  const list = tasksOfShift(of)
  const { data: saved, error, refetch } = useQuery(list)
  const [ticks, setTicks] = useState(NO_TICKS)
  const saving = useSave(saveTicks, {
    success: ({ isCompleted }) => (isCompleted ? 'Checklist completed!' : 'Progress saved'),
    failure: 'The checklist was not saved',
    onSaved({ tasks }, sent) {
      client.setQueryData(list.queryKey, tasks)
      // Somebody may have gone on ticking meanwhile.
      setTicks((now) => new Map([...now].filter(([place, done]) => sent.ticks.get(place) !== done)))
    },
  })
  if (!saved) {
    if (error) return <LoadError what="The checklist" error={error} onRetry={refetch} />
    return <Skeleton className="h-96 max-w-[40rem]" />
  }
  const tasks = withTicks(saved, ticks)
  const done = tasks.filter((task) => task.done).length
  const tick = (place: number, isDone: boolean) =>
    setTicks((now) => {
      const next = new Map(now)
      if (saved[place]?.done === isDone) next.delete(place)
      else next.set(place, isDone)
      return next
    })
  return (
    <Section
      title={`${SHIFTS[of.shift].label} Checklist`}
      note={day(of.date)}
      action={
        <Badge variant={done === tasks.length ? 'default' : 'secondary'}>{`${done}/${tasks.length}`}</Badge>
      }
      className="max-w-[40rem]"
    >
      <ul className="border-y">
        {tasks.map((task, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a task is known by its place, and the same words may stand twice
          <TaskRow key={place} task={task} onTick={(isDone) => tick(place, isDone)} />
        ))}
      </ul>
      <Button
        className="mt-4 max-sm:w-full"
        disabled={saving.isPending}
        onClick={() => saving.mutate({ ...of, tasks: saved, ticks })}
      >
        {saving.isPending ? 'Saving...' : 'Save Progress'}
      </Button>
    </Section>
  )
}

function TaskRow({ task, onTick }: { task: Task; onTick: (isDone: boolean) => void }) {
  const id = useId()
  return (
    <li className="border-hairline not-first:border-t has-data-[state=checked]:bg-success/8">
      <label htmlFor={id} className="flex min-h-11 cursor-pointer items-center gap-3 px-3 hover:bg-muted">
        <Checkbox id={id} checked={task.done} onCheckedChange={(checked) => onTick(checked === true)} />
        <span className={task.done ? 'text-muted-foreground line-through' : undefined}>{task.text}</span>
        {task.done && <Check aria-hidden className="ml-auto size-4 shrink-0 text-success" />}
      </label>
    </li>
  )
}
