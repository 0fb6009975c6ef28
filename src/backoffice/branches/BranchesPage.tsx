/*
 * Lists branches, split into active and archived, and opens them for editing. Within a company one
 * query loads the whole list, which is then filtered and counted in memory. Without a company the
 * table reads from a source of its own, and a second query supplies the counts. Both tables share
 * one set of properties and one record dialog, which also takes in new branches. A click on an
 * active row leads to the terminals of that branch, whereas editing goes through the row's menu.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { tenantScope } from '@/core/portal/portalScope'
import { readRow } from '@/core/writes'
import { useTabLink, useTabOpener } from '@/frame/navigation/useNavigation'
import { useOpenAt } from '@/frame/place/usePlaceInAddress'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { State } from '@/ui/figures/State'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { terminalsPathOf } from '../terminals/terminalsPath'
import { BranchForm } from './BranchForm'
import {
  branchesOfAll,
  countBranchesOfAll,
  type ListedBranch,
  type PlacedBranch,
  readBranches,
} from './branches'
import { DeletionProgress } from './DeletionProgress'
import { NewBranchForm } from './NewBranchForm'
import { useBranchActions } from './useBranchActions'
import { useBranchRights } from './useBranchRights'

const COLUMNS: DataColumn<ListedBranch>[] = [
  { key: 'name', header: 'Branch Name', searchable: true },
  { key: 'code', header: 'Code', width: 76, searchable: true, hideOnPhone: true },
  { key: 'contact', header: 'Contact', searchable: true, hideOnPhone: 'entirely' },
  { key: 'terminal_count', header: 'Terminals', width: 96, numeric: true, hideOnPhone: true },
  {
    key: 'is_active',
    header: 'Status',
    width: 112,
    // statusOf is a const declared further down. The arrow puts off reading it until a row is
    // shown; naming it here directly would throw while the module loads.
    value: (branch) => statusOf(branch),
    cell: (branch) => <State needs={branch.deleting_since ? 'soon' : undefined}>{statusOf(branch)}</State>,
  },
]

/**
 * The deletion is tested first, as it outranks the other two: a branch with deleting_since set and
 * is_active false reads 'Half deleted' and not 'Archived'.
 */
const statusOf = ({ is_active, deleting_since }: ListedBranch) =>
  deleting_since ? 'Half deleted' : is_active ? 'Active' : 'Archived'

/**
 * Puts the customer second by splitting COLUMNS after its first entry. Whatever stands first there
 * leads here too, so a column added before the name would move the name behind the customer.
 */
const COLUMNS_OF_ALL: DataColumn<PlacedBranch>[] = [
  COLUMNS[0]!,
  { key: 'customer_name', header: 'Customer', searchable: true, hideOnPhone: true },
  ...COLUMNS.slice(1),
]

/** The branches of a company, or of all companies for the platform's operator. */
export default function BranchesPage() {
  const { context, isDemoMode } = usePortalContext()
  const { tenantId } = context
  // Demo mode is part of the key, so demo and real branches never share a cache entry.
  const branches = useQuery({
    queryKey: ['branches', tenantId, isDemoMode, 'list'],
    // The assertion holds because the query is enabled only with a tenantId.
    queryFn: () => readBranches(tenantId!, isDemoMode),
    enabled: Boolean(tenantId),
  })
  // The counterpart of the query above: exactly one of the two is enabled, depending on whether
  // there is a tenantId.
  const countsOfAll = useQuery({
    queryKey: ['branch_places', isDemoMode, 'counts'],
    queryFn: () => countBranchesOfAll(isDemoMode),
    enabled: !tenantId,
  })
  const [isArchive, setIsArchive] = useState(false)
  const { open, openNew } = useOpenRecord()
  const openTerminals = useTerminalsOpener()
  const openWizard = useTabOpener()('onboard-branch')
  const { mayOpenNew, mayKeep } = useBranchRights(tenantId)
  const menuOf = useBranchActions({ open, openTerminals })

  const active = branches.data?.filter(({ is_active }) => is_active)
  const archived = branches.data?.filter(({ is_active }) => !is_active)
  // Until the counts have arrived they are undefined, and the toggle shows 0 for both.
  const counts = tenantId ? { active: active?.length, archived: archived?.length } : countsOfAll.data
  // Goes to both tables. Archived rows take no click but keep their menu. The empty text looks at
  // the archive as well: with no active and 3 archived branches it says 'No active branches', and
  // only with none at all does it invite the user to add the first.
  const list = {
    title: 'Branches',
    onRowClick: isArchive ? undefined : openTerminals,
    rowMenu: menuOf,
    toolbar: (
      <SegmentedToggle
        options={[
          { value: 'active', label: `Active (${count(counts?.active ?? 0)})` },
          { value: 'archived', label: `Archived (${count(counts?.archived ?? 0)})` },
        ]}
        value={isArchive ? 'archived' : 'active'}
        onChange={(value) => setIsArchive(value === 'archived')}
      />
    ),
    empty: isArchive
      ? { title: 'No archived branches', description: 'Deactivated branches will appear here.' }
      : counts?.archived
        ? { title: 'No active branches' }
        : { title: 'No branches yet', description: 'Add your first branch to get started.' },
    // A new one is real, and would stand on no list here.
    actions: mayOpenNew && !isDemoMode && (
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
    ),
  }
  // The company's table gets its rows ready filtered, the operator's a source that depends on the
  // toggle. The dialog reads the full row by its id and does not reuse the listed one; when it has
  // no branch to show, it offers the form for a new one.
  return (
    <>
      <DeletionProgress />
      {tenantId ? (
        <DataTable
          {...list}
          rows={isArchive ? archived : active}
          error={branches.error}
          onRetry={branches.refetch}
          columns={COLUMNS}
        />
      ) : (
        <DataTable
          {...list}
          source={branchesOfAll(isDemoMode, !isArchive)}
          defaultSort={{ key: 'created_at', direction: 'desc' }}
          columns={COLUMNS_OF_ALL}
        />
      )}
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
  // Used only as a test: without a link to the terminals tab, a click within a company does
  // nothing.
  const link = useTabLink()('terminals')
  const navigate = useNavigate()
  const openAt = useOpenAt()
  return async ({ id, customer_id }: ListedBranch) => {
    const path = terminalsPathOf(id)
    // Returns even without a link, so that a user within a company never goes on to the change of
    // scope below.
    if (tenantId) {
      if (link) void navigate(path)
      return
    }
    // The operator has no company chosen, so the branch's customer_id has to yield one first. If
    // none is found, the click has no effect.
    const company = await tenantScope(customer_id)
    if (company) openAt(path, company)
  }
}
