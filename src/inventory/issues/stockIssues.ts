import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { insertWithLines, updateExpected } from '@/core/writes'
import { timeDocumentNumber } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** What stock is taken for, in the order in which it is offered. */
export const STOCK_ISSUE_REASONS = [
  { value: 'staff_meal', label: 'Staff Meal' },
  { value: 'sample', label: 'Sample / Tasting' },
  { value: 'marketing', label: 'Marketing / Promo' },
  { value: 'donation', label: 'Donation' },
  { value: 'internal_use', label: 'Internal Use' },
  { value: 'other', label: 'Other' },
]

export const typeLabel = (type: string | null) =>
  STOCK_ISSUE_REASONS.find(({ value }) => value === type)?.label ?? type

export const stockIssuesOf = (tenantId: string) => () =>
  backendClient
    .from('stock_issues')
    .select('id, issue_number, issue_type, created_at, status')
    .eq('tenant_id', tenantId)

export async function readStockIssue(id: string) {
  const { data } = await backendClient
    .from('stock_issues')
    .select(
      '*, issuer:profiles!issued_by(full_name), items:stock_issue_items(id, product_id, quantity, unit_cost, reason, products(name, tracking_mode))',
    )
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  return data
}

export type StockIssue = NonNullable<Awaited<ReturnType<typeof readStockIssue>>>

/** Whoever scans one thing after another scans into the quantity: the shortest barcode has eight digits. */
const SHORTEST_BARCODE = 10_000_000

export const stockIssueSchema = z.object({
  issue_type: z.string(),
  notes: z.string(),
  items: z.array(
    z.object({
      id: z.string(),
      product_id: z.string(),
      quantity: z.nullable(z.number().check(z.lt(SHORTEST_BARCODE, 'This is a barcode'))),
      unit_cost: z.nullable(z.number()),
      reason: z.string(),
    }),
  ),
})

/** Writes a draft. Lines that name no product are left out, and may be all there are. */
export const createStockIssue =
  ({ tenantId, branchId }: PartialPlace, userId: string | undefined) =>
  async ({ id, changes }: RecordChange<z.output<typeof stockIssueSchema>>) => {
    if (!tenantId || !branchId) throw new Error('No branch selected')
    const { items = [], ...fields } = changes
    const place = { tenant_id: tenantId, branch_id: branchId }
    return insertWithLines(
      {
        table: 'stock_issues',
        row: { id, ...place, issue_number: timeDocumentNumber('SI'), issued_by: userId, ...fields },
      },
      {
        table: 'stock_issue_items',
        rows: items
          .filter(({ product_id }) => product_id)
          .map((item) => ({ ...item, stock_issue_id: id, quantity: item.quantity ?? 0 })),
      },
    )
  }

/** The backend takes the items out of stock with it. Two people who see the same draft issue it once. */
export const issueStock = (id: string) =>
  updateExpected('stock_issues', id, { status: 'draft' }, { status: 'issued' })
