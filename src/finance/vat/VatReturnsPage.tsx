import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { Fragment, useState } from 'react'
import { Link } from 'react-router'
import { deleteRow } from '@/core/writes'
import { ReportActions } from '@/frame/output/ReportActions'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { saveList } from '@/ui/dataTable/saveList'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { useBookPaper } from '../ledger/bookPaper'
import type { BookProps } from '../ledger/books'
import { accountPath, useOpenEntry } from '../ledger/ledgerLinks'
import {
  createVatReturn,
  finaliseVatReturn,
  type OutsideLine,
  outsideReturn,
  periodText,
  reopenVatReturn,
  suppliesWithVat,
  VAT201_FIELDS,
  type VatReturn,
  vatAccountsOf,
  vatReturnFile,
  vatReturnSchema,
  vatReturnsOf,
} from './vatReturns'

const REPORT_ID = 'report-vat-returns'
const TITLE = 'VAT Returns'
const STATUS: Partial<Record<string, string>> = { finalised: 'Finalised', reopened: 'Reopened' }

const netVat = ({ field_20 }: VatReturn) => (
  <span className={field_20 > 0 ? 'text-destructive' : 'text-success'}>{money(field_20)}</span>
)

const COLUMNS: DataColumn<VatReturn>[] = [
  { key: 'period_start', header: 'Period', cell: periodText },
  {
    key: 'field_6',
    header: 'Output Tax',
    width: 140,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ field_6 }) => money(field_6),
  },
  {
    key: 'field_13',
    header: 'Input Tax',
    width: 140,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ field_13 }) => money(field_13),
  },
  { key: 'field_20', header: 'Net VAT', width: 140, numeric: true, cell: netVat },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    hideOnPhone: true,
    cell: ({ status }) => <State>{STATUS[status] ?? 'Draft'}</State>,
  },
]

const mayFinalise = async (each: VatReturn) =>
  each.period_end < sastDateString() ||
  confirm({
    title: `Finalise before ${day(each.period_end)} is over?`,
    consequence: 'What is sold until then is booked after this return, and belongs to the next one.',
    action: 'Finalise',
  })

/** The returns of a book: made for a period, handed in, and shut from then on. */
export default function VatReturnsPage({ bookId }: BookProps) {
  useBookPaper({ id: REPORT_ID, title: TITLE, bookId })
  const [isCreating, setCreating] = useState(false)
  const { id, open, close } = useOpenRecord()
  const { data: returns, error, refetch } = useQuery(vatReturnsOf(bookId))
  const opened = returns?.find((each) => each.id === id)
  const refresh = ['vat_returns']
  const finalise = useSave(finaliseVatReturn, { success: 'VAT return finalised and locked', refresh })
  const reopen = useSave(reopenVatReturn, { success: 'VAT return reopened', refresh })
  const remove = useSave(({ id }: VatReturn) => deleteRow('vat_returns', id), {
    success: 'VAT return deleted',
    refresh,
  })

  const actionsFor = (each: VatReturn) => [
    each.status === 'finalised'
      ? { label: 'Reopen', inRow: true, onSelect: () => reopen.mutate(each) }
      : {
          label: 'Finalise',
          inRow: true,
          onSelect: async () => (await mayFinalise(each)) && finalise.mutate(each),
        },
    { label: 'Export CSV', inRow: true, onSelect: () => saveList(vatReturnFile(each), 'csv') },
    { label: 'Export Excel', onSelect: () => saveList(vatReturnFile(each), 'xlsx') },
  ]

  return (
    <div id={REPORT_ID} className="grid grid-cols-1 gap-4">
      <DataTable
        label="VAT Returns (VAT201)"
        named
        name="returns"
        rows={returns}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        defaultSort={{ key: 'period_start', direction: 'desc' }}
        onRowClick={(each) => (each.id === id ? close() : open(each.id))}
        rowButtons={['Finalise', 'Export CSV']}
        rowMenu={(each) => [
          ...actionsFor(each),
          each.status !== 'finalised' && {
            label: 'Delete',
            destructive: true,
            onSelect: async () =>
              (await confirm({
                title: `Delete the return of ${periodText(each)}?`,
                consequence: 'What was posted in these days stays, and can go into another return.',
                action: 'Delete',
                destructive: true,
              })) && remove.mutate(each),
          },
        ]}
        actions={
          <>
            <ReportActions compact printContainerId={REPORT_ID} reportTitle={TITLE} />
            <Button size="sm" onClick={() => setCreating(true)}>
              <Plus />
              New Return
            </Button>
          </>
        }
        empty={{ title: 'No VAT returns yet' }}
      />
      {opened && <ReturnDetails bookId={bookId} opened={opened} actions={actionsFor(opened)} />}
      <FormDialog open={isCreating} onClose={() => setCreating(false)}>
        <ReturnForm bookId={bookId} />
      </FormDialog>
    </div>
  )
}

function ReturnForm({ bookId }: { bookId: string }) {
  const form = useRecordForm({
    schema: vatReturnSchema,
    record: {},
    save: createVatReturn(bookId),
    success: 'VAT return created and auto-populated from journal lines',
    failure: 'Error',
    refresh: ['vat_returns'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Create VAT Return" saveLabel="Create & Auto-Populate">
      <p className="text-muted-foreground">
        The return will be auto-populated from tax-coded journal lines in this period.
      </p>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="period_start" label="Period Start" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="period_end" label="Period End" required>
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
    </RecordForm>
  )
}

interface ReturnDetailsProps {
  bookId: string
  opened: VatReturn
  actions: readonly { label: string; onSelect: () => unknown }[]
}

function ReturnDetails({ bookId, opened, actions }: ReturnDetailsProps) {
  return (
    <>
      <Section
        title={`VAT201 Detail: ${day(opened.period_start).split(' ').slice(1).join(' ')}`}
        note={
          opened.status === 'finalised'
            ? 'Handed in. What is posted late for these days stands on the first day after them.'
            : 'With all that is posted by now. Finalising calculates it once more and shuts these days.'
        }
        action={
          <div className="flex gap-2 print:hidden">
            {actions.map(({ label, onSelect }) => (
              <Button key={label} size="sm" variant="outline" onClick={onSelect}>
                {label}
              </Button>
            ))}
          </div>
        }
      >
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead className="max-sm:hidden">Field</TableHead>
              <TableHead>Description</TableHead>
              <TableHead numeric>Amount (R)</TableHead>
              <TableHead>Box on the form</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {VAT201_FIELDS.map(({ key, label, box }) => (
              <TableRow key={key} className={cn(key === 'field_20' && 'font-semibold')}>
                <TableCell className="max-sm:hidden">{key.slice('field_'.length)}</TableCell>
                <TableCell>{label}</TableCell>
                <TableCell numeric>{key === 'field_20' ? netVat(opened) : money(opened[key])}</TableCell>
                <TableCell>
                  {box ?? '—'}
                  {key === 'field_1' && `: ${money(suppliesWithVat(opened))} with VAT`}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      </Section>
      <OutsideReturn bookId={bookId} opened={opened} />
    </>
  )
}

const OUTSIDE_COLUMNS: DataColumn<OutsideLine>[] = [
  {
    key: 'entry_date',
    header: 'Date',
    width: 130,
    hideOnPhone: true,
    cell: ({ entry_date }) => day(entry_date),
  },
  { key: 'description', header: 'Description', searchable: true },
  { key: 'entry_number', header: 'Entry #', width: 130, searchable: true, hideOnPhone: 'entirely' },
  { key: 'account', header: 'Account', width: 200, hideOnPhone: true },
  {
    key: 'amount',
    header: 'VAT owed',
    hint: 'Above zero it adds to what is owed to the revenue service, below it takes away.',
    width: 130,
    numeric: true,
    cell: ({ amount }) => money(amount),
    footer: (rows) => money(rows.reduce((sum, { amount }) => sum + amount, 0)),
  },
]

function OutsideReturn({ bookId, opened }: Omit<ReturnDetailsProps, 'actions'>) {
  const { data: lines, error, refetch } = useQuery(outsideReturn(bookId, opened))
  const { data: accounts = [] } = useQuery(vatAccountsOf(bookId))
  const openEntry = useOpenEntry()
  const { period_start: from, period_end: to } = opened
  return (
    <Section
      title="Not in this return"
      note={
        <>
          What moved without a tax code on{' '}
          {accounts.map(({ id, account_code, name }, place) => (
            <Fragment key={id}>
              {place > 0 && ' or '}
              <Link className="underline underline-offset-4" to={accountPath(bookId, id, { from, to })}>
                {account_code} {name}
              </Link>
            </Fragment>
          ))}
          , such as a payment to the revenue service.
        </>
      }
    >
      <DataTable
        label="Not in this return"
        name="outside"
        rows={lines}
        error={error}
        onRetry={refetch}
        columns={OUTSIDE_COLUMNS}
        onRowClick={({ entry_id }) => openEntry(entry_id)}
        empty={{ title: 'Everything on the VAT accounts is in this return' }}
      />
    </Section>
  )
}
