import { count, money } from '@/shared/officeText'
import { cn } from '@/ui/cn'

export interface Takings {
  /** Under the bar, where there is room for it. */
  label: string
  now: number
  /** What it is measured against. */
  before?: number
}

/** Before the first sale too there is a scale. */
const LOWEST_TOP = 100

/** The height of the scale: the next round amount, which can be halved. */
function topOf(amounts: readonly number[]): number {
  const largest = Math.max(...amounts, LOWEST_TOP)
  const unit = 10 ** Math.floor(Math.log10(largest))
  return [1, 2, 3, 4, 5, 6, 8, 10].map((step) => step * unit).find((top) => top >= largest)!
}

/** How much room the names have, in letters. */
const NARROW_LETTERS = 32
const WINDOW_LETTERS = 90

/** A narrow bar for what was taken, before a wide pale one for what it is measured against. */
export function TakingsChart({ takings }: { takings: readonly Takings[] }) {
  const top = topOf(takings.flatMap(({ now, before }) => [now, before ?? 0]))
  const height = (amount: number) => `${(Math.max(0, amount) / top) * 100}%`
  // Room for the scale's own amounts.
  const marginLeft = `${(count(top).length + 1) / 2}rem`
  const letters = takings.reduce((sum, { label }) => sum + label.length, 0)
  // Counted from the last one, which people look for.
  const isNamed = (place: number, each: number) => (takings.length - 1 - place) % each === 0
  const step = Math.ceil(letters / WINDOW_LETTERS)
  const narrowStep = step * Math.ceil(letters / step / NARROW_LETTERS)
  return (
    <figure className="@container">
      <div className="relative flex h-48 items-end sm:h-56">
        {[top, top / 2].map((line) => (
          <span
            key={line}
            aria-hidden
            className="absolute inset-x-0 border-hairline border-t text-muted-foreground text-xs tabular-nums"
            style={{ bottom: height(line) }}
          >
            <span className="absolute top-0.5 left-0">R{count(line)}</span>
          </span>
        ))}
        <ul className="relative flex h-full grow items-end border-mark border-b" style={{ marginLeft }}>
          {takings.map(({ label, now, before }) => (
            <li
              key={label}
              title={`${label}: ${money(now)}${before === undefined ? '' : ` (${money(before)} before)`}`}
              className="relative flex h-full grow basis-0 items-end justify-center hover:bg-muted"
            >
              <span className="sr-only">
                {label}: {money(now)}
              </span>
              {before !== undefined && (
                <span
                  className="absolute inset-x-[14%] bottom-0 rounded-t-sm bg-foreground/12"
                  style={{ height: height(before) }}
                />
              )}
              <span
                className={cn('relative rounded-t-sm bg-drawn', before === undefined ? 'w-[64%]' : 'w-[36%]')}
                style={{ height: height(now) }}
              />
            </li>
          ))}
        </ul>
      </div>
      <div
        aria-hidden
        className="flex pt-1 text-muted-foreground text-xs tabular-nums"
        style={{ marginLeft }}
      >
        {takings.map(({ label }, place) => (
          <span
            key={label}
            className={cn(
              'flex min-w-0 grow basis-0 justify-center whitespace-nowrap',
              // Under a bar that is narrower than its name.
              narrowStep > 1 && '@max-lg:last:justify-end',
              step > 1 && 'last:justify-end',
            )}
          >
            {isNamed(place, step) && (
              <span className={isNamed(place, narrowStep) ? undefined : '@max-lg:hidden'}>{label}</span>
            )}
          </span>
        ))}
      </div>
    </figure>
  )
}
