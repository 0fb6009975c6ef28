/*
 * Lists the demo creation requests, newest first, with the state of each and its errors, and
 * offers to delete them all. One query feeds both the table and the deletion. Pressing the button
 * stores the loaded requests in `doomed`, which mounts the confirmation dialog, and closing that
 * clears it again.
 */
import { useQuery } from '@tanstack/react-query'
import { Fragment, useState } from 'react'
import { titled } from '@/shared/capitals'
import { count, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { DeleteDemos } from './DeleteDemos'
import { type DemoRequest, demoRequests } from './errorLog'

const COLUMNS: DataColumn<DemoRequest>[] = [
  { key: 'name', header: 'Client Name', searchable: true },
  {
    key: 'business_type',
    header: 'Business Type',
    width: 170,
    hideOnPhone: 'entirely',
    // The fallback is applied before `titled`, so an empty type also becomes "Unknown".
    cell: ({ business_type }) => titled(business_type || 'Unknown'),
  },
  {
    key: 'contact_email',
    header: 'Contact',
    width: 240,
    searchable: true,
    hideOnPhone: true,
    cell: ({ contact_email }) => contact_email || '—',
  },
  {
    key: 'created_at',
    header: 'Demo Created',
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'has_demo',
    header: 'Status',
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ has_demo }) => (has_demo ? 'Active' : 'Is Demo'),
  },
  {
    key: 'open_errors',
    header: 'Errors',
    width: 140,
    hideOnPhone: true,
    // Open errors come first. With 2 open and 5 resolved the cell says "2 unresolved"; the
    // resolved ones are mentioned only when none is open, and "None" means neither kind exists.
    cell: ({ open_errors, resolved_errors }) => {
      if (open_errors > 0) return <State needs="now">{count(open_errors)} unresolved</State>
      return <State>{resolved_errors > 0 ? `${count(resolved_errors)} resolved` : 'None'}</State>
    },
  },
]

export function DemoRequests({ refreshButton }: { refreshButton: React.ReactNode }) {
  const { data, error, refetch } = useQuery(demoRequests)
  // Keeps the list as it was when the button was pressed, so a refresh behind the dialog does not
  // change what is being confirmed or the total that progress is measured against. It holds all
  // loaded requests, not just those that a search in the table leaves visible.
  const [doomed, setDoomed] = useState<readonly DemoRequest[] | null>(null)
  return (
    <>
      <DataTable
        name="demos"
        label="Demo Creation Requests"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        toolbar={
          <Fragment>
            {refreshButton}
            <Button size="sm" variant="outline" disabled={!data?.length} onClick={() => setDoomed(data!)}>
              Delete All
            </Button>
          </Fragment>
        }
        empty={{ title: 'No demo requests yet.' }}
      />
      {doomed && <DeleteDemos requests={doomed} onClose={() => setDoomed(null)} />}
    </>
  )
}
