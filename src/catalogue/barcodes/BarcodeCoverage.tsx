import { useQuery } from '@tanstack/react-query'
import { Barcode } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { count, figure } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Progress } from '@/ui/figures/Progress'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { coverageOf, type ProductWithoutBarcode, withoutBarcode, withoutBarcodeFile } from './coverage'

const COLUMNS: DataColumn<ProductWithoutBarcode>[] = [
  { key: 'name', header: 'Product', searchable: true },
  { key: 'sku', header: 'SKU', searchable: true, hideOnPhone: true, cell: ({ sku }) => sku || '—' },
  {
    key: 'category',
    header: 'Category',
    searchable: true,
    hideOnPhone: true,
    cell: ({ category }) => category || '—',
  },
]

export default function BarcodeCoveragePage() {
  const { context } = usePortalContext()
  const { data: coverage } = useQuery(coverageOf(context))
  const { data: products, error, refetch } = useQuery(withoutBarcode(context))
  if (!context.tenantId) {
    return <NoticeCard icon={Barcode} title="Barcode Coverage" text="Select a company to view coverage." />
  }
  return (
    <>
      <PageHeader
        title="Barcode Coverage"
        subtitle={
          <span className="max-sm:hidden">
            {context.branchId
              ? 'Active products in this branch with at least one barcode'
              : 'Active products in this company with at least one barcode'}
          </span>
        }
      />
      <StatRow>
        <StatCard
          label="Coverage"
          value={
            <>
              {coverage ? `${figure(coverage.pct)}%` : '—'}
              <Progress label="Coverage" value={coverage?.pct ?? 0} className="mb-1 h-1 max-w-40" />
            </>
          }
          sub="of what is on sale"
        />
        <StatCard label="Active products" value={count(coverage?.total)} sub="on sale" />
        <StatCard label="With a barcode" value={count(coverage?.covered)} sub="found by a scan" />
        <StatCard label="Missing a barcode" value={count(coverage?.uncovered)} sub="found by name alone" />
      </StatRow>
      <Section title="Products without a barcode" className="mt-3">
        <DataTable
          label="Products without a barcode"
          rows={products}
          error={error}
          onRetry={refetch}
          columns={COLUMNS}
          searchPlaceholder="Filter name, SKU or category…"
          countText={(count) => `${count} shown`}
          file={withoutBarcodeFile}
          empty={{ title: 'Nothing to show — every active product has a barcode.' }}
        />
      </Section>
    </>
  )
}
