import { useQuery } from '@tanstack/react-query'
import { Camera, Plus, Zap } from 'lucide-react'
import { useMemo, useState } from 'react'
import { tabPath } from '@/backoffice/tabs/officePage'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/DataTable'
import { PageHeader } from '@/ui/PageHeader'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { State } from '@/ui/State'
import { TabbedSections } from '@/ui/TabbedSections'
import { EasyGrvDialog } from '../easy-grv/EasyGrvDialog'
import { OperationsHistory } from '../history/OperationsHistory'
import { suppliersOfCompany } from '../suppliers/suppliers'
import { ScanInvoice } from './ScanInvoice'
import { usePosting } from './usePosting'
import { VoucherForm } from './VoucherForm'
import { closedVouchersOf, openVouchersOf, readVoucher } from './vouchers'

type Row = RowOf<ReturnType<typeof openVouchersOf>>

const COLUMNS: DataColumn<Row>[] = [
  { key: 'grv_number', header: 'GRV #', searchable: true, sortable: false, width: 140 },
  {
    key: 'supplier_invoice_number',
    header: 'Invoice #',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ supplier_invoice_number }) => supplier_invoice_number || '—',
  },
  { key: 'supplier', header: 'Supplier', value: ({ fin_suppliers }) => fin_suppliers?.name ?? '—' },
  { key: 'branch', header: 'Branch', value: ({ branches }) => branches?.name ?? '—', hideOnPhone: true },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    cell: ({ status }) => <State needs={status === 'draft' ? 'soon' : undefined}>{status}</State>,
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 120,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
]

const NO_BRANCHES: { id: string; name: string }[] = []

export default function GoodsReceivedPage() {
  const { tenantId, branchId } = usePortalContext().context
  const { data: branches = NO_BRANCHES } = useQuery(activeBranchesOf(tenantId ?? ''))
  const { id } = useOpenRecord()
  if (!tenantId) return null
  // A branch's page receives for that branch.
  const offered = branchId ? branches.filter((branch) => branch.id === branchId) : branches
  if (!id) return <Vouchers tenantId={tenantId} branchId={branchId} branches={offered} />
  return (
    <RecordPage
      name="GRV"
      back={{ to: tabPath('grv'), label: 'Goods Received Vouchers' }}
      queryKey={['grv_headers', tenantId]}
      read={readVoucher}
    >
      {(voucher) => <VoucherForm voucher={voucher} branches={offered} />}
    </RecordPage>
  )
}

interface VouchersProps {
  tenantId: string
  branchId: string | undefined
  branches: readonly { id: string; name: string }[]
}

function Vouchers({ tenantId, branchId, branches }: VouchersProps) {
  const { open, openNew } = useOpenRecord()
  const source = suppliersOfCompany(tenantId)
  const { data: suppliers = [] } = useQuery({ queryKey: source.queryKey, queryFn: source.read })
  const [capture, setCapture] = useState<'easy' | 'scan' | null>(null)
  const openSource = useMemo(() => openVouchersOf({ tenantId, branchId }), [tenantId, branchId])
  const closedSource = useMemo(() => closedVouchersOf({ tenantId, branchId }), [tenantId, branchId])
  const posting = usePosting()
  const opened = (id: string) => {
    setCapture(null)
    open(id)
  }
  return (
    <>
      <PageHeader
        title="Goods Received Vouchers"
        className="gap-y-3 max-sm:flex-wrap"
        actions={
          <>
            <Button variant="outline" onClick={() => setCapture('scan')}>
              <Camera /> Scan Invoice
            </Button>
            <Button variant="outline" onClick={openNew}>
              <Plus /> New GRV
            </Button>
            <Button onClick={() => setCapture('easy')}>
              <Zap /> Easy GRV
            </Button>
          </>
        }
      />
      <TabbedSections
        tabs={[
          {
            value: 'active',
            label: 'Active',
            content: (
              <DataTable
                label="Active vouchers"
                source={openSource}
                columns={COLUMNS}
                filters={[
                  {
                    key: 'supplier_id',
                    label: 'Supplier',
                    kind: 'choice',
                    options: suppliers.map(({ id, name }) => ({ value: id, label: name })),
                  },
                ]}
                defaultSort={{ key: 'created_at', direction: 'desc' }}
                searchPlaceholder="Search GRV #, invoice #..."
                onRowClick={(row) => open(row.id)}
                rowMenu={(row) => [
                  row.status === 'received' && { label: 'Post', onSelect: () => posting.mutate(row) },
                ]}
                empty={{ title: 'No active GRVs. Completed GRVs are in the History tab.' }}
              />
            ),
          },
          {
            value: 'history',
            label: 'History',
            content: (
              <OperationsHistory<Row>
                entity="GRV"
                source={closedSource}
                columns={COLUMNS}
                onOpen={(row) => open(row.id)}
                describe={(row) => ({
                  ...row,
                  name: row.grv_number ?? '',
                  facts: [
                    { label: 'Invoice #', value: row.supplier_invoice_number || '—' },
                    { label: 'Status', value: row.status },
                    { label: 'Received', value: dateTime(row.received_date) },
                  ],
                })}
              />
            ),
          },
        ]}
      />
      {capture === 'easy' && (
        <EasyGrvDialog
          open
          onClose={() => setCapture(null)}
          branches={branches}
          defaultBranchId={branchId}
          onCreated={opened}
        />
      )}
      {capture === 'scan' && (
        <ScanInvoice
          branches={branches}
          tenantId={tenantId}
          onClose={() => setCapture(null)}
          onCreated={opened}
        />
      )}
    </>
  )
}
