/*
 * Lists the papers of one party and lets a user with the right add, edit, delete and print-mark
 * them. The rows and the right arrive separately, and the table gets no rows until the right is
 * known. One state, `opened`, drives the single dialog for both new and existing papers. Changes
 * are written through useSave, which is given the queries to refresh, so nothing here patches the
 * rows by hand.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Printer } from 'lucide-react'
import { useMemo, useState } from 'react'
import { deleteRow, updateExpected } from '@/core/writes'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { Tooltip } from '@/ui/layers/Tooltip'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { IdentifierExpiryBadge } from './ExpiryState'
import { IdentifierForm } from './IdentifierForm'
import { type Identifier, identifiersOf, isPersonal, type Party, typeLabel, typesFor } from './identifiers'
import { useIdentifierRight } from './useIdentifierRight'

/**
 * The first is the head of the key under which identifiersOf keeps its rows, so the two have to
 * stay in step.
 */
const QUERIES = ['party_identifiers', 'client_cards']

/**
 * These stand outside the component and so keep their identity between renders. The column with
 * the print switch needs the component's state and is added there.
 */
const COLUMNS: DataColumn<Identifier>[] = [
  {
    key: 'identifier_type',
    header: 'Type',
    value: ({ identifier_type }) => typeLabel(identifier_type),
  },
  { key: 'identifier_value', header: 'Value', hideOnPhone: true },
  {
    key: 'issuing_authority',
    header: 'Issued by',
    width: 160,
    hideOnPhone: 'entirely',
    cell: ({ issuing_authority }) => issuing_authority || '—',
  },
  {
    key: 'issued_at',
    header: 'Issued',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ issued_at }) => day(issued_at),
  },
  {
    key: 'expires_at',
    header: 'Expires',
    width: 120,
    hideOnPhone: true,
    cell: ({ expires_at }) => day(expires_at),
  },
  {
    key: 'expiry',
    header: 'Status',
    width: 100,
    sortable: false,
    // `expiry` is no field of the row: the state is worked out from expires_at, so there is no
    // value under this key to sort by.
    cell: ({ expires_at }) => <IdentifierExpiryBadge expiresAt={expires_at} />,
  },
  {
    key: 'is_verified',
    header: 'Verified',
    width: 90,
    hideOnPhone: 'entirely',
    cell: ({ is_verified }) => is_verified && <State>Verified</State>,
  },
]

interface PartyIdentifiersPanelProps extends Party {
  title?: string
  description?: string
}

/** The registered numbers and licences of a company, a store or a client. */
export function PartyIdentifiersPanel(props: PartyIdentifiersPanelProps) {
  const { title = 'Identifiers', description, tenantId, partyType, partyId } = props
  // Picked out by name, so that title and description don't travel on to the query and the form.
  const party = { tenantId, partyType, partyId }
  const { data, error, refetch } = useQuery(identifiersOf(party))
  const { isEnabled } = useCompanyOptions()
  // Three answers matter below: true, false, and undefined while it isn't known. A plain test for
  // falsy would treat a user whose rights are still loading as one without them.
  const mayKeep = useIdentifierRight(tenantId)
  // Null is closed, 'new' opens an empty form, and a row opens that row for editing.
  const [opened, open] = useState<Identifier | 'new' | null>(null)
  // Passes the value the user saw and then its opposite: a row shown as printing hands over true
  // as the expected value and false as the new one. The row must therefore come in unchanged, as
  // the switch negates nothing itself.
  const print = useSave(
    ({ id, print_on_documents }: Identifier) =>
      updateExpected(
        'party_identifiers',
        id,
        { print_on_documents },
        { print_on_documents: !print_on_documents },
      ),
    { refresh: QUERIES },
  )
  const removal = useSave((id: string) => deleteRow('party_identifiers', id), {
    success: 'Identifier deleted',
    refresh: QUERIES,
  })
  // Taken out of `print` so that the columns can depend on these two and not on the whole object.
  const { mutate: setPrinted, isPending } = print
  // isPending is among the dependencies because the cells are drawn from it: while one switch is
  // saving, those of all rows are disabled. Without the right, the shared COLUMNS are used as they
  // are.
  const columns = useMemo(
    (): DataColumn<Identifier>[] =>
      mayKeep
        ? [
            ...COLUMNS,
            {
              key: 'print',
              header: 'Prints',
              width: 70,
              sortable: false,
              cell: (identifier) => (
                <PrintSwitch identifier={identifier} disabled={isPending} onSwitch={setPrinted} />
              ),
            },
          ]
        : COLUMNS,
    [mayKeep, isPending, setPrinted],
  )

  // The question names the type and the number, since the menu it was opened from belongs to one
  // row among several that may look alike. Nothing is deleted until the promise resolves to a yes.
  async function remove({ id, identifier_type, identifier_value }: Identifier) {
    const isAgreed = await confirm({
      title: 'Delete this identifier?',
      consequence: `${typeLabel(identifier_type)} ${identifier_value}`,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removal.mutate(id)
  }

  // While the right is unknown the table stands without rows, even if the data came first. With
  // the right it shows in any case, empty or not. Without it the note appears, and the table joins
  // it only for an error or at least one row. Clicking a row and its menu are left out altogether
  // unless the right is there.
  return (
    <Section
      title={title}
      note={description}
      action={
        mayKeep && (
          <Button
            size="sm"
            variant="outline"
            disabled={typesFor(partyType, isEnabled).length === 0}
            onClick={() => open('new')}
          >
            <Plus />
            Add
          </Button>
        )
      }
    >
      {mayKeep === false && (
        <p className="mb-2 text-muted-foreground">
          Only what prints on documents is shown to you. The rest is for people with the right “Manage
          Customers”.
        </p>
      )}
      {/* Whoever lacks the right would take an empty list for a party without papers. */}
      {(mayKeep !== false || error || (data && data.length > 0)) && (
        <DataTable
          label={title}
          name={`identifiers-${partyType}`}
          rows={mayKeep === undefined ? undefined : data}
          error={error}
          onRetry={refetch}
          columns={columns}
          file={false}
          onRowClick={mayKeep ? open : undefined}
          rowMenu={
            mayKeep
              ? (identifier) => [
                  { label: 'Edit', onSelect: () => open(identifier) },
                  { label: 'Delete', destructive: true, onSelect: () => void remove(identifier) },
                ]
              : undefined
          }
          empty={{ title: 'No identifiers on file.' }}
        />
      )}
      <FormDialog open={opened !== null} onClose={() => open(null)}>
        {opened && <IdentifierForm party={party} identifier={opened === 'new' ? null : opened} />}
      </FormDialog>
    </Section>
  )
}

interface PrintSwitchProps {
  identifier: Identifier
  disabled: boolean
  onSwitch: (identifier: Identifier) => void
}

function PrintSwitch({ identifier, disabled, onSwitch }: PrintSwitchProps) {
  const { identifier_type, print_on_documents: isPrinted } = identifier

  async function change() {
    // The tests stop at the first that is true, so the question comes only when a personal number
    // is about to start printing. A passport with printing off asks; the same passport with
    // printing on is switched off at once, and so is any other type in either direction.
    const isAgreed =
      isPrinted ||
      !isPersonal(identifier_type) ||
      (await confirm({
        title: `Print the ${typeLabel(identifier_type).toLowerCase()} on documents?`,
        consequence: 'Everybody who works for the company can then read this number.',
        action: 'Print it',
      }))
    if (isAgreed) onSwitch(identifier)
  }

  return (
    <Tooltip content="Prints on documents">
      <Button
        size="sm"
        variant={isPrinted ? 'secondary' : 'ghost'}
        className={cn('px-2', !isPrinted && 'text-muted-foreground')}
        aria-label="Prints on documents"
        aria-pressed={isPrinted}
        disabled={disabled}
        onClick={() => void change()}
      >
        <Printer />
      </Button>
    </Tooltip>
  )
}
