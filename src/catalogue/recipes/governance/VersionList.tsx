/*
 * Shows the tenant's newest saved recipe versions, across products, and opens one in a dialog on a
 * row click. The clicked row already carries its notes and snapshot, so the detail needs no
 * request of its own. Nothing here writes: `mayChange` is passed by the page but not taken.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { VersionLines } from '../VersionLines'
import type { GovernanceListProps } from './RecipeGovernancePage'
import { type ListedVersion, newestVersionsQuery } from './recipeGovernance'

/**
 * Used by the status column and by the detail, so that both name a version's state alike.
 */
const statusOf = ({ is_active }: ListedVersion) => (is_active ? 'Active' : 'Archived')

/**
 * The status has a plain `value` beside its drawn `cell`, both from statusOf. Change Summary has
 * neither and leaves its display to the table.
 */
const COLUMNS: DataColumn<ListedVersion>[] = [
  { key: 'product', header: 'Product', searchable: true, value: ({ product }) => product?.name ?? '-' },
  {
    key: 'version_number',
    header: 'Version',
    width: 95,
    cell: ({ version_number }) => `v${version_number}`,
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  { key: 'change_summary', header: 'Change Summary', hideOnPhone: 'entirely' },
  {
    key: 'is_active',
    header: 'Status',
    width: 95,
    hideOnPhone: 'entirely',
    value: statusOf,
    cell: (version) => <State>{statusOf(version)}</State>,
  },
]

export function VersionList({ tenantId }: GovernanceListProps) {
  const { data, error, refetch } = useQuery(newestVersionsQuery(tenantId))
  // Holds the row itself, not its id, so the dialog keeps showing the version as it was when
  // clicked.
  const [opened, setOpened] = useState<ListedVersion | null>(null)
  // The dialog asks to close by passing false, which clears `opened`. Rendering the detail behind
  // `opened &&` lets VersionDetail count on having a version.
  return (
    <>
      <DataTable
        label="Recipe Version History"
        named
        fill
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={setOpened}
        empty={{
          title: 'No versions saved yet',
          description: 'Save recipe versions from Recipe Management to track changes',
        }}
      />
      <Dialog open={opened !== null} onOpenChange={(next) => next || setOpened(null)}>
        {opened && <VersionDetail version={opened} />}
      </Dialog>
    </>
  )
}

function VersionDetail({ version }: { version: ListedVersion }) {
  const { product, version_number: number, created_at, change_summary, notes, snapshot } = version
  // An empty summary or note drops its whole line, since the spread then adds an empty array.
  // Without a snapshot there is no table, while an empty snapshot still draws one with a total of
  // zero.
  return (
    <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
      <DialogHeader>
        <DialogTitle>
          Version Detail — {product?.name ?? '-'} v{number}
        </DialogTitle>
      </DialogHeader>
      <DialogBody>
        <Facts
          className="mb-4"
          facts={[
            { label: 'Created', value: dateTime(created_at) },
            { label: 'Status', value: statusOf(version) },
            ...(change_summary ? [{ label: 'Change Summary', value: change_summary }] : []),
            ...(notes ? [{ label: 'Notes', value: notes }] : []),
          ]}
        />
        {snapshot && <VersionLines lines={snapshot} />}
      </DialogBody>
    </DialogContent>
  )
}
