import type { ComponentProps } from 'react'
import { Skeleton } from '@/ui/Skeleton'
import { StatCard } from '@/ui/StatCard'
import { useCountUp } from '@/ui/useCountUp'

/** A figure on its way to another reads like a figure: it must be there before anybody looks. */
const ROLL_MS = 150

const NUMBER = new Intl.NumberFormat('en-ZA')

type CountCardProps = Omit<ComponentProps<typeof StatCard>, 'value'> & {
  /** Undefined until it is known. */
  count: number | undefined
  /** It could not be read: a dash, for nought would be a claim. */
  failed?: boolean
}

export function CountCard({ count, failed, ...card }: CountCardProps) {
  const shown = useCountUp(count ?? 0, ROLL_MS)
  if (count !== undefined) return <StatCard {...card} value={NUMBER.format(shown)} />
  if (failed) return <StatCard {...card} value="—" sub="Could not be loaded" />
  return <StatCard {...card} value={<Skeleton className="h-7 w-16 sm:h-8" />} />
}
