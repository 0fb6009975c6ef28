/*
 * Shows the clients of the current place as a table, or a single client once a record is open. The
 * page first settles the address: without a company it draws nothing, a link that names a client
 * is rewritten to the page's own parameter, and then the id decides between list and detail. The
 * list asks for the right to see identifiers and picks columns and filter by it. Adding goes
 * through a dialog with its own form, and the saved client is opened from there.
 */
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import type { PartialPlace } from '@/core/place'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ExpiryState } from '../identifiers/ExpiryState'
import { useIdentifierRight } from '../identifiers/useIdentifierRight'
import { ClientDetail } from './ClientDetail'
import { ClientFields } from './ClientFields'
import {
  CLIENT_QUERIES,
  type ClientRow,
  clientCardsOf,
  clientCreator,
  clientSchema,
  clientTypeLabel,
  creditStateLabel,
  NEW_CLIENT,
} from './clientCards'
import { OwnLicences } from './OwnLicences'

/**
 * The columns that everyone gets. With hideOnPhone and the fixed widths, the name is left as the
 * flexible one.
 */
const COLUMNS: DataColumn<ClientRow>[] = [
  {
    key: 'client_code',
    header: 'Code',
    width: 114,
    hideOnPhone: true,
    cell: ({ client_code }) => client_code || '—',
  },
  { key: 'name', header: 'Name' },
  {
    key: 'client_type',
    header: 'Type',
    width: 90,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ client_type }) => <State>{clientTypeLabel(client_type)}</State>,
  },
  {
    // Finds him by his VAT number and e-mail address too, which have no column.
    key: 'words',
    header: 'Contact',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    // The cell shows the phone, else the e-mail address, though the column's key is the searchable
    // text.
    cell: ({ phone, email }) => phone || email || '—',
  },
  {
    key: 'credit_limit',
    header: 'Credit limit',
    width: 118,
    numeric: true,
    hideOnPhone: 'entirely',
    // A client without a stored limit reads as zero credit, the same figure that creation writes
    // for an empty field.
    cell: ({ credit_limit }) => money(credit_limit ?? 0),
  },
  {
    key: 'balance',
    header: 'Balance',
    width: 118,
    numeric: true,
    sortable: false,
    cell: ({ balance }) => money(balance),
  },
  {
    key: 'credit_status',
    header: 'Status',
    width: 90,
    sortable: false,
    hideOnPhone: 'entirely',
    // Being inactive outranks the credit status: an inactive client on hold reads Inactive,
    // without the urgent mark. Among active ones the mark is for hold alone; watch gets its label
    // and nothing more.
    cell: ({ is_active, credit_status }) =>
      is_active ? (
        <State needs={credit_status === 'hold' ? 'now' : undefined}>{creditStateLabel(credit_status)}</State>
      ) : (
        <State>Inactive</State>
      ),
  },
]

const WITH_LICENCES: DataColumn<ClientRow>[] = [
  ...COLUMNS,
  {
    key: 'licences',
    header: 'Licences',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    // Stays blank for valid papers and for null, so a badge stands just where something has
    // expired or is about to.
    cell: ({ licences }) => licences && licences !== 'valid' && <ExpiryState expiry={licences} />,
  },
]

const LICENCES = [
  { value: 'expired', label: 'Expired' },
  { value: 'expiring', label: 'Expiring' },
]

/**
 * The key is that of the licences column. The const assertion keeps the kind as the literal
 * 'choice' instead of widening it to string.
 */
const FILTERS = [{ kind: 'choice', key: 'licences', label: 'Licences', options: LICENCES }] as const

/** To whom the company sells on quotes, orders and invoices. */
export default function ClientsPage() {
  // The hooks run before the early returns below, as React needs them called in the same order on
  // each render.
  const { tenantId, branchId } = usePortalContext().context
  const { pathname, search, state } = useLocation()
  const { id } = useOpenRecord()
  const params = new URLSearchParams(search)
  const linked = params.get('client')
  if (!tenantId) return null
  if (linked) {
    // Lists elsewhere name whom they lead to.
    params.delete('client')
    // With client=7&x=1 the address becomes x=1&id=7. The old parameter has to go, or the page
    // would redirect again. Replacing the history entry keeps Back from landing on the link once
    // more, and the location state travels along.
    params.set('id', linked)
    return <Navigate replace to={`${pathname}?${params}`} state={state} />
  }
  return id ? <ClientDetail tenantId={tenantId} /> : <ClientList tenantId={tenantId} branchId={branchId} />
}

/**
 * The source is memoised on company and store, so the table is handed the same function until one
 * of them changes. Columns and filter hang on one right and switch together: a filter without its
 * column would tell of papers that the reader is not shown.
 */
function ClientList({ tenantId, branchId }: { tenantId: string; branchId?: string }) {
  const { open } = useOpenRecord()
  const [isAdding, setAdding] = useState(false)
  const seesPapers = useIdentifierRight(tenantId)
  return (
    <>
      <OwnLicences tenantId={tenantId} />
      <DataTable
        title="Clients"
        subtitle="Trade, cash and account clients for this branch."
        source={useMemo(() => clientCardsOf({ tenantId, branchId }), [tenantId, branchId])}
        // By those that print on documents alone, a client with an expired one would pass.
        columns={seesPapers ? WITH_LICENCES : COLUMNS}
        filters={seesPapers ? FILTERS : undefined}
        defaultSort={{ key: 'name', direction: 'asc' }}
        searchPlaceholder="Search name, code, VAT, phone…"
        onRowClick={({ id }) => open(id)}
        file={false}
        actions={
          <Button onClick={() => setAdding(true)}>
            <Plus />
            New Client
          </Button>
        }
        empty={{ title: 'No clients yet.', action: { label: 'New Client', onClick: () => setAdding(true) } }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} onSaved={open}>
        <NewClient tenantId={tenantId} branchId={branchId} />
      </FormDialog>
    </>
  )
}

function NewClient(place: PartialPlace) {
  const { mayManage } = useMayManage('manage_customers', place.tenantId ?? '')
  // The initializer runs once per mount, so a second attempt from the same dialog reuses the
  // creator and the number it has drawn. Built anew on each render, it would forget that number
  // and draw another.
  const [create] = useState(() => clientCreator(place))
  const { control, ...form } = useRecordForm({
    schema: clientSchema,
    record: NEW_CLIENT,
    save: create,
    success: 'Client created',
    failure: 'Failed to save',
    refresh: CLIENT_QUERIES,
  })
  // NEW_CLIENT doubles as the stored values; its type and credit status are both known choices, so
  // the selects show their plain lists. Without the right the credit fields are absent, and the
  // creator still fills in usual terms and a zero limit.
  return (
    <RecordForm form={form} title="New Client">
      <ClientFields control={control} stored={NEW_CLIENT} isNew withCredit={mayManage} />
    </RecordForm>
  )
}
