/*
 * Shows the platform's companies in a table and opens what can be done with one. A click on a row
 * or the edit entry opens the record dialog by id, while the add button opens it without a client,
 * and that decides between ClientForm and NewClientForm. Deletion has its own dialog, driven by
 * local state. The list and the record dialog are given the same query key.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { readRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { ClientForm } from './ClientForm'
import { type Client, readClients } from './clients'
import { DeleteClientDialog } from './DeleteClientDialog'
import { NewClientForm } from './NewClientForm'

/**
 * A deletion that has begun outranks is_active: a company with deleting_since set reads "Half
 * deleted" even while is_active is still true.
 */
const statusOf = ({ is_active, deleting_since }: Client) =>
  deleting_since ? 'Half deleted' : is_active ? 'Active' : 'Inactive'

const COLUMNS: DataColumn<Client>[] = [
  { key: 'name', header: 'Customer Name', searchable: true },
  {
    key: 'contact_email',
    header: 'Contact',
    width: 330,
    searchable: true,
    hideOnPhone: true,
    // Empty parts are dropped before joining, so a company without a phone number shows its email
    // with no comma after it.
    value: ({ contact_email, contact_phone }) => [contact_email, contact_phone].filter(Boolean).join(', '),
  },
  {
    key: 'branches',
    header: 'Branches',
    width: 90,
    numeric: true,
    hideOnPhone: true,
    // The count comes embedded as a list with one entry, such as [{ count: 3 }], which gives 3. An
    // empty list gives 0.
    value: ({ branches }) => branches[0]?.count ?? 0,
  },
  {
    key: 'users',
    header: 'Users',
    width: 70,
    numeric: true,
    hideOnPhone: 'entirely',
    // Counts assignments and not people: someone assigned to two places in the company adds two.
    value: ({ user_assignments }) => user_assignments[0]?.count ?? 0,
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 130,
    value: statusOf,
    // Only a half deleted company is marked as needing something. An inactive one is shown
    // plainly.
    cell: (client) => <State needs={client.deleting_since ? 'soon' : undefined}>{statusOf(client)}</State>,
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
]

/** All companies of the platform. */
export default function CustomersList() {
  // The key begins with "customers", which is also in LISTS_OF_CLIENTS, so that saves that refresh
  // those lists reach this one too.
  const clients = useQuery({ queryKey: ['customers', 'operator'], queryFn: readClients })
  const { open, openNew } = useOpenRecord()
  // Holds the row itself and not its id, so the dialog can stay open with its report after the
  // refreshed list no longer has the company.
  const [unwanted, setUnwanted] = useState<Client | null>(null)
  return (
    <>
      <DataTable
        title="Customers"
        rows={clients.data}
        error={clients.error}
        onRetry={clients.refetch}
        columns={COLUMNS}
        onRowClick={({ id }) => open(id)}
        rowMenu={(client) => [
          { label: 'Edit Customer', onSelect: () => open(client.id) },
          {
            label: client.deleting_since ? 'Go On Deleting' : 'Delete Customer',
            destructive: true,
            // Going on with a half finished deletion takes the same way as a new one, so the name
            // has to be typed again.
            onSelect: () => setUnwanted(client),
          },
        ]}
        empty={{ title: 'No customers yet', description: 'Add your first customer to get started.' }}
        actions={
          <Button onClick={openNew}>
            <Plus />
            Add Customer
          </Button>
        }
      />
      <RecordDialog
        name="customer"
        queryKey={['customers', 'operator']}
        read={(id) => readRow('customers', id)}
        className="sm:max-w-4xl"
      >
        {(client) => (client ? <ClientForm client={client} /> : <NewClientForm />)}
      </RecordDialog>
      {unwanted && <DeleteClientDialog client={unwanted} onClose={() => setUnwanted(null)} />}
    </>
  )
}
