/*
 * Lists a company's franchisees and, for users who may decide for that company, adds creating,
 * editing, switching on or off, and managing stores. A single query feeds both the table and the
 * edit dialog, which looks its record up among the loaded rows. Row clicks and the add button go
 * through the open-record hook, while the stores panel is driven by local state. Both the status
 * toggle and the form name the same list to refresh after a save.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { saveRow, updateExpected } from '@/core/writes'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { FranchiseeStores } from './FranchiseeStores'
import { type Franchisee, franchiseeSchema, franchiseesQuery } from './franchisees'

/**
 * The columns that look the same to everybody. The branches column is built during render instead,
 * because its cell depends on what the viewer may do.
 */
const NAMED: DataColumn<Franchisee>[] = [
  { key: 'name', header: 'Name', searchable: true },
  { key: 'contact_email', header: 'Email', searchable: true, hideOnPhone: true },
  { key: 'contact_phone', header: 'Phone', searchable: 'phone', hideOnPhone: true },
]

/**
 * Has to stay equal to the first part of the dialog's query key, ['franchisees', tenantId]. The
 * toggle and the form both use it.
 */
const REFRESHED = ['franchisees']

/**
 * Renders nothing while no tenant is chosen. The split lets the inner component take a plain
 * string and call its hooks unconditionally.
 */
export default function FranchiseesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <Franchisees tenantId={tenantId} /> : null
}

/** Who runs which stores. */
function Franchisees({ tenantId }: { tenantId: string }) {
  // Until the first load succeeds data is undefined, which also keeps the record dialog unmounted.
  const { data, error, refetch } = useQuery(franchiseesQuery(tenantId))
  // One flag decides on the add button, the row click, the row menu, the stores button and the
  // dialog, so a viewer without the right gets a plain table.
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { open, openNew } = useOpenRecord()
  // Keeps the clicked row itself, not its id, so a later refetch of the list does not replace what
  // the panel was given. Null is the state after closing.
  const [stores, showStores] = useState<Franchisee | null>(null)
  // Sends the status the row showed together with its opposite: an active row passes is_active
  // true as the expected value and false as the new one.
  const toggle = useSave(
    ({ id, is_active }: Franchisee) =>
      updateExpected('franchisees', id, { is_active }, { is_active: !is_active }),
    {
      // The wording comes from the save's result, not from the row as it was clicked.
      success: ({ is_active }) => `Franchisee ${is_active ? 'activated' : 'deactivated'}`,
      failure: 'Failed to update status',
      refresh: REFRESHED,
    },
  )
  const branches: DataColumn<Franchisee> = {
    key: 'stores',
    header: 'Branches',
    numeric: true,
    width: 100,
    // The visible text is just a number, so the button's label spells out whose stores it counts.
    // Without the right to change, the bare number is shown.
    cell: (franchisee) =>
      mayChange ? (
        <Button
          size="sm"
          variant="outline"
          aria-label={`Stores of ${franchisee.name}: ${franchisee.stores}`}
          onClick={() => showStores(franchisee)}
        >
          {count(franchisee.stores)}
        </Button>
      ) : (
        count(franchisee.stores)
      ),
  }
  // The dialog waits for data because its read function searches those rows in memory; an id that
  // is not among them gives null.
  return (
    <>
      <DataTable
        title="Franchisees"
        columns={[...NAMED, branches, ACTIVE_COLUMN]}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={mayChange ? ({ id }) => open(id) : undefined}
        rowMenu={
          mayChange
            ? (franchisee) => [
                { label: 'Manage Stores', onSelect: () => showStores(franchisee) },
                { label: 'Edit', onSelect: () => open(franchisee.id) },
                {
                  label: franchisee.is_active ? 'Deactivate' : 'Activate',
                  onSelect: () => toggle.mutate(franchisee),
                },
              ]
            : undefined
        }
        actions={
          mayChange && (
            <Button onClick={openNew}>
              <Plus /> Add Franchisee
            </Button>
          )
        }
        empty={{ title: 'No franchisees yet.', description: 'Add one to get started.' }}
      />
      {mayChange && data && (
        <RecordDialog
          name="franchisee"
          queryKey={['franchisees', tenantId]}
          read={async (id) => data.find((franchisee) => franchisee.id === id) ?? null}
        >
          {(franchisee) => <FranchiseeForm tenantId={tenantId} franchisee={franchisee} />}
        </RecordDialog>
      )}
      <FranchiseeStores tenantId={tenantId} franchisee={stores} onClose={() => showStores(null)} />
    </>
  )
}

/**
 * Serves both creating and editing: a null franchisee means a new one and switches the title,
 * button and success message.
 */
function FranchiseeForm({ tenantId, franchisee }: { tenantId: string; franchisee: Franchisee | null }) {
  // The tenant's id is handed to saveRow and is not a field of the form, so the user cannot change
  // which company the franchisee belongs to here.
  const form = useRecordForm({
    schema: franchiseeSchema,
    record: franchisee ?? {},
    save: saveRow('franchisees', { customer_id: tenantId }),
    success: franchisee ? 'Franchisee updated' : 'Franchisee created',
    failure: 'Failed to save franchisee',
    refresh: REFRESHED,
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={franchisee ? 'Edit Franchisee' : 'Add Franchisee'}
      saveLabel={franchisee ? 'Update Franchisee' : 'Create Franchisee'}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="Franchisee name" />}
      </FormField>
      <FormField control={control} name="contact_email" label="Contact Email">
        {(field) => <Input {...field} type="email" autoComplete="off" placeholder="owner@franchise.co.za" />}
      </FormField>
      <FormField control={control} name="contact_phone" label="Contact Phone">
        {(field) => <Input {...field} type="tel" autoComplete="off" placeholder="+27..." />}
      </FormField>
      <FormField control={control} name="address" label="Address">
        {(field) => <Textarea {...field} rows={2} placeholder="Physical address" />}
      </FormField>
    </RecordForm>
  )
}
