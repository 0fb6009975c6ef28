import { spaced } from '@/shared/money'
import { cn } from '@/ui/cn'

/** How wide a bold digit is in the widest of the systems' fonts, in parts of its size. */
const DIGIT = 0.68

/**
 * A figure that is read at arm's length, at the right of its place. It has the size of its class, and a smaller one where a long
 * amount would be cut off.
 */
export function LargeAmount({ children: amount, className }: { children: string; className: string }) {
  return (
    <span className={cn('@container block min-w-0 flex-1 text-right font-semibold tabular-nums', className)}>
      <span style={{ fontSize: `min(1em, 100cqi / ${(amount.length * DIGIT).toFixed(2)})` }}>
        {spaced(amount)}
      </span>
    </span>
  )
}
