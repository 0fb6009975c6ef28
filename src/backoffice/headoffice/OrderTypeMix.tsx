import { capitalised } from '@/shared/capitals'
import { count } from '@/shared/officeText'

/** From the darkest on; the largest slice comes first. */
const TONES = [0.72, 0.44, 0.26, 0.14, 0.07]

/** A ring whose way round is 100, so that a slice is as long as its share. */
const RADIUS = 100 / (2 * Math.PI)
const GAP = 1

/** "dine-in" as "Dine in", whatever the tills call it. */
function nameOf(type: string): string {
  const words = type.replaceAll(/[-_]/g, ' ')
  return capitalised(words)
}

/** How the orders came in: a ring, with its shares beside it. */
export function OrderTypeMix({ types }: { types: Record<string, number> }) {
  const slices = Object.entries(types).sort(([, one], [, other]) => other - one)
  const all = slices.reduce((sum, [, number]) => sum + number, 0)
  let begin = 0
  const drawn = slices.map(([type, number], place) => {
    const share = (number / all) * 100
    const slice = { type, number, share, begin, tone: TONES[place % TONES.length] }
    begin += share
    return slice
  })
  return (
    <div className="flex items-center gap-3 py-2">
      <svg viewBox="0 0 42 42" aria-hidden="true" className="size-24 shrink-0 -rotate-90">
        {drawn.map(({ type, share, begin, tone }) => (
          <circle
            key={type}
            cx="21"
            cy="21"
            r={RADIUS}
            fill="none"
            stroke="currentColor"
            strokeOpacity={tone}
            strokeWidth="7"
            strokeDasharray={`${Math.max(share - (drawn.length > 1 ? GAP : 0), 0.5)} 100`}
            strokeDashoffset={-begin}
          />
        ))}
      </svg>
      <ul className="min-w-0 grow divide-y divide-hairline">
        {drawn.map(({ type, number, share, tone }) => (
          <li key={type} className="flex items-baseline gap-1.5 py-1.5 tabular-nums">
            <span aria-hidden className="size-2 shrink-0 bg-foreground" style={{ opacity: tone }} />
            <span className="min-w-0 grow truncate">{nameOf(type)}</span>
            <span className="text-muted-foreground text-xs">{count(number)}</span>
            <span className="w-10 text-right">{Math.round(share)}%</span>
          </li>
        ))}
      </ul>
    </div>
  )
}
