import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { confirm, type Question } from '@/ui/layers/confirm'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { type MenuAction, MenuItems } from '@/ui/layers/menuActions'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { DayEndRowProps } from './DayEndRow'
import { reprintDayEndReport } from './dayEndReport'
import { dayLabel } from './dayEnds'
import { type DayEndAction, type DayEndChange, DONE, manageDayEnd } from './manageDayEnd'

/** Lists in which a changed day end stands. */
const REFRESH = ['day_end_closures', 'terminal_shift_closures', 'sales', 'cash_register_sessions']

type Allowed = Pick<DayEndChange, 'manager'>

const NOT_ALLOWED = 'The note was not saved: no manager has allowed it.'

/** What can be done about one day, behind "...". */
export function DayEndActions({ branch, day, onRun, askManager }: DayEndRowProps) {
  const [isEditing, setEditing] = useState(false)
  const { trading_date: tradingDate, closure, status, shifts } = day
  const { branchId, isManager } = branch
  const closureId = closure?.id ?? null
  const date = dayLabel(tradingDate)
  const change = { branchId, tradingDate, closureId }
  const acting = useSave(
    ({ action, manager }: { action: DayEndAction } & Allowed) => manageDayEnd({ ...change, action, manager }),
    { success: (_, { action }) => DONE[action], refresh: REFRESH },
  )
  const reprint = useSave(
    () => reprintDayEndReport({ closureId, branchId, tradingDate: closure?.trading_date ?? tradingDate }),
    {
      failure: 'Reprint failed',
    },
  )

  /** On a till a manager gives his word first. Null when nobody does. */
  const askWhoAllows = () =>
    askManager?.({
      title: 'Day-end actions',
      description: `Changes the day-end of ${date}. Manager PIN required.`,
    })

  async function ask(action: DayEndAction, question: Question) {
    if (!(await confirm(question))) return
    const manager = await askWhoAllows()
    if (manager !== null) acting.mutate({ action, manager })
  }

  async function addNote(written: Pick<DayEndChange, 'notes' | 'reason'>) {
    const manager = await askWhoAllows()
    if (manager === null) throw new Error(NOT_ALLOWED)
    await manageDayEnd({ ...change, ...written, manager, action: 'edit' })
  }

  // A missed day that was closed together with a later one is changed there.
  const isOwn = isManager && closure?.trading_date === tradingDate
  const actions: MenuAction[] = [
    isManager && onRun && status !== 'closed' && { label: 'Run Day-End', onSelect: onRun },
    (closure || status === 'partial') && { label: 'Reprint A4 report', onSelect: () => reprint.mutate() },
    isOwn && { label: 'Edit notes', onSelect: () => setEditing(true) },
    isOwn && {
      label: 'Redo (reopen)',
      onSelect: () =>
        ask('redo', {
          title: `Re-open day-end for ${date}?`,
          consequence: 'Sales will be un-attributed so the wizard can be re-run.',
          action: 'Re-open',
        }),
    },
    isManager &&
      shifts > 0 &&
      (status === 'partial' || status === 'today') && {
        label: 'Stop in-progress',
        onSelect: () =>
          ask('stop_in_progress', {
            title: `Stop the in-progress day-end on ${date}?`,
            consequence: 'Any partial terminal shift closures will be cleared so cash-up can be re-run.',
            action: 'Stop',
          }),
      },
    isOwn && {
      label: 'Delete closure',
      destructive: true,
      onSelect: () =>
        ask('delete', {
          title: `DELETE day-end closure for ${date}?`,
          consequence: 'This cannot be undone. Sales remain.',
          action: 'Delete',
          destructive: true,
        }),
    },
  ].filter((action) => !!action)
  // The place stays free, so that all rows end alike.
  if (actions.length === 0) return <span className="size-control-sm max-lg:hidden" />

  return (
    <>
      <Menu>
        <MenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            className="size-control-sm text-muted-foreground"
            aria-label={`Day-end actions of ${date}`}
            title="Day-end actions"
            disabled={acting.isPending}
          >
            <Ellipsis />
          </Button>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItems actions={actions} />
        </MenuContent>
      </Menu>
      <FormDialog open={isEditing} onClose={() => setEditing(false)}>
        <NotesForm title={`Edit Day-End — ${date}`} save={addNote} />
      </FormDialog>
    </>
  )
}

const schema = z.object({
  notes: z.string().check(z.minLength(1, 'Enter a note')),
  reason: z.string(),
})

interface NotesFormProps {
  title: string
  save: (written: { notes: string; reason: string }) => Promise<unknown>
}

function NotesForm({ title, save }: NotesFormProps) {
  const form = useRecordForm({
    schema,
    record: { notes: '', reason: '' },
    save: ({ values }) => save(values),
    success: DONE.edit,
    refresh: REFRESH,
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={title}
      subtitle="Append a correction note. The original cash counts stay on the audit trail."
    >
      <FormField control={control} name="notes" label="Notes" required>
        {(field) => (
          <Textarea {...field} rows={3} placeholder="e.g. Counted with manager — R20 difference reconciled" />
        )}
      </FormField>
      <FormField control={control} name="reason" label="Reason (audit log)">
        {(field) => <Input {...field} placeholder="Why is this edit needed?" />}
      </FormField>
    </RecordForm>
  )
}
