import { type ReactNode, useId } from 'react'
import { bookLabel } from '@/finance/ledger/books'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import type { ReportPlaceChoice } from './useReportPlace'

/** No id, and not empty either: a list of options keeps the empty text for nothing. */
const ALL = 'all'

export function BranchChoice({ place }: { place: ReportPlaceChoice }) {
  const id = useId()
  const { branches = [], branchId, branchName, chooseBranch } = place
  const known = branches.map(({ id, name, code }) => ({
    value: id,
    label: code ? `${name} (${code})` : name,
  }))
  return (
    <Choice id={id} label="Branch" printed={branchName}>
      <SearchSelect
        id={id}
        className="h-control-sm w-64 min-w-0 max-sm:grow"
        placeholder="Select branch"
        options={[{ value: ALL, label: 'All branches' }, ...known]}
        value={branchId || ALL}
        onValueChange={(chosen) => chooseBranch(chosen === ALL ? '' : chosen)}
      />
    </Choice>
  )
}

export function BookChoice({ place }: { place: ReportPlaceChoice }) {
  const id = useId()
  const { books = [], book, chooseBook } = place
  return (
    <Choice id={id} label="Book" printed={book?.name}>
      <Select
        id={id}
        className="h-control-sm w-64 min-w-0 max-sm:grow"
        placeholder="Select book"
        options={books.map((each) => ({ value: each.id, label: bookLabel(each) }))}
        value={book?.id}
        onValueChange={chooseBook}
      />
    </Choice>
  )
}

interface ChoiceProps {
  id: string
  label: string
  printed: string | undefined
  children: ReactNode
}

function Choice({ id, label, printed, children }: ChoiceProps) {
  return (
    <div className="flex items-center gap-2 max-sm:w-full" data-printed={printed && `${label}: ${printed}`}>
      <label htmlFor={id} className="shrink-0 text-muted-foreground max-sm:w-12">
        {label}
      </label>
      {children}
    </div>
  )
}
