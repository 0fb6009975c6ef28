import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import type { BookProps } from '../ledger/books'
import { MODULES, moduleName } from '../ledger/entries'
import { useOpenEntry } from '../ledger/ledgerLinks'
import { JournalForm } from './JournalForm'
import { type Journal, journalsOf } from './journals'

const COLUMNS: DataColumn<Journal>[] = [
  { key: 'entry_date', header: 'Date', width: 120, cell: ({ entry_date }) => day(entry_date) },
  {
    key: 'reference',
    header: 'Reference',
    width: 170,
    searchable: true,
    sortable: false,
    cell: ({ reference }) => reference || '—',
  },
  { key: 'description', header: 'Description', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'entry_number',
    header: 'Entry #',
    width: 110,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'source_module',
    header: 'Source',
    width: 130,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ source_module }) => moduleName(source_module),
  },
  {
    key: 'is_posted',
    header: 'Status',
    width: 90,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ is_posted }) => (
      <State needs={is_posted ? undefined : 'soon'}>{is_posted ? 'Posted' : 'Draft'}</State>
    ),
  },
  {
    key: 'author',
    header: 'Created By',
    width: 140,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ author }) => author?.full_name ?? '—',
  },
]

const FILTERS: DataFilter<Journal>[] = [
  { key: 'entry_date', label: 'Date', kind: 'days' },
  {
    key: 'source_module',
    label: 'Source',
    kind: 'choice',
    options: Object.entries(MODULES).map(([value, label]) => ({ value, label })),
  },
]

export default function JournalList(book: BookProps) {
  const { bookId } = book
  const openEntry = useOpenEntry()
  const [isPosting, setPosting] = useState(false)
  return (
    <>
      <DataTable
        label="Journal Entries"
        named
        name="journals"
        source={useMemo(() => journalsOf(bookId), [bookId])}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'entry_date', direction: 'desc' }}
        sortWithin="entry_number"
        onRowClick={({ id }) => openEntry(id)}
        empty={{ title: 'No journal entries yet' }}
        actions={
          <Button size="sm" onClick={() => setPosting(true)}>
            <Plus />
            New Journal
          </Button>
        }
      />
      <FormDialog open={isPosting} onClose={() => setPosting(false)} className="sm:max-w-6xl">
        <JournalForm {...book} />
      </FormDialog>
    </>
  )
}
