import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { figure, money, percent } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import type { ReportPlace } from '../center/catalogue'
import { askReport } from '../report/askReport'
import { ReportScreen } from '../report/ReportScreen'
import { readReport } from '../report/readReport'
import type { ReportScope } from '../report/report'
import { PRODUCT_PERFORMANCE, SALES_CATEGORIES, type SoldCategory } from './goodsSold'

export default function SalesCategories({ customerId, branchId }: ReportPlace) {
  const [opened, open] = useState<{ row: SoldCategory; scope: ReportScope } | null>(null)
  return (
    <>
      <ReportScreen
        report={SALES_CATEGORIES}
        customerId={customerId}
        branchId={branchId}
        onRowClick={(row, scope) => open({ row, scope })}
      />
      <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || open(null)}>
        <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
          {opened && <Products {...opened} />}
        </DialogContent>
      </Dialog>
    </>
  )
}

function Products({ row, scope }: { row: SoldCategory; scope: ReportScope }) {
  const { category } = row
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', PRODUCT_PERFORMANCE.id, scope, { category }],
    queryFn: () => readReport(PRODUCT_PERFORMANCE, scope, askReport, { category }),
  })
  return (
    <>
      <DialogHeader>
        <DialogTitle>{category} — products</DialogTitle>
        <p className="text-muted-foreground">
          {data ? `${counted(data.rows.length, 'product')} • ` : ''}
          {figure(row.units)} units • {money(row.revenue)} revenue
        </p>
      </DialogHeader>
      <DialogBody>
        {error ? (
          <LoadError what="The products" error={error} onRetry={refetch} />
        ) : data ? (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead numeric>#</TableHead>
                <TableHead>Product</TableHead>
                <TableHead numeric>Units</TableHead>
                <TableHead numeric>Revenue</TableHead>
                <TableHead numeric>Share</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {data.rows.map(({ id, name, units, revenue, share }, place) => (
                <TableRow key={id}>
                  <TableCell numeric>{place + 1}</TableCell>
                  <TableCell>{name}</TableCell>
                  <TableCell numeric>{figure(units)}</TableCell>
                  <TableCell numeric>{money(revenue)}</TableCell>
                  <TableCell numeric>{percent(share)}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        ) : (
          <Skeleton className="h-60" />
        )}
      </DialogBody>
    </>
  )
}
