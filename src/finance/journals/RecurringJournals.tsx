import { useQuery } from '@tanstack/react-query'
import { Play, Plus } from 'lucide-react'
import { useState } from 'react'
import { isNoReply } from '@/shared/failures/failures'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import {
  runDueTemplates,
  runTemplate,
  runText,
  switchTemplate,
  type Template,
  templatesOf,
} from './recurring'
import { TemplateForm } from './TemplateForm'

const REFRESHED = ['recurring_journals', 'journal_entries', 'accounts']

const isDue = ({ is_active, next_run_date }: Template) => is_active && next_run_date <= sastDateString()

const isMeant = ({ name, next_run_date }: Template) =>
  confirm({
    title: `Post ${name} before it is due?`,
    consequence: `It is posted today in place of its run on ${day(next_run_date)}.`,
    action: 'Post Now',
  })

/** Journals that come again, such as the rent: each is posted from its template when it is due, or ahead of that. */
export default function RecurringJournals({ bookId }: BookProps) {
  const { data: templates, error, refetch } = useQuery(templatesOf(bookId))
  const [isCreating, setCreating] = useState(false)
  const running = useSave(runTemplate, {
    success: (entryId) =>
      entryId
        ? 'Recurring journal posted'
        : 'It was posted already. Look at its next run before you run it again.',
    refresh: REFRESHED,
  })
  const runningAll = useSave(runDueTemplates, { success: runText, refresh: REFRESHED })
  const switching = useSave(switchTemplate, { success: 'Template updated', refresh: ['recurring_journals'] })

  /** Without an answer it may have been posted: the same day is named again, so that it counts once. */
  async function run(template: Template) {
    if (!isDue(template) && !(await isMeant(template))) return
    const last = running.variables
    const isRepeat = last?.id === template.id && running.isError && isNoReply(running.error)
    running.mutate(isRepeat ? last : template)
  }

  const columns: DataColumn<Template>[] = [
    {
      key: 'name',
      header: 'Name',
      searchable: true,
      cell: ({ name, description }) => (
        <span className="flex min-w-0 items-baseline gap-2">
          {name}
          <span className="truncate text-muted-foreground text-xs">{description}</span>
        </span>
      ),
    },
    { key: 'frequency', header: 'Frequency', width: 110, hideOnPhone: true },
    {
      key: 'next_run_date',
      header: 'Next Run',
      width: 130,
      hideOnPhone: true,
      cell: (template) => (
        <State needs={isDue(template) ? 'soon' : undefined}>{day(template.next_run_date)}</State>
      ),
    },
    {
      key: 'last_run_date',
      header: 'Last Run',
      width: 120,
      hideOnPhone: 'entirely',
      cell: ({ last_run_date }) => day(last_run_date),
    },
    {
      key: 'is_active',
      header: 'Status',
      width: 80,
      sortable: false,
      cell: (template) => (
        <Switch
          aria-label={`${template.name} is active`}
          checked={template.is_active}
          disabled={switching.isPending}
          onCheckedChange={() => switching.mutate(template)}
        />
      ),
    },
    {
      key: 'run',
      header: '',
      width: 68,
      sortable: false,
      csv: false,
      cell: (template) => (
        <Button
          variant="ghost"
          size="icon"
          title="Run now"
          aria-label={`Run ${template.name} now`}
          disabled={!template.is_active || running.isPending}
          onClick={() => void run(template)}
        >
          <Play />
        </Button>
      ),
    },
  ]
  return (
    <>
      <DataTable
        label="Recurring Journal Templates"
        named
        name="templates"
        rows={templates}
        error={error}
        onRetry={refetch}
        columns={columns}
        empty={{ title: 'No recurring templates' }}
        actions={
          <>
            <Button
              size="sm"
              variant="outline"
              disabled={runningAll.isPending}
              onClick={() => runningAll.mutate(bookId)}
            >
              {runningAll.isPending ? 'Running...' : 'Run all due'}
            </Button>
            <Button size="sm" onClick={() => setCreating(true)}>
              <Plus />
              New Template
            </Button>
          </>
        }
      />
      <FormDialog open={isCreating} onClose={() => setCreating(false)} className="sm:max-w-4xl">
        <TemplateForm bookId={bookId} />
      </FormDialog>
    </>
  )
}
