/*
 * Shows one statutory register of a store at a time, with the state of its hash chain, and opens
 * the dialogs that add, correct, generate and certify entries. The address holds which register is
 * chosen, and the header, tabs and table all follow from it. Within a register a single state says
 * which dialog is open and for which row, so opening one replaces another. Rows are never edited
 * here: a correction is entered through the same form as a new entry, with the original row passed
 * along.
 */
import { useQuery } from '@tanstack/react-query'
import { FilePenLine, Link2, Link2Off } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { usePermissions } from '@/frame/permissions/usePermissions'
import { day, monthName } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { FormDialog } from '@/ui/record/FormDialog'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { CertifyMonth } from './CertifyMonth'
import { GenerateEntries } from './GenerateEntries'
import { RegisterEntryForm } from './RegisterEntryForm'
import { RegisterRow } from './RegisterRow'
import {
  entriesOf,
  type ListedEntry,
  noteOf,
  partyOf,
  REGISTER_TYPES,
  type RegisterEntry,
  type RegisterType,
  registerCheckQuery,
  type Store,
  signatureOf,
  subjectOf,
} from './registers'

/**
 * Asked for together. The first covers entering, generating and correcting; the second covers only
 * the certification pack, so a user may hold one without the other.
 */
const RIGHTS = ['manage_firearms_register', 'certify_firearms_register']

/** The statutory registers of a store: what an inspector asks for. */
export default function FirearmsRegisters() {
  const { tenantId, branchId } = usePortalContext().context
  const [params, setParams] = useAddress()
  // A missing or unknown name in the address falls back to the first register, so the rest can
  // rely on having one.
  const type = REGISTER_TYPES.find(({ value }) => value === params.get('register')) ?? REGISTER_TYPES[0]
  if (!tenantId || !branchId) return null
  const store = { tenantId, branchId }
  // The key on Register makes React build it anew for another type. A dialog left open for a row
  // of one register therefore can't carry over to the next.
  return (
    <div className="flex h-full min-h-0 grow flex-col gap-3">
      <PageHeader
        title="FCA Statutory Registers"
        subtitle="Append-only ledger per Reg 37. Rows can be corrected but never edited or deleted."
        state={<ChainState store={store} type={type.value} />}
      />
      <Tabs
        value={type.value}
        onValueChange={(value) => setParams((next) => next.set('register', value), LEADS_AWAY)}
      >
        <TabsList>
          {REGISTER_TYPES.map(({ value, label, regulation }) => (
            <TabsTrigger key={value} value={value}>
              {`${label} `}
              <span className="text-muted-foreground text-xs">{regulation}</span>
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      <Register key={type.value} store={store} type={type.value} />
    </div>
  )
}

/** Whether the rows are what was once written, by the backend's own count. */
function ChainState({ store, type }: { store: Store; type: RegisterType }) {
  // Asks about this branch and this register alone; another tab means another check.
  const { data, error } = useQuery(registerCheckQuery(store.branchId, type))
  // Tested before the data, because a query whose reload failed can still hold its earlier answer.
  // An old "intact" must not stay on screen when the latest check didn't succeed.
  if (error) return <State needs="soon">Hash chain not checked</State>
  if (!data) return <State>Checking the hash chain…</State>
  const { broken_at, lost_month } = data
  // Intact only if both are null: no row breaks the chain, and no certified month has lost rows.
  // The second needs its own test, since a break is reported by row and rows that are gone have no
  // number to show.
  if (broken_at === null && lost_month === null) {
    return (
      <State>
        <Link2 aria-hidden className="size-4 self-center" />
        Hash chain intact
      </State>
    )
  }
  // A broken row is named first when both are set: with broken_at 41 it reads "Chain broken at row
  // 41". The month is used only when broken_at is null, and then it can't be null as well, or the
  // branch above would have returned.
  return (
    <State needs="now">
      <Link2Off aria-hidden className="size-4 self-center" />
      {broken_at === null
        ? `Chain broken: rows of ${monthName(lost_month!)} are gone since it was certified`
        : `Chain broken at row ${broken_at}`}
    </State>
  )
}

/** What was corrected stays, struck through. */
const struck = (entry: RegisterEntry, text: string | null | undefined) => (
  <span className={cn(entry.corrections?.length && 'text-muted-foreground line-through')}>{text}</span>
)

/**
 * The columns that need neither the user's rights nor the dialogs, kept outside the component so
 * that they are made once. Register adds the action column and leaves one out for ammunition.
 * Subject, serial numbers, counterparty and identity go through struck, so a corrected row shows
 * them crossed out, while its number, date and direction stay plain.
 */
const COLUMNS: DataColumn<ListedEntry>[] = [
  { key: 'entry_seq', header: 'Seq', width: 64, numeric: true, align: 'left' },
  {
    key: 'page_no',
    header: 'Page',
    width: 60,
    numeric: true,
    align: 'left',
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'entry_date',
    header: 'Date',
    width: 116,
    hideOnPhone: true,
    cell: ({ entry_date }) => day(entry_date),
  },
  {
    key: 'direction',
    header: 'Dr/Cr',
    width: 66,
    sortable: false,
    // Without a direction the cell stays empty; any direction other than 'debit' is shown as CR.
    cell: ({ direction }) => direction && <State>{direction === 'debit' ? 'DR' : 'CR'}</State>,
  },
  {
    key: 'make',
    header: 'Subject',
    sortable: false,
    hideOnPhone: true,
    cell: (entry) => struck(entry, subjectOf(entry)),
  },
  {
    key: 'serial_numbers',
    header: 'Serial numbers',
    under: 'make',
    sortable: false,
    hideOnPhone: true,
    // An entry without serial numbers gives an empty cell, and several are joined as "A1, A2".
    cell: (entry) => struck(entry, entry.serial_numbers?.join(', ')),
  },
  {
    // Finds the row by its serial numbers, surname and identity number too.
    key: 'words',
    header: 'Counterparty',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (entry) => struck(entry, partyOf(entry)),
  },
  {
    key: 'party_id_number',
    header: 'ID / registration',
    under: 'words',
    sortable: false,
    hideOnPhone: 'entirely',
    // The registration number steps in when the identity number is empty as well as when it is
    // null, which ?? would not do.
    cell: (entry) => struck(entry, entry.party_id_number || entry.party_registration_no),
  },
  {
    key: 'correction_reason',
    header: 'Note',
    under: 'words',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: noteOf,
  },
  {
    key: 'signature_mode',
    header: 'Signature',
    width: 110,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ signature_mode }) => <State>{signatureOf(signature_mode)}</State>,
  },
]

/**
 * Only 'row' and 'correction' carry an entry. The compiler therefore demands a test of the
 * dialog's name before the entry is read, and won't let either be opened without one.
 */
type Opened =
  { dialog: 'entry' | 'generate' | 'certify' } | { dialog: 'row' | 'correction'; entry: RegisterEntry }

function Register({ store, type }: { store: Store; type: RegisterType }) {
  // The page makes a new store object at each render. Taking the ids out lets the table's source
  // depend on them, so it stays the same until the tenant, branch or register really changes.
  const { branchId, tenantId } = store
  const [opened, setOpened] = useState<Opened | null>(null)
  const { hasPermission } = usePermissions(RIGHTS, tenantId, branchId)
  const mayManage = hasPermission('manage_firearms_register')
  const close = () => setOpened(null)
  // Rebuilt when the right or the register changes, as the button and the filter depend on them.
  // The filter keeps every column for the other registers, and for 'stock_ammunition' drops only
  // the serial numbers.
  const columns = useMemo(
    (): DataColumn<ListedEntry>[] => [
      // Cartridges have no serial numbers, and what they are takes the room.
      ...COLUMNS.filter(({ key }) => type !== 'stock_ammunition' || key !== 'serial_numbers'),
      {
        key: 'action',
        header: 'Action',
        width: 72,
        sortable: false,
        // The row opened says the same, and has the button too.
        hideOnPhone: 'entirely',
        csv: false,
        // A row that has a correction gets no button, so it can't be corrected from here a second
        // time. Both a missing list and an empty one count as uncorrected.
        cell: (entry) =>
          !entry.corrections?.length && (
            <Button
              size="icon"
              variant="ghost"
              aria-label={`Correct row ${entry.entry_seq}`}
              disabled={!mayManage}
              onClick={() => setOpened({ dialog: 'correction', entry })}
            >
              <FilePenLine />
            </Button>
          ),
      },
    ],
    [mayManage, type],
  )
  // A manual entry and a correction share one form dialog, told apart by whether an original is
  // passed. The opened row follows the same rule as the action column: it gets a way to correct
  // only with the right to manage and while no correction exists. Choosing it swaps the row's
  // dialog for the correction, with the same entry.
  return (
    <>
      <DataTable
        label={`Register ${type}`}
        fill
        printsInWords
        source={useMemo(() => entriesOf({ tenantId, branchId }, type), [tenantId, branchId, type])}
        columns={columns}
        filters={[{ key: 'entry_date', label: 'Date', kind: 'days' }]}
        defaultSort={{ key: 'entry_seq', direction: 'desc' }}
        onRowClick={(entry) => setOpened({ dialog: 'row', entry })}
        empty={{
          title: 'No entries yet.',
          description: 'Use "Generate from movements" to populate from received/sold events.',
        }}
        actions={
          <>
            <Button
              size="sm"
              variant="outline"
              disabled={!mayManage}
              onClick={() => setOpened({ dialog: 'generate' })}
            >
              Generate from movements
            </Button>
            <Button
              size="sm"
              variant="outline"
              disabled={!mayManage}
              onClick={() => setOpened({ dialog: 'entry' })}
            >
              Add manual entry
            </Button>
            <Button
              size="sm"
              variant="outline"
              disabled={!hasPermission('certify_firearms_register')}
              onClick={() => setOpened({ dialog: 'certify' })}
            >
              Generate certification pack
            </Button>
          </>
        }
      />
      <FormDialog
        open={opened?.dialog === 'entry' || opened?.dialog === 'correction'}
        onClose={close}
        className="sm:max-w-2xl"
      >
        <RegisterEntryForm
          store={store}
          type={type}
          original={opened?.dialog === 'correction' ? opened.entry : undefined}
        />
      </FormDialog>
      {opened?.dialog === 'row' && (
        <RegisterRow
          entry={opened.entry}
          onClose={close}
          onCorrect={
            mayManage && !opened.entry.corrections?.length
              ? () => setOpened({ dialog: 'correction', entry: opened.entry })
              : undefined
          }
        />
      )}
      {opened?.dialog === 'generate' && <GenerateEntries store={store} onClose={close} />}
      {opened?.dialog === 'certify' && <CertifyMonth store={store} type={type} onClose={close} />}
    </>
  )
}
