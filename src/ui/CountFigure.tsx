import { count as written } from '@/shared/officeText'
import { Figure, type FigureProps } from '@/ui/Figure'
import { Skeleton } from '@/ui/Skeleton'
import { useCountUp } from '@/ui/useCountUp'

/** A figure on its way to another reads like a figure: it must be there before anybody looks. */
const ROLL_MS = 150

type CountFigureProps = Omit<FigureProps, 'value'> & {
  /** Undefined until it is known. */
  count: number | undefined
  /** It could not be read: a dash, for nought would be a claim. */
  failed?: boolean
}

export function CountFigure({ count, failed, ...figure }: CountFigureProps) {
  const shown = useCountUp(count ?? 0, ROLL_MS)
  if (count !== undefined) return <Figure {...figure} value={written(shown)} />
  if (failed) return <Figure {...figure} value="—" note="Could not be loaded" />
  return <Figure {...figure} value={<Skeleton className="my-1 h-6 w-16 sm:h-8" />} />
}
