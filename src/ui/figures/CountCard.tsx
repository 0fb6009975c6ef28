import { count as written } from '@/shared/officeText'
import { StatCard, type StatCardProps } from '@/ui/figures/StatCard'
import { useCountUp } from '@/ui/figures/useCountUp'
import { Skeleton } from '@/ui/page/Skeleton'

/** A figure on its way to another reads like a figure: it must be there before anybody looks. */
const ROLL_MS = 150

type CountCardProps = Omit<StatCardProps, 'value'> & {
  /** Undefined until it is known. */
  count: number | undefined
  /** It could not be read: a dash, for nought would be a claim. */
  failed?: boolean
}

export function CountCard({ count, failed, ...figure }: CountCardProps) {
  const shown = useCountUp(count ?? 0, ROLL_MS)
  if (count !== undefined) return <StatCard {...figure} value={written(shown)} />
  if (failed) return <StatCard {...figure} value="—" sub="Could not be loaded" />
  return <StatCard {...figure} value={<Skeleton className="my-1 h-6 w-16 sm:h-8" />} />
}
