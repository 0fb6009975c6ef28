import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { tenantScope } from '@/core/portal/portalScope'
import { readRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { SegmentedToggle } from '@/ui/SegmentedToggle'
import { State } from '@/ui/State'
import { useTabLink, useTabOpener } from '../navigation/useNavigation'
import { useOpenAt } from '../place/usePlaceInAddress'
import { terminalsPathOf } from '../terminals/terminalsPath'
import { BranchForm } from './BranchForm'
import { type Branch, readBranches } from './branches'
import { DeletionProgress } from './DeletionProgress'
import { NewBranchForm } from './NewBranchForm'
import { useBranchActions } from './useBranchActions'
import { useBranchRights } from './useBranchRights'

const contactOf = ({ contact_email, contact_phone, address }: Branch) =>
  [contact_email, contact_phone, address].filter(Boolean)

const terminalsOf = ({ terminals }: Branch) => terminals[0]?.count ?? 0

const COLUMNS: DataColumn<Branch>[] = [
  { key: 'name', header: 'Branch Name', searchable: true },
  { key: 'code', header: 'Code', width: 76, searchable: true, hideOnPhone: true },
  {
    key: 'contact',
    header: 'Contact',
    value: (branch) => contactOf(branch).join(', '),
    searchable: true,
    hideOnPhone: 'entirely',
  },
  {
    key: 'terminals',
    header: 'Terminals',
    width: 96,
    numeric: true,
    value: terminalsOf,
    hideOnPhone: true,
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 112,
    value: (branch) => statusOf(branch),
    cell: (branch) => <State needs={branch.deleting_since ? 'soon' : undefined}>{statusOf(branch)}</State>,
  },
]

const statusOf = ({ is_active, deleting_since }: Branch) =>
  deleting_since ? 'Half deleted' : is_active ? 'Active' : 'Archived'

const COMPANY: DataColumn<Branch> = {
  key: 'customer',
  header: 'Customer',
  value: ({ customers }) => customers?.name ?? 'N/A',
  searchable: true,
  hideOnPhone: true,
}

/** The branches of a company, or of all companies for the platform's operator. */
export default function BranchesPage() {
  const { context, isDemoMode } = usePortalContext()
  const { tenantId } = context
  const branches = useQuery({
    queryKey: ['branches', tenantId, isDemoMode, 'list'],
    queryFn: () => readBranches(tenantId, isDemoMode),
  })
  const [isArchive, setIsArchive] = useState(false)
  const { open, openNew } = useOpenRecord()
  const openTerminals = useTerminalsOpener()
  const openWizard = useTabOpener()('onboard-branch')
  const { mayOpenNew, mayKeep } = useBranchRights(tenantId)
  const menuOf = useBranchActions({ open, openTerminals })

  const active = branches.data?.filter(({ is_active }) => is_active)
  const archived = branches.data?.filter(({ is_active }) => !is_active)
  return (
    <>
      <DeletionProgress />
      <DataTable
        title="Branches"
        rows={isArchive ? archived : active}
        error={branches.error}
        onRetry={branches.refetch}
        columns={tenantId ? COLUMNS : [COLUMNS[0]!, COMPANY, ...COLUMNS.slice(1)]}
        onRowClick={isArchive ? undefined : openTerminals}
        rowMenu={menuOf}
        toolbar={
          <SegmentedToggle
            options={[
              { value: 'active', label: `Active (${active?.length ?? 0})` },
              { value: 'archived', label: `Archived (${archived?.length ?? 0})` },
            ]}
            value={isArchive ? 'archived' : 'active'}
            onChange={(value) => setIsArchive(value === 'archived')}
          />
        }
        empty={
          isArchive
            ? { title: 'No archived branches', description: 'Deactivated branches will appear here.' }
            : archived?.length
              ? { title: 'No active branches' }
              : { title: 'No branches yet', description: 'Add your first branch to get started.' }
        }
        actions={
          // A new one is real, and would stand on no list here.
          mayOpenNew &&
          !isDemoMode && (
            <>
              {openWizard && (
                <Button variant="outline" className="max-sm:hidden" onClick={openWizard}>
                  Add with Tills and Staff
                </Button>
              )}
              <Button onClick={openNew}>
                <Plus />
                Add Branch
              </Button>
            </>
          )
        }
      />
      <RecordDialog
        name="branch"
        queryKey={['branches', tenantId]}
        read={(id) => readRow('branches', id)}
        className="sm:max-w-4xl"
      >
        {(branch) =>
          branch ? (
            <BranchForm branch={branch} readOnly={!mayKeep(branch)} />
          ) : (
            <NewBranchForm tenantId={tenantId} />
          )
        }
      </RecordDialog>
    </>
  )
}

/** The operator's own terminals page knows no branch, so he goes to the company's. */
function useTerminalsOpener() {
  const { tenantId } = usePortalContext().context
  const link = useTabLink()('terminals')
  const navigate = useNavigate()
  const openAt = useOpenAt()
  return async ({ id, customer_id }: Branch) => {
    const path = terminalsPathOf(id)
    if (tenantId) {
      if (link) void navigate(path)
      return
    }
    const company = await tenantScope(customer_id)
    if (company) openAt(path, company)
  }
}
