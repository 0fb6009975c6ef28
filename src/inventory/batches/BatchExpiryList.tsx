/*
 * Shows a company's batches in a table sorted by expiry date, or a notice where the company has
 * batch tracking turned off. The address holds whether batches with nothing left are listed too;
 * that choice and the tenant make the row source from which the table reads. Status is not among
 * the columns fetched but worked out here from the expiry date. The branches come from a query of
 * their own and fill the store filter.
 */
import { useQuery } from '@tanstack/react-query'
import { Package } from 'lucide-react'
import { useMemo } from 'react'
import { branchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { day, figure } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { State } from '@/ui/figures/State'
import { useAddress } from '@/ui/useAddress'
import { type Batch, batchesOf, expiryOf } from './batches'

const COLUMNS: DataColumn<Batch>[] = [
  { key: 'batch_number', header: 'Batch', searchable: true, sortable: false },
  { key: 'product_name', header: 'Product', searchable: true, sortable: false, hideOnPhone: true },
  { key: 'branch_name', header: 'Store', sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'received_at',
    header: 'Received',
    width: 130,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ received_at }) => day(received_at),
  },
  {
    key: 'expiry_date',
    header: 'Expiry',
    width: 130,
    hideOnPhone: true,
    cell: ({ expiry_date }) => day(expiry_date),
  },
  {
    key: 'quantity_remaining',
    header: 'Remaining',
    width: 96,
    numeric: true,
    sortable: false,
    // A quantity of 0 is printed as a figure; the dash stands just for null.
    cell: ({ quantity_remaining: left }) => (left === null ? '—' : figure(left)),
  },
  {
    key: 'status',
    header: 'Status',
    width: 150,
    sortable: false,
    hideOnPhone: true,
    cell: ({ expiry_date }) => <BatchExpiry date={expiry_date} />,
  },
]

/**
 * Keyed by what expiryOf returns, so a new state there needs an entry here. At midnight SAST on
 * 2027-01-15, a batch of 2027-02-14 has 30 days left and is soon; one of 2027-02-15 has 31 and is
 * valid.
 */
const EXPIRY = {
  none: { text: 'No expiry', needs: undefined },
  expired: { text: 'Expired', needs: 'now' },
  soon: { text: 'Within 30 days', needs: 'soon' },
  valid: { text: 'Valid', needs: undefined },
} as const

function BatchExpiry({ date }: { date: string | null }) {
  const { text, needs } = EXPIRY[expiryOf(date)]
  return <State needs={needs}>{text}</State>
}

const SHOWN = [
  { value: 'stocked', label: 'In stock' },
  { value: 'all', label: 'All' },
]

export default function BatchExpiryList() {
  const { tenantId = '' } = usePortalContext().context
  const isTracked = useCompanyOption('trace.batch_tracking')
  const [params, change] = useAddress()
  const { data: branches = [] } = useQuery(branchesOf(tenantId))
  // In stock is the default, so the toggle deletes the parameter for it and writes one just for
  // all.
  const isInStock = params.get('show') !== 'all'
  // batchesOf returns a new function at each call, so the source is kept until the tenant or the
  // choice changes.
  const source = useMemo(() => batchesOf(tenantId, isInStock), [tenantId, isInStock])
  // Stays below the hooks, which React must meet in the same order at each render even if the
  // option changes.
  if (!isTracked) {
    return (
      <NoticeCard
        icon={Package}
        title="Batches & expiry"
        text="Batch & expiry tracking is not enabled for this company. Contact support to enable it."
      />
    )
  }
  return (
    <DataTable
      title="Batches & expiry"
      subtitle="Sorted by expiry ascending — FEFO by default."
      source={source}
      columns={COLUMNS}
      filters={[
        {
          key: 'branch_id',
          label: 'Store',
          kind: 'choice',
          options: branches.map(({ id, name }) => ({ value: id, label: name })),
        },
      ]}
      defaultSort={{ key: 'expiry_date', direction: 'asc' }}
      searchPlaceholder="Search batch or product…"
      toolbar={
        <SegmentedToggle
          options={SHOWN}
          value={isInStock ? 'stocked' : 'all'}
          onChange={(shown) =>
            change((now) => (shown === 'all' ? now.set('show', shown) : now.delete('show')))
          }
        />
      }
      empty={{ title: 'No batches.' }}
    />
  )
}
