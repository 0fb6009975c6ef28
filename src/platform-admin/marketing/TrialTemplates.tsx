import { useQuery } from '@tanstack/react-query'
import { Mail } from 'lucide-react'
import { useMemo, useState } from 'react'
import { deleteRow, readRow } from '@/core/writes'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { TemplateForm } from './TemplateForm'
import { pauseOrResume, previewOf, sendNow, type Template, trialTemplates } from './templates'

const TABLE = 'marketing_email_templates'

const COLUMNS: DataColumn<Template>[] = [
  {
    key: 'name',
    header: 'Name',
    searchable: true,
    cell: ({ name, is_active }) => (
      <span className="flex min-w-0 items-center gap-2">
        <span className="truncate">{name}</span>
        {!is_active && <State>Paused</State>}
      </span>
    ),
  },
  {
    key: 'trial_day',
    header: 'Trial day',
    width: 120,
    hideOnPhone: true,
    cell: ({ trial_day }) => (trial_day ? <State tone="info">{`Day ${trial_day}`}</State> : 'By hand'),
  },
  {
    key: 'category',
    header: 'Category',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ category }) => <State>{category?.replaceAll('_', ' ')}</State>,
  },
  { key: 'subject', header: 'Subject', searchable: true, hideOnPhone: true },
]

/** The mails that a company gets while it tries the system out. */
export function TrialTemplates() {
  const templates = useQuery(trialTemplates)
  const { open, openNew } = useOpenRecord()
  const [previewed, preview] = useState<Template | null>(null)
  const { mutate: turn } = useSave(pauseOrResume, { refresh: [TABLE] })
  const deleting = useSave((id: string) => deleteRow(TABLE, id), { success: 'Deleted', refresh: [TABLE] })
  const sending = useSave(sendNow, {
    success: (processed) => `Processed ${count(processed)} recipients`,
    failure: 'Send failed',
    refresh: ['email_audit_log'],
  })
  const columns = useMemo(
    (): DataColumn<Template>[] => [
      ...COLUMNS,
      {
        key: 'is_active',
        header: 'Active',
        width: 100,
        cell: (template) => (
          <Switch
            aria-label={`${template.name} is sent`}
            checked={template.is_active}
            onClick={(event) => event.stopPropagation()}
            onCheckedChange={() => turn(template)}
          />
        ),
      },
    ],
    [turn],
  )

  async function send(template: Template) {
    const { name, trial_day } = template
    const agreed = await confirm({
      title: trial_day
        ? `Run “${name}” now for all matching trials (Day ${trial_day})?`
        : `Run “${name}” now for all trials?`,
      consequence: 'Companies that have had it already don’t get it again.',
      action: 'Send now',
    })
    if (!agreed) return
    notify.info('Triggering send…')
    sending.mutate(template)
  }
  async function discard({ id, name }: Template) {
    const agreed = await confirm({
      title: `Delete “${name}”?`,
      consequence: 'Send history is preserved.',
      action: 'Delete',
      destructive: true,
    })
    if (agreed) deleting.mutate(id)
  }
  return (
    <>
      <PageHeader
        embedded
        title="Marketing Email Templates"
        subtitle="Automated trial drip campaigns. Daily cron runs at 09:00 and sends each active template to trials matching its day-in-trial."
        actions={<Button onClick={openNew}>New Template</Button>}
      />
      <DataTable
        fill
        label={`Templates (${count(templates.data?.length)})`}
        named
        name="templates"
        rows={templates.data}
        error={templates.error}
        onRetry={templates.refetch}
        columns={columns}
        onRowClick={({ id }) => open(id)}
        rowMenu={(template) => [
          { label: 'Preview', onSelect: () => preview(template) },
          { label: 'Send now', disabled: sending.isPending, onSelect: () => send(template) },
          { label: 'Edit', onSelect: () => open(template.id) },
          { label: 'Delete', destructive: true, onSelect: () => discard(template) },
        ]}
        empty={{ icon: Mail, title: 'No templates yet.' }}
      />
      <RecordDialog
        name="template"
        queryKey={[TABLE, 'one']}
        read={(id) => readRow(TABLE, id)}
        className="sm:max-w-2xl"
      >
        {(template) => <TemplateForm template={template} />}
      </RecordDialog>
      {previewed && <Preview template={previewed} onClose={() => preview(null)} />}
    </>
  )
}

function Preview({ template, onClose }: { template: Template; onClose: () => void }) {
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>Preview: {template.name}</DialogTitle>
          <DialogDescription>Subject: {template.subject}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <iframe
            title="The e-mail’s text"
            sandbox=""
            // With the focus in there, Escape would not close the dialog.
            tabIndex={-1}
            srcDoc={previewOf(template)}
            className="h-[60vh] w-full rounded-md border bg-white"
          />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
