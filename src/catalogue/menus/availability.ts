import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, saveRow } from '@/core/writes'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { nameField } from './fields'

const readTemplates = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('availability_templates')
      .select('id, name, days_of_week, time_slots, is_active')
      .eq('tenant_id', tenantId)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )

export type AvailabilityTemplate = Awaited<ReturnType<typeof readTemplates>>[number]

export const templatesQuery = (tenantId: string) => ({
  queryKey: ['availability_templates', tenantId, 'page'],
  queryFn: () => readTemplates(tenantId),
})

const slotSchema = z.object({ label: z.string(), start: z.string(), end: z.string() })
const slotsSchema = z.array(slotSchema)

/** Breakfast: 06:00–11:00 */
export function slotsText(slots: Row<'availability_templates'>['time_slots']): string {
  const { data = [] } = slotsSchema.safeParse(slots)
  return data.map(({ label, start, end }) => `${label && `${label}: `}${start}–${end}`).join(', ')
}

const time = z.string().check(z.minLength(1, 'Enter a time'))

export const templateSchema = z.object({
  name: nameField,
  description: z.string().check(z.trim()),
  /** 0 is Sunday. */
  days_of_week: z.array(z.number()),
  time_slots: z.array(
    z.object({ id: z.string(), label: z.string().check(z.trim()), start: time, end: time }),
  ),
})

export type Slot = z.output<typeof templateSchema>['time_slots'][number]

export const newTemplate = () => ({
  name: '',
  description: '',
  days_of_week: [0, 1, 2, 3, 4, 5, 6],
  time_slots: [{ id: newId(), label: 'Breakfast', start: '06:00', end: '11:00' }],
})

export const newSlot = (): Slot => ({ id: newId(), label: '', start: '12:00', end: '15:00' })

export const withDay = (days: readonly number[], day: number, isOn: boolean): number[] =>
  [...days.filter((other) => other !== day), ...(isOn ? [day] : [])].sort()

export const createTemplate =
  (tenantId: string, userId: string | undefined) =>
  async (change: RecordChange<z.output<typeof templateSchema>>): Promise<void> => {
    // The form needs ids to tell its slots apart, and nobody else does.
    const time_slots = change.values.time_slots.map(({ label, start, end }) => ({ start, end, label }))
    await saveRow('availability_templates', { tenant_id: tenantId, created_by: userId })({
      ...change,
      changes: { ...change.changes, time_slots },
    })
  }
