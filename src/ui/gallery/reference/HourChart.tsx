import { count, money } from '@/ui/gallery/reference/figures'

type Hour = { hour: number; now: number | null; before: number }

/** A narrow bar for the day before a wide pale one for what it is measured against. */
export function HourChart({ hours }: { hours: readonly Hour[] }) {
  const top = 10_000
  const height = (value: number) => `${(value / top) * 100}%`
  return (
    <figure>
      <div className="relative flex h-56 items-end">
        {[10_000, 5_000].map((line) => (
          <span
            key={line}
            aria-hidden
            className="absolute inset-x-0 border-hairline border-t text-muted-foreground text-xs"
            style={{ bottom: height(line) }}
          >
            <span className="absolute top-0.5 left-0">R{count(line)}</span>
          </span>
        ))}
        <div className="relative ml-14 flex h-full grow items-end border-mark border-b">
          {hours.map(({ hour, now, before }) => (
            <div
              key={hour}
              title={`${hour}:00  ${now === null ? '' : money(now)}  (${money(before)})`}
              className="relative flex h-full grow basis-0 items-end justify-center"
            >
              <span
                className="absolute inset-x-[14%] bottom-0 bg-foreground/12"
                style={{ height: height(before) }}
              />
              {now !== null && (
                <span className="relative w-[36%] bg-muted-foreground" style={{ height: height(now) }} />
              )}
            </div>
          ))}
        </div>
      </div>
      <div aria-hidden className="ml-14 flex pt-1 text-center text-muted-foreground text-xs tabular-nums">
        {hours.map(({ hour }) => (
          <span key={hour} className="grow basis-0">
            {hour}
          </span>
        ))}
      </div>
    </figure>
  )
}
