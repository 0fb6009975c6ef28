/*
 * Lists a company's menu publish jobs and lets those with the right for the whole company create
 * one or mark an open one as published. The table reads from one query. Both the button in a row
 * and the dialog for a new job name that query's key as the one to refresh, so the list follows
 * either action. Without the right, the list stays readable and the buttons are missing.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { NewPublish } from './NewPublish'
import { isOpen, jobsQuery, type PublishJob, publishNow } from './publishJobs'

const REFRESHED = ['menu_publish_jobs']

/**
 * Labels for the scopes known here. Another value is shown as it is stored.
 */
const SCOPES: Record<string, string> = { all: 'All Stores', region: 'Region', store: 'Store' }

/**
 * Split in two so that the queries below start only when there is a tenant, and can take its id as
 * a plain string.
 */
export default function MenuPublisher() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <JobsOf tenantId={tenantId} /> : null
}

function JobsOf({ tenantId }: { tenantId: string }) {
  const { data, error, refetch } = useQuery(jobsQuery(tenantId))
  const { forCompany: mayPublish } = useMayDecide(tenantId)
  const [isCreating, setIsCreating] = useState(false)
  // One mutation serves all rows, so while one job is being published the buttons of the other
  // open jobs are disabled too.
  const { mutate: publish, isPending } = useSave(publishNow, {
    success: 'Marked as published for all target stores',
    refresh: REFRESHED,
  })
  const columns: DataColumn<PublishJob>[] = [
    { key: 'menu_name', header: 'Menu', searchable: true },
    { key: 'description', header: 'Description', searchable: true, hideOnPhone: true },
    {
      key: 'publish_scope',
      header: 'Scope',
      width: 120,
      hideOnPhone: true,
      // A scope of "region" reads "Region". A null scope finds no label and stays null, leaving
      // the cell without text.
      value: ({ publish_scope: scope }) => SCOPES[scope ?? ''] ?? scope,
    },
    {
      key: 'status',
      header: 'Status',
      width: 120,
      hideOnPhone: true,
      // Only a failed job is marked as needing attention now; the other states are plain text.
      cell: ({ status }) => <State needs={status === 'failed' ? 'now' : undefined}>{status}</State>,
    },
    {
      key: 'created_at',
      header: 'Created',
      width: 170,
      hideOnPhone: true,
      cell: ({ created_at }) => dateTime(created_at),
    },
    {
      key: 'actions',
      header: 'Actions',
      width: 150,
      sortable: false,
      csv: false,
      // Two conditions must hold: the right for the whole company, and a job that is still open.
      // For others the cell stays empty.
      cell: (job) =>
        mayPublish &&
        isOpen(job) && (
          <Button size="sm" variant="outline" disabled={isPending} onClick={() => publish(job)}>
            Publish Now
          </Button>
        ),
    },
  ]
  return (
    <>
      <DataTable
        label="Menu Publisher"
        named
        note={ONLY_ON_RECORD}
        rows={data}
        error={error}
        onRetry={refetch}
        columns={columns}
        actions={
          mayPublish && (
            <Button onClick={() => setIsCreating(true)}>
              <Plus /> New Publish
            </Button>
          )
        }
        empty={{ title: 'No menu publishes yet. Create one to push menus to your stores.' }}
      />
      <FormDialog open={isCreating} onClose={() => setIsCreating(false)} refresh={REFRESHED}>
        <NewPublish tenantId={tenantId} />
      </FormDialog>
    </>
  )
}
