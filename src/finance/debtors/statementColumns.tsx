/*
 * Defines the columns in which a list of statements shows its dates, amounts and mailing status.
 * The four amounts share one helper, which keeps their width, format and sorting alike.
 */
import { day, money } from '@/shared/officeText'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { Statement } from './statements'

/**
 * On a phone the closing balance is the one amount that stays.
 */
const amount = (
  key: 'opening_balance' | 'total_invoiced' | 'total_paid' | 'closing_balance',
  header: string,
): DataColumn<Statement> => ({
  key,
  header,
  width: 120,
  numeric: true,
  sortable: false,
  hideOnPhone: key === 'closing_balance' ? false : 'entirely',
  cell: (statement) => money(statement[key]),
})

/** A statement in a list, whoever it is for. */
export const STATEMENT_FIGURES: readonly DataColumn<Statement>[] = [
  {
    key: 'statement_date',
    header: 'Date',
    width: 120,
    hideOnPhone: true,
    cell: ({ statement_date }) => day(statement_date),
  },
  amount('opening_balance', 'Opening'),
  amount('total_invoiced', 'Invoiced'),
  amount('total_paid', 'Paid'),
  amount('closing_balance', 'Closing'),
  {
    key: 'emailed_at',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    // The status is worked out from `emailed_at` alone: a statement without that time shows as
    // Draft.
    cell: ({ emailed_at }) => <State>{emailed_at ? 'Emailed' : 'Draft'}</State>,
  },
]
