import { backendClient } from '@/core/backendClient'
import type { RowOf } from '@/ui/dataTable/backendRows'
import type { ReportScope } from '../report/report'
import { within } from './periodOfList'

/** Prices belong to the company, whichever branch is chosen. */
export const priceChangesOf = (scope: ReportScope) => () =>
  within(
    backendClient
      .from('price_change_history')
      .select(
        'id, changed_at, field, old_value, new_value, changed_by_email, source, product_id, products(name, sku)',
      ),
    { ...scope, branchId: '' },
    'changed_at',
  )

export type PriceChange = RowOf<ReturnType<typeof priceChangesOf>>
