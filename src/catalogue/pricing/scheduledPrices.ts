import { backendClient } from '@/core/backendClient'
import { type Insert, type Row, RowChangedError, reachedRow, readRow, updateExpected } from '@/core/writes'
import { momentOf } from '@/shared/typedMoment'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const scheduledPricesOf = (tenantId: string) => () =>
  backendClient
    .from('price_change_queue')
    .select(
      'id, scope, new_price, effective_at, status, error, product:products(name), level:price_levels(name)',
    )
    .eq('tenant_id', tenantId)

/** Null for that of another company. */
export async function readScheduledPrice(tenantId: string, id: string) {
  const { data } = await scheduledPricesOf(tenantId)().eq('id', id).maybeSingle().throwOnError()
  return data
}

export type ScheduledPrice = NonNullable<Awaited<ReturnType<typeof readScheduledPrice>>>

export const scopeText = ({ scope, level }: Pick<ScheduledPrice, 'scope' | 'level'>) =>
  scope === 'base' ? 'Base price' : `Level: ${level?.name ?? '—'}`

export const SCOPES = [
  { value: 'base', label: 'Base price (all customers)' },
  { value: 'price_level', label: 'Specific price level' },
]

const MISSING = 'Product, price and date required'

export const scheduledPriceSchema = z
  .object({
    product_id: z.string().check(z.minLength(1, MISSING)),
    scope: z.string(),
    price_level_id: z.string(),
    new_price: z.number(MISSING).check(z.nonnegative('Enter 0 or more')),
    effective_at: z.string().check(z.minLength(1, MISSING)),
  })
  .check(
    z.refine(({ scope, price_level_id }) => scope === 'base' || price_level_id !== '', {
      path: ['price_level_id'],
      error: 'Choose the price level',
    }),
    z.refine(({ scope, new_price }) => scope !== 'base' || new_price !== 0, {
      path: ['new_price'],
      error: 'Tills take R0.00 for no price. Switch the product off instead.',
    }),
  )

/** What is due already is applied at once, and the row that comes back says how that went. */
export const schedulePrice =
  (tenantId: string) =>
  async ({
    id,
    values,
  }: RecordChange<z.output<typeof scheduledPriceSchema>>): Promise<Row<'price_change_queue'>> => {
    const change = {
      ...values,
      tenant_id: tenantId,
      price_level_id: values.scope === 'base' ? null : values.price_level_id,
      effective_at: momentOf(values.effective_at),
    }
    const { error } = await backendClient.from('price_change_queue').insert({ id, ...change })
    if (error?.code === DUPLICATE) await correctFirstTry(id, change)
    else if (error) throw error
    const made = reachedRow([await readRow('price_change_queue', id)].filter((row) => row !== null))
    if (made.error) throw new Error(made.error)
    return made
  }

const DUPLICATE = '23505'

/** A try whose answer was lost has scheduled the change, and the form may have been corrected since. */
async function correctFirstTry(id: string, change: Insert<'price_change_queue'>) {
  const made = await readRow('price_change_queue', id)
  if (made?.status === 'pending') {
    return updateExpected('price_change_queue', id, { status: 'pending' }, change)
  }
  if (made?.new_price !== change.new_price || made?.product_id !== change.product_id) {
    throw new RowChangedError(
      'What you entered first was applied already. Look at the list, then schedule another change.',
    )
  }
}

/** The backend may have applied it since the list was read. */
export const cancelScheduledPrice = (id: string) =>
  updateExpected('price_change_queue', id, { status: 'pending' }, { status: 'cancelled' })
