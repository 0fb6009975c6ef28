import { capitalised } from '@/shared/capitals'
import { count } from '@/shared/officeText'

/** The largest slice comes first. */
const COLOURS = ['primary', 'success', 'warning', 'info'].map((name) => `var(--${name}-base)`)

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
    const slice = { type, number, share, begin, colour: COLOURS[place % COLOURS.length] }
    begin += share
    return slice
  })
  return (
    <div className="flex items-center gap-3 py-2">
      <svg viewBox="0 0 42 42" aria-hidden="true" className="size-24 shrink-0 -rotate-90">
        {drawn.length === 0 && (
          <circle cx="21" cy="21" r={RADIUS} fill="none" strokeWidth="7" className="stroke-foreground/12" />
        )}
        {drawn.map(({ type, share, begin, colour }) => (
          <circle
            key={type}
            cx="21"
            cy="21"
            r={RADIUS}
            fill="none"
            stroke={colour}
            strokeWidth="7"
            strokeDasharray={`${Math.max(share - (drawn.length > 1 ? GAP : 0), 0.5)} 100`}
            strokeDashoffset={-begin}
          />
        ))}
      </svg>
      {drawn.length === 0 && <p className="text-muted-foreground">No orders in this period</p>}
      <ul className="min-w-0 grow divide-y divide-hairline">
        {drawn.map(({ type, number, share, colour }) => (
          <li key={type} className="flex items-baseline gap-1.5 py-1.5 tabular-nums">
            <span aria-hidden className="size-2 shrink-0 rounded-[2px]" style={{ background: colour }} />
            <span className="min-w-0 grow truncate">{nameOf(type)}</span>
            <span className="text-muted-foreground text-xs">{count(number)}</span>
            <span className="w-10 text-right">{Math.round(share)}%</span>
          </li>
        ))}
      </ul>
    </div>
  )
}
