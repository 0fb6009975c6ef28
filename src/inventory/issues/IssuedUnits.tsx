/*
 * Shows the serial numbers for those lines of an issue whose product is tracked by serial. While
 * the issue is a draft, units can be picked from the stock of its branch; after that the recorded
 * ones are just listed.
 */
import { useQuery } from '@tanstack/react-query'
import { documentUnitsQuery } from '@/inventory/lines/stockUnits'
import { LineUnits } from '@/inventory/lines/UnitPicks'
import { Section } from '@/ui/page/Section'
import type { StockIssue } from './stockIssues'

/** Goods with serial numbers can't be issued before somebody has said which of them go. */
export function IssuedUnits({ issue }: { issue: StockIssue }) {
  // One query serves the whole document; the units are shared out below by the line they belong
  // to.
  const { data: units = [] } = useQuery(documentUnitsQuery('stock_issue', issue.id))
  // Lines without a product fall out here too, which is why the name can be read below without a
  // check.
  const items = issue.items.filter(({ products }) => products?.tracking_mode === 'serial')
  return items.map((item) => (
    <Section key={item.id} title={`Serial numbers of ${item.products!.name}`}>
      {issue.status === 'draft' ? (
        <LineUnits
          line={{
            type: 'stock_issue',
            tenantId: issue.tenant_id,
            documentId: issue.id,
            lineId: item.id,
          }}
          from={{ branchId: issue.branch_id, productId: item.product_id, status: 'in_stock' }}
          wanted={item.quantity ?? 0}
        />
      ) : (
        <p className="tabular-nums">
          {units
            .filter(({ doc_line_id }) => doc_line_id === item.id)
            .map(({ label }) => label)
            .join(', ') || '—'}
        </p>
      )}
    </Section>
  ))
}
