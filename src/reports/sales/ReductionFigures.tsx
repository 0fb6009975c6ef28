import { useQuery } from '@tanstack/react-query'
import { PaperFigures } from '@/frame/output/PaperFigures'
import { money, count as written } from '@/shared/officeText'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { askReport } from '../report/askReport'
import { readReport } from '../report/readReport'
import type { ReportScope } from '../report/report'
import { REDUCTIONS, type Reduction, sumsOf } from './reductions'

const NAMES: Record<Reduction['kind'], string> = {
  Discount: 'Discounts',
  Void: 'Voided sales',
  Refund: 'Approved refunds',
}

/** What was taken off the takings of a period, kind by kind. */
export function ReductionFigures({
  scope,
  kinds,
}: {
  scope: ReportScope
  kinds: readonly Reduction['kind'][]
}) {
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', REDUCTIONS.id, scope],
    queryFn: () => readReport(REDUCTIONS, scope, askReport),
  })
  if (error) return <LoadError what="Discounts, voids and refunds" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-20" />
  return (
    <PaperFigures
      id="reduction-figures"
      figures={kinds.map((kind) => {
        const { count, amount } = sumsOf(data.rows, kind)
        return { label: NAMES[kind], value: `${written(count)} • ${money(amount)}`, note: '' }
      })}
    />
  )
}
