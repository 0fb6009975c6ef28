import { useQuery } from '@tanstack/react-query'
import { Camera, Plus, Zap } from 'lucide-react'
import { useMemo, useState } from 'react'
import { activeBranchesOf, type BranchChoice } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { deleteRow } from '@/core/writes'
import { tabPath } from '@/frame/tabs/officePage'
import { dateTime, day } from '@/shared/officeText'
import { suppliersOfCompany } from '@/suppliers/suppliers'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { useRowCount } from '@/ui/dataTable/useRowCount'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import type { MenuActions } from '@/ui/layers/menuActions'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { EasyGrvDialog } from '../easy-grv/EasyGrvDialog'
import { OperationsHistory } from '../history/OperationsHistory'
import { ScanInvoice } from './ScanInvoice'
import { usePosting } from './usePosting'
import { useVoucherReceipt } from './useVoucherReceipt'
import { VoidVoucher } from './VoidVoucher'
import { VoucherForm } from './VoucherForm'
import { closedVouchersOf, openVouchersOf, readVoucher } from './vouchers'

type Row = RowOf<ReturnType<typeof openVouchersOf>>

const COLUMNS: DataColumn<Row>[] = [
  { key: 'grv_number', header: 'GRV #', searchable: true, sortable: false, width: 132 },
  {
    key: 'supplier_invoice_number',
    header: 'Invoice #',
    width: 110,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ supplier_invoice_number }) => supplier_invoice_number || '—',
  },
  {
    key: 'branch',
    header: 'Branch',
    value: ({ branches }) => branches?.name ?? '—',
    searchable: 'branches.name',
    hideOnPhone: 'entirely',
  },
  {
    key: 'supplier',
    header: 'Supplier',
    searchable: 'fin_suppliers.name',
    value: ({ fin_suppliers }) => fin_suppliers?.name ?? '—',
    hideOnPhone: true,
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    cell: ({ status }) => (
      <State
        needs={status === 'draft' ? 'soon' : undefined}
        tone={status === 'posted' ? 'success' : undefined}
      >
        {status}
      </State>
    ),
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 116,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
]

const NO_BRANCHES: BranchChoice[] = []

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
  branches: readonly BranchChoice[]
}

function Vouchers({ tenantId, branchId, branches }: VouchersProps) {
  const { open, openNew } = useOpenRecord()
  const source = suppliersOfCompany(tenantId)
  const { data: suppliers = [] } = useQuery({ queryKey: source.queryKey, queryFn: source.read })
  const [capture, setCapture] = useState<'easy' | 'scan' | null>(null)
  const [params, changeAddress] = useAddress()
  const supplierId = params.get('supplier') ?? ''
  const openSource = useMemo(
    () => openVouchersOf({ tenantId, branchId }, supplierId),
    [tenantId, branchId, supplierId],
  )
  const closedSource = useMemo(() => closedVouchersOf({ tenantId, branchId }), [tenantId, branchId])
  const { menuOf, voiding } = useVoucherMenu(open)
  const opened = (id: string) => {
    setCapture(null)
    open(id)
  }
  return (
    <>
      <PageHeader
        title="Goods Received Vouchers"
        actions={
          <>
            <Button variant="outline" onClick={() => setCapture('easy')}>
              <Zap className="max-sm:hidden" /> Easy GRV
            </Button>
            <Button variant="outline" onClick={() => setCapture('scan')}>
              <Camera className="max-sm:hidden" /> Scan Invoice
            </Button>
            <Button onClick={openNew}>
              <Plus className="max-sm:hidden" /> New GRV
            </Button>
          </>
        }
      />
      <TabbedSections
        tabs={[
          {
            value: 'active',
            label: 'Active',
            badge: useRowCount(openSource),
            content: (
              <DataTable
                label="Active vouchers"
                source={openSource}
                columns={COLUMNS}
                toolbar={
                  <SearchSelect
                    aria-label="Supplier"
                    className="h-control-sm w-48"
                    options={[
                      { value: '', label: 'All Suppliers' },
                      ...suppliers.map(({ id, name }) => ({ value: id, label: name })),
                    ]}
                    value={supplierId}
                    onValueChange={(id) =>
                      changeAddress((next) => (id ? next.set('supplier', id) : next.delete('supplier')))
                    }
                  />
                }
                defaultSort={{ key: 'created_at', direction: 'desc' }}
                searchPlaceholder="Search GRV #, invoice #..."
                onRowClick={(row) => open(row.id)}
                rowMenu={menuOf}
                rowButtons={['Receive']}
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
      {voiding}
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

/** What can be done with a voucher from its list. */
function useVoucherMenu(open: (id: string) => void) {
  const { user } = useAuth()
  const [voided, voidOne] = useState<Row | null>(null)
  const posting = usePosting()
  const { receiveUnopened, isPending } = useVoucherReceipt()
  const deletion = useSave((id: string) => deleteRow('grv_headers', id), {
    success: 'GRV deleted',
    failure: 'Error',
    refresh: ['grv_headers'],
  })
  async function remove({ id, grv_number }: Row) {
    const isAgreed = await confirm({
      title: `Delete ${grv_number}?`,
      consequence: 'The draft and its lines are gone. Nothing in the stock changes.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }
  const receive = ({ id }: Row) =>
    // Its page says what has become of one that is gone.
    receiveUnopened(id).then((isThere) => isThere || open(id), notify.error)
  const menuOf = (row: Row): MenuActions => [
    row.status === 'draft' && {
      label: 'Receive',
      inRow: true,
      disabled: isPending,
      onSelect: () => receive(row),
    },
    row.status === 'draft' && { label: 'Edit', onSelect: () => open(row.id) },
    row.status === 'received' && { label: 'Post', inRow: true, onSelect: () => posting.mutate(row) },
    { label: 'View', onSelect: () => open(row.id) },
    row.status === 'draft' && { label: 'Delete draft…', destructive: true, onSelect: () => remove(row) },
    row.status === 'received' && { label: 'Void…', destructive: true, onSelect: () => voidOne(row) },
  ]
  const voiding = voided && (
    <VoidVoucher voucher={voided} open onClose={() => voidOne(null)} userId={user?.id} />
  )
  return { menuOf, voiding }
}
