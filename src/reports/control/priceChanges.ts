import { backendClient } from '@/core/backendClient'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { ReportScope } from '../report/report'
import { within } from './periodOfList'

export interface PriceChange {
  id: string
  changed_at: string
  field: string
  old_value: number | null
  new_value: number | null
  changed_by_email: string | null
  source: string | null
  product: string
}

/** Prices belong to the company, whichever branch is chosen. */
export const priceChangesOf = (scope: ReportScope) => () =>
  within(
    backendClient
      .from('price_changes')
      .select('id, changed_at, field, old_value, new_value, changed_by_email, source, product'),
    { ...scope, branchId: '' },
    'changed_at',
    // Types take every column of a view for one that may be empty.
  ) as unknown as ReturnType<RowSource<PriceChange>>
