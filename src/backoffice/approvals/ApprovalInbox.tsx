import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { APPROVAL_TYPE_LABELS } from '@/frame/approvals'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { titled } from '@/shared/capitals'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { readBranches } from '../portal-switcher/portalChoices'
import { countPending, detailsOf, followRequests, type Request, requestsOf, typeLabel } from './inbox'
import { type Opened, RequestDialog } from './RequestDialog'

const STATUSES = [
  { value: '', label: 'All Status' },
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
]

const TYPES = Object.entries(APPROVAL_TYPE_LABELS).map(([value, label]) => ({ value, label }))

/** What stores ask head office for, and who has decided it. */
export default function ApprovalInbox({ embedded }: { embedded?: boolean }) {
  const name = 'Approval Inbox'
  const { tenantId } = usePortalContext().context
  const [status, setStatus] = useState('pending')
  const [opened, setOpened] = useState<Opened | null>(null)
  // Franchisees read here how their stores' requests were decided.
  const { forCompany: mayDecide } = useMayDecide(tenantId ?? '')
  const client = useQueryClient()
  useEffect(
    () => followRequests(tenantId, () => client.invalidateQueries({ queryKey: ['approval_requests'] })),
    [tenantId, client],
  )
  const { data: pending = 0 } = useQuery({
    queryKey: ['approval_requests', 'pending', tenantId],
    queryFn: () => countPending(tenantId),
  })
  const { data: branches = [] } = useQuery({
    queryKey: ['branches', 'asking', tenantId],
    queryFn: () => readBranches(tenantId),
    enabled: tenantId !== undefined,
  })
  const filters: DataFilter<Request>[] = [
    { key: 'request_type', label: 'Type', kind: 'choice', asSelect: 'All Types', options: TYPES },
    {
      key: 'store_id',
      label: 'Store',
      kind: 'choice',
      options: branches.map(({ id, name }) => ({ value: id, label: name })),
    },
  ]
  return (
    <>
      <DataTable
        {...(embedded ? { label: name } : { title: name })}
        source={useMemo(() => requestsOf(tenantId, status), [tenantId, status])}
        columns={columnsFor({ isPlatform: !tenantId, status, mayDecide, open: setOpened })}
        filters={tenantId ? filters : filters.slice(0, 1)}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        toolbar={
          <>
            <Select
              aria-label="Status"
              options={STATUSES}
              value={status}
              onValueChange={setStatus}
              className="h-control-sm w-32"
            />
            {pending > 0 && <Badge variant="destructive">{count(pending)} pending</Badge>}
          </>
        }
        empty={{ title: 'All clear', description: 'No approval requests matching your filters' }}
        onRowClick={(request) => setOpened({ request })}
      />
      <RequestDialog opened={opened} mayDecide={mayDecide} onClose={() => setOpened(null)} />
    </>
  )
}

interface Listed {
  /** Companies stand beside their stores. */
  isPlatform: boolean
  status: string
  mayDecide: boolean
  open: (opened: Opened) => void
}

const columnsFor = ({ isPlatform, status, mayDecide, open }: Listed): DataColumn<Request>[] => [
  { key: 'request_type', header: 'Type', width: 136, cell: ({ request_type }) => typeLabel(request_type) },
  {
    key: 'store',
    header: 'Store',
    width: isPlatform ? 180 : 140,
    hideOnPhone: true,
    value: ({ customers, branches }) =>
      [isPlatform && customers?.name, branches?.name ?? 'Head office'].filter(Boolean).join(' · '),
  },
  {
    key: 'entity_type',
    header: 'Entity',
    width: 92,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ entity_type }) => titled(entity_type),
  },
  { key: 'details', header: 'Details', value: detailsOf, hideOnPhone: true },
  {
    key: 'created_at',
    header: 'Requested',
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: status ? 'entirely' : false,
    cell: (request) => (
      <State needs={request.status === 'pending' ? 'soon' : undefined}>{titled(request.status)}</State>
    ),
  },
  {
    key: 'actions',
    header: 'Actions',
    width: 168,
    align: 'right',
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    cell: (request) =>
      request.status === 'pending' &&
      mayDecide && (
        <span className="inline-flex gap-2">
          <Button
            size="sm"
            variant="outline"
            instantTouch={false}
            onClick={() => open({ request, action: 'approved' })}
          >
            Approve
          </Button>
          <Button
            size="sm"
            variant="ghost"
            instantTouch={false}
            onClick={() => open({ request, action: 'rejected' })}
          >
            Reject
          </Button>
        </span>
      ),
  },
]
