import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { insertWithLines, type Row, updateEach, updateExpected } from '@/core/writes'
import { priceToStore, resolveRetailPrice, withVat } from '@/shared/prices'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** Changes of many products that are prepared together and applied at once. */
type BatchUpdate = Row<'batch_updates'>

export const batchUpdatesOf = (tenantId: string) => () =>
  backendClient
    .from('batch_updates')
    .select('id, name, description, activation_date, status, executed_at, created_at')
    .eq('tenant_id', tenantId)

const readItems = (batchId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('batch_update_items')
      .select(
        'id, product_id, field_name, new_value, product:products!inner(name, base_price, retail_incl, vat_type)',
      )
      .eq('batch_id', batchId)
      .order('created_at')
      .order('id')
      .range(from, to),
  )

type BatchItem = Awaited<ReturnType<typeof readItems>>[number]

/** Not a number where the text is no price. */
const priceOf = ({ new_value }: Pick<BatchItem, 'new_value'>) => Number.parseFloat(new_value ?? '')

/** A batch with a line for each product. Null for that of another company. */
export async function readBatch(tenantId: string, id: string) {
  const { data: batch } = await backendClient
    .from('batch_updates')
    .select('*')
    .eq('id', id)
    .eq('tenant_id', tenantId)
    .maybeSingle()
    .throwOnError()
  return batch && { ...batch, items: linesOf(await readItems(id)) }
}

export type BatchWithLines = NonNullable<Awaited<ReturnType<typeof readBatch>>>

function linesOf(items: readonly BatchItem[]) {
  const lines = new Map<string, BatchLine>()
  const byName = items.toSorted((one, other) => one.product.name.localeCompare(other.product.name))
  for (const item of byName) {
    const { product_id, product } = item
    const line = lines.get(product_id) ?? {
      id: product_id,
      product_id,
      vat_type: product.vat_type ?? '',
      asked: resolveRetailPrice(product),
      new_price: null,
      is_active: '',
    }
    const price = priceOf(item)
    if (item.field_name === 'base_price')
      line.new_price = Number.isNaN(price) ? null : withVat(price, line.vat_type)
    if (item.field_name === 'is_active') line.is_active = String(item.new_value === 'true')
    lines.set(product_id, line)
  }
  return [...lines.values()]
}

const line = z
  .object({
    id: z.string(),
    product_id: z.string().check(z.minLength(1, 'Choose a product')),
    vat_type: z.string(),
    asked: z.nullable(z.number()),
    new_price: z.nullable(z.number().check(z.positive('Tills take R0.00 for no price'))),
    is_active: z.string(),
  })
  .check(
    z.refine(({ new_price, is_active }) => new_price !== null || is_active !== '', {
      path: ['new_price'],
      error: 'Enter a price',
    }),
  )

type BatchLine = z.output<typeof line>

export const batchSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  description: z.string().check(z.trim()),
  activation_date: z.string().check(z.minLength(1, 'Choose a day')),
  items: z.array(line).check(
    z.refine((items) => new Set(items.map(({ product_id }) => product_id)).size === items.length, {
      error: 'A product stands here twice.',
    }),
  ),
})

/** Writes the batch anew with all its lines. The backend refuses that once it has been executed. */
export const saveBatch =
  (tenantId: string, userId: string | undefined, batch: BatchUpdate | null) =>
  ({ id, values }: RecordChange<z.output<typeof batchSchema>>): Promise<BatchUpdate> => {
    const { items, ...fields } = values
    return insertWithLines(
      {
        table: 'batch_updates',
        row: {
          id,
          tenant_id: tenantId,
          ...fields,
          description: fields.description || null,
          created_by: batch?.created_by ?? userId ?? null,
          created_at: batch?.created_at ?? new Date().toISOString(),
          status: 'draft',
        },
      },
      {
        table: 'batch_update_items',
        rows: items.flatMap(({ product_id, vat_type, new_price, is_active }) => {
          const item = { batch_id: id, product_id }
          return [
            ...(new_price === null
              ? []
              : [
                  { ...item, field_name: 'base_price', new_value: String(priceToStore(new_price, vat_type)) },
                ]),
            ...(is_active === '' ? [] : [{ ...item, field_name: 'is_active', new_value: is_active }]),
          ]
        }),
      },
    )
  }

/**
 * Writes the changes to the products, for all branches. One that stops half-way stays a draft and can be run again: each
 * change sets a value, so those that were made already change nothing more.
 */
export async function executeBatch(id: string): Promise<void> {
  const { data: batch } = await backendClient
    .from('batch_updates')
    .select('status')
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  if (batch?.status !== 'draft') throw new Error(`This batch is ${batch?.status ?? 'deleted'} already.`)
  const items = await readItems(id)
  for (const item of items) {
    if (item.field_name === 'base_price' && !(priceOf(item) > 0)) {
      throw new Error(`"${item.new_value}" is no price. Open the batch and correct it: nothing was changed.`)
    }
  }
  for (const [change, productIds] of changesOf(items)) await updateEach('products', productIds, {}, change)
  await updateExpected(
    'batch_updates',
    id,
    { status: 'draft' },
    { status: 'executed', executed_at: new Date().toISOString() },
  )
}

type Change = { base_price: number } | { is_active: boolean }

/** What is the same for many products goes in one request. Of two values for one field the later counts. */
function changesOf(items: readonly BatchItem[]): [Change, string[]][] {
  const last = new Map(items.map((item) => [`${item.product_id} ${item.field_name}`, item]))
  const changes = new Map<string, [Change, string[]]>()
  for (const item of last.values()) {
    const change = changeOf(item)
    if (!change) continue
    const same = JSON.stringify(change)
    if (!changes.has(same)) changes.set(same, [change, []])
    changes.get(same)![1].push(item.product_id)
  }
  return [...changes.values()]
}

function changeOf(item: BatchItem): Change | undefined {
  if (item.field_name === 'base_price') return { base_price: priceOf(item) }
  if (item.field_name === 'is_active') return { is_active: item.new_value === 'true' }
}
