import { useMemo, useState } from 'react'
import { capitalised } from '@/shared/capitals'
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { useSave } from '@/ui/record/useSave'
import { CompanyLink } from './CompanyLink'
import { NewRequestDialog } from './NewRequestDialog'
import { type DataRequest, decideRequest, mayBecome, REQUEST_TYPES, requestsOf } from './privacy'

const isOpen = (request: DataRequest) => mayBecome(request, 'in_progress') || mayBecome(request, 'completed')
const isLate = (request: DataRequest) => isOpen(request) && new Date(request.due_date) < new Date()

const COMPANY: DataColumn<DataRequest> = {
  key: 'company',
  header: 'Company',
  value: ({ company }) => company?.name,
  sortable: false,
  width: 150,
  hideOnPhone: true,
  cell: (request) => <CompanyLink {...request} section="requests" />,
}

const columnsWith = (...own: DataColumn<DataRequest>[]): DataColumn<DataRequest>[] => [
  { key: 'requester_name', header: 'Requester', searchable: true, sortable: false },
  {
    key: 'requester_email',
    header: 'Email',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  ...own,
  {
    key: 'request_type',
    header: 'Type',
    sortable: false,
    width: 96,
    hideOnPhone: true,
    cell: ({ request_type }) => capitalised(request_type ?? ''),
  },
  {
    key: 'status',
    header: 'Status',
    sortable: false,
    width: 112,
    cell: (request) => (
      <State needs={isLate(request) ? 'now' : request.status === 'pending' ? 'soon' : undefined}>
        {request.status.replace('_', ' ')}
      </State>
    ),
  },
  {
    key: 'due_date',
    header: 'Due Date',
    width: 110,
    hideOnPhone: true,
    cell: ({ due_date }) => day(due_date),
  },
]

const COLUMNS = { ofCompany: columnsWith(), ofAll: columnsWith(COMPANY) }

/** Without a company: all that is open anywhere, what is due next first. */
export function RequestList({ tenantId }: { tenantId?: string }) {
  const source = useMemo(() => requestsOf(tenantId), [tenantId])
  const [isAdding, setAdding] = useState(false)
  const [opened, open] = useState<DataRequest | null>(null)
  const deciding = useSave(decideRequest, {
    success: (_, { status }) => `DSAR ${status}`,
    failure: 'Failed to update DSAR',
    refresh: ['dsar_requests'],
  })
  async function reject(request: DataRequest) {
    const agreed = await confirm({
      title: `Reject the request of ${request.requester_name}?`,
      consequence: 'It can’t be taken up again. Tell the requester why.',
      action: 'Reject',
      destructive: true,
    })
    if (agreed) deciding.mutate({ request, status: 'rejected' })
  }
  async function complete(request: DataRequest) {
    const agreed = await confirm({
      title: `Has ${request.requester_name} been answered?`,
      consequence:
        'This only notes that the request is completed. Nothing is corrected or deleted by it: that is done at the person, member or client.',
      action: 'Complete',
    })
    if (agreed) deciding.mutate({ request, status: 'completed' })
  }
  return (
    <>
      <DataTable
        label="Data Subject Access Requests"
        name="requests"
        source={source}
        columns={tenantId ? COLUMNS.ofCompany : COLUMNS.ofAll}
        defaultSort={{ key: 'due_date', direction: tenantId ? 'desc' : 'asc' }}
        searchPlaceholder="Search name or email…"
        file={false}
        toolbar={<p className="text-muted-foreground text-xs">POPIA Section 23 — respond within 30 days</p>}
        actions={
          tenantId && (
            <Button size="sm" onClick={() => setAdding(true)}>
              New DSAR
            </Button>
          )
        }
        empty={{ title: tenantId ? 'No DSAR requests' : 'No open DSAR requests' }}
        onRowClick={open}
        rowButtons={['Start', 'Complete', 'Reject']}
        rowMenu={(request) => [
          mayBecome(request, 'in_progress') && {
            label: 'Start',
            inRow: true,
            onSelect: () => deciding.mutate({ request, status: 'in_progress' }),
          },
          mayBecome(request, 'completed') && {
            label: 'Complete',
            inRow: true,
            onSelect: () => complete(request),
          },
          mayBecome(request, 'rejected') && {
            label: 'Reject',
            inRow: true,
            destructive: true,
            onSelect: () => reject(request),
          },
        ]}
      />
      {tenantId && <NewRequestDialog tenantId={tenantId} open={isAdding} onClose={() => setAdding(false)} />}
      {opened && (
        <RecordFacts
          title={`Request of ${opened.requester_name}`}
          text={opened.description}
          onClose={() => open(null)}
          facts={[
            { label: 'Company', value: opened.company?.name },
            { label: 'Email', value: opened.requester_email },
            {
              label: 'Request Type',
              value: REQUEST_TYPES.find(({ value }) => value === opened.request_type)?.label,
            },
            { label: 'Status', value: opened.status.replace('_', ' ') },
            { label: 'Received', value: dateTime(opened.created_at) },
            { label: 'Due Date', value: day(opened.due_date) },
            ...(opened.completed_at ? [{ label: 'Completed', value: dateTime(opened.completed_at) }] : []),
          ]}
        />
      )}
    </>
  )
}
