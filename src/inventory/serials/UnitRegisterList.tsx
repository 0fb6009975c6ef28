import { useQuery } from '@tanstack/react-query'
import { Hash, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { day, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { AddUnitForm } from './AddUnitForm'
import { BackfillForm } from './BackfillForm'
import { SerialUnitSheet } from './SerialUnitSheet'
import { UNIT_STATUSES } from './serialUnits'
import { UnitStatus } from './UnitStatus'
import { CONDITIONS, type ListedUnit, type MissingSerials, missingSerials, unitsOf } from './unitRegister'

const COLUMNS: DataColumn<ListedUnit>[] = [
  {
    key: 'serial_number',
    header: 'Serial',
    width: 160,
    searchable: true,
    sortable: false,
    cell: ({ serial_number, unit_number }) => serial_number || unit_number || '—',
  },
  {
    key: 'unit_number',
    header: 'Unit no',
    width: 100,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  { key: 'product_name', header: 'Product', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'product_sku',
    header: 'SKU',
    under: 'product_name',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'status',
    header: 'Status',
    width: 104,
    sortable: false,
    cell: ({ status }) => <UnitStatus status={status} />,
  },
  {
    key: 'condition',
    header: 'Condition',
    width: 96,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ condition }) => CONDITIONS.find(({ value }) => value === condition)?.label ?? condition ?? '—',
  },
  {
    key: 'received_at',
    header: 'Received',
    width: 114,
    hideOnPhone: true,
    cell: ({ received_at }) => day(received_at),
  },
  {
    key: 'cost',
    header: 'Cost',
    width: 112,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ cost }) => money(cost),
  },
]

export default function UnitRegisterList() {
  const { tenantId = '', branchId = '' } = usePortalContext().context
  if (!useCompanyOption('trace.serial_tracking')) {
    return (
      <NoticeCard
        icon={Hash}
        title="Unit register"
        text="Serial number tracking is not enabled for this company. Contact support to enable it."
      />
    )
  }
  return <Units tenantId={tenantId} branchId={branchId} />
}

function Units({ tenantId, branchId }: { tenantId: string; branchId: string }) {
  const { id, open, close } = useOpenRecord()
  const [isAdding, setAdding] = useState(false)
  return (
    <>
      <PageHeader
        title="Unit register"
        subtitle="Serial-tracked stock units for this branch."
        actions={
          <Button onClick={() => setAdding(true)}>
            <Plus />
            Add unit
          </Button>
        }
      />
      <Gaps branchId={branchId} />
      <DataTable
        label="Units"
        fill
        source={useMemo(() => unitsOf(branchId), [branchId])}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: UNIT_STATUSES }]}
        defaultSort={{ key: 'received_at', direction: 'desc' }}
        searchPlaceholder="Search serial, unit no, product…"
        onRowClick={(unit) => open(unit.id)}
        empty={{ title: 'No units.' }}
      />
      <FormDialog open={id !== null} onClose={close} className="sm:max-w-5xl">
        <DialogHeader>
          <DialogTitle>Unit</DialogTitle>
        </DialogHeader>
        <DialogBody>{id && <SerialUnitSheet unitId={id} />}</DialogBody>
      </FormDialog>
      <FormDialog open={isAdding} onClose={() => setAdding(false)} className="sm:max-w-2xl">
        <AddUnitForm tenantId={tenantId} branchId={branchId} />
      </FormDialog>
    </>
  )
}

/** Without its serial number nobody can say later where a unit went. */
function Gaps({ branchId }: { branchId: string }) {
  const { data: gaps = [] } = useQuery(missingSerials(branchId))
  const [opened, setOpened] = useState<MissingSerials | null>(null)
  return (
    <>
      {gaps.length > 0 && (
        <Alert variant="warning" title="Missing serial numbers on serial-tracked stock">
          <p>
            These products have on-hand stock without corresponding serial units — usually because tracking
            mode was switched to serial after receipt. Capture the missing serials to close the chain of
            custody.
          </p>
          <ul className="mt-2 grid max-h-60 gap-2 overflow-y-auto">
            {gaps.map((gap) => (
              <li key={gap.product_id} className="flex flex-wrap items-center gap-x-4 gap-y-1">
                <span className="font-medium">{gap.product_name}</span>
                <span className="text-muted-foreground">
                  branch stock {figure(gap.branch_qty)} · units on file {gap.live_units} · missing{' '}
                  {gap.missing}
                </span>
                <Button size="sm" variant="outline" className="ml-auto" onClick={() => setOpened(gap)}>
                  Capture missing serials ({gap.missing})
                </Button>
              </li>
            ))}
          </ul>
        </Alert>
      )}
      <FormDialog open={opened !== null} onClose={() => setOpened(null)} className="sm:max-w-2xl">
        {opened && <BackfillForm branchId={branchId} gap={opened} />}
      </FormDialog>
    </>
  )
}
