import { useMemo } from 'react'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'

export interface ListedRow {
  rowNumber: number
  /** None for a row that can be imported. */
  errors: readonly string[]
  raw: Record<string, string>
}

/** In two small lines where it is too long for one: cut short, it would say nothing. */
export function IssueText({ children }: { children: string }) {
  return (
    <span title={children} className="line-clamp-2 whitespace-normal text-xs leading-4">
      {children}
    </span>
  )
}

interface Line {
  id: string
  row: number
  state: string
  issues: string
  preview: string
}

/** As much of a row as tells it from others. */
const PREVIEWED_CELLS = 4

const COLUMNS: DataColumn<Line>[] = [
  { key: 'row', header: 'Row', width: 80 },
  {
    key: 'state',
    header: 'State',
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ state }) => <State needs={state === 'Invalid' ? 'now' : undefined}>{state}</State>,
  },
  {
    key: 'issues',
    header: 'Issues',
    searchable: true,
    sortable: false,
    cell: ({ issues }) => <IssueText>{issues}</IssueText>,
  },
  { key: 'preview', header: 'Preview', searchable: true, sortable: false, hideOnPhone: true },
]

/** The rows of a file, those with issues first: among thousands, nobody would find them. */
export function ImportRows({ label, rows }: { label: string; rows: readonly ListedRow[] }) {
  const lines = useMemo(() => {
    const listed = rows.map(({ rowNumber, errors, raw }) => ({
      id: String(rowNumber),
      row: rowNumber,
      state: errors.length > 0 ? 'Invalid' : 'Valid',
      issues: errors.join('; '),
      preview: Object.values(raw).slice(0, PREVIEWED_CELLS).filter(Boolean).join(' · '),
    }))
    return [...listed.filter(({ issues }) => issues), ...listed.filter(({ issues }) => !issues)]
  }, [rows])
  return <DataTable label={label} rows={lines} columns={COLUMNS} inAddress={false} />
}
