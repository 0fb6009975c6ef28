/*
 * Shows an opened stocktake: progress, search, the lines and the time left on the link. The sheet
 * is loaded before this component appears; from then on the set of counted ids grows as lines
 * report their saves. Search and the display limit decide which lines are mounted, while typed
 * text lives in a map up here and survives unmounting. The props passed to a line are kept stable,
 * so typing in one or saving it doesn't redraw the rest.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { PageHeading } from '@/ui/page/PageHeading'
import { type Entries, RemoteCountLine } from './RemoteCountLine'
import { linkCountdown, type RemoteSheet } from './remoteCount'

interface RemoteCountSheetProps {
  token: string
  pin: string
  sheet: RemoteSheet
}

/** Each line has a field and a button: thousands of them would take a phone many seconds. */
const LINES_AT_A_TIME = 100

export function RemoteCountSheet({ token, pin, sheet }: RemoteCountSheetProps) {
  const { stocktake, recipient_name, expires_at, items } = sheet
  // Starts from what the server had already recorded, including counts from an earlier visit. The
  // function form builds the set on the first render only.
  const [counted, setCounted] = useState<ReadonlySet<string>>(
    () => new Set(items.filter((line) => line.counted).map(({ id }) => id)),
  )
  /** What is typed outlives a search that hides its line. */
  const entries = useRef<Entries>(new Map()).current
  const [search, setSearch] = useState('')
  // Grows by a hundred with each press. With 250 matches the list shows 100, then 200, then all of
  // them, and the first button says "Show more (150)".
  const [most, setMost] = useState(LINES_AT_A_TIME)
  // An empty search finds every line, as each text includes the empty string. The line break
  // between name and SKU keeps a match from running across both: with "Cola" and "A1", "a1" finds
  // the line but "olaa" doesn't.
  const found = useMemo(() => {
    const wanted = search.trim().toLowerCase()
    return items.filter(({ product_name, sku }) =>
      `${product_name}\n${sku ?? ''}`.toLowerCase().includes(wanted),
    )
  }, [items, search])
  // A new object in each render would defeat the memo of RemoteCountLine and redraw up to a
  // hundred lines or more at each key typed in the search.
  const link = useMemo(() => ({ token, pin }), [token, pin])
  // Builds on the previous set, so it needs no dependencies and stays the same function. The copy
  // matters, because React skips the update when it gets the same set back. Saving a line twice
  // doesn't raise the number.
  const noteCounted = useCallback((id: string) => setCounted((before) => new Set(before).add(id)), [])
  // 37 of 150 lines give 24.67, shown as 25. A sheet without items gives 0, where the division
  // would give NaN.
  const percent = items.length > 0 ? Math.round((counted.size / items.length) * 100) : 0

  return (
    <main className="mx-auto grid min-h-svh max-w-2xl content-start gap-4 bg-card px-4 py-4 text-card-foreground">
      <header className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1">
          <PageHeading className="font-semibold text-xl">{stocktake.number}</PageHeading>
          <p className="text-muted-foreground">
            {stocktake.branch}
            {recipient_name && ` • Counting as ${recipient_name}`}
          </p>
        </div>
        <Countdown expiresAt={expires_at} />
      </header>
      <div className="grid gap-2 rounded-md border p-3">
        <p className="font-medium">{`${counted.size} of ${items.length} counted`}</p>
        <div
          role="progressbar"
          aria-label="Counted"
          aria-valuenow={percent}
          className="h-2 overflow-hidden rounded-full bg-secondary"
        >
          <div className="h-full rounded-full bg-primary" style={{ width: `${percent}%` }} />
        </div>
      </div>
      <Input
        type="search"
        aria-label="Search product"
        placeholder="Search product"
        value={search}
        onValueChange={setSearch}
      />
      <ul className="divide-y divide-hairline">
        {found.slice(0, most).map((line) => (
          <RemoteCountLine
            key={line.id}
            line={line}
            link={link}
            entries={entries}
            isCounted={counted.has(line.id)}
            onCounted={noteCounted}
          />
        ))}
      </ul>
      {found.length === 0 && <p className="text-center text-muted-foreground">No product matches.</p>}
      {found.length > most && (
        <Button variant="outline" size="lg" onClick={() => setMost(most + LINES_AT_A_TIME)}>
          {`Show more (${found.length - most})`}
        </Button>
      )}
      <p className="text-muted-foreground text-xs">
        You can close this page and re-open the link anytime before it expires. Counts you've already saved
        will show as ✓ Counted.
      </p>
    </main>
  )
}

/**
 * Keeps its clock to itself, so the tick of each second redraws this badge and not the whole list.
 * Expiry changes only what is shown here: the lines keep their fields.
 */
function Countdown({ expiresAt }: { expiresAt?: string }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    // Without an expiry there is nothing to count down, so no timer is started.
    if (!expiresAt) return
    // Reads the clock instead of subtracting a second, so the label is right again after a phone
    // has slowed or paused the timer.
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [expiresAt])
  const left = linkCountdown(expiresAt, now)
  // Covers a missing date as well as one that can't be parsed.
  if (!left) return null
  return (
    <>
      <Badge variant={left.isUrgent ? 'destructive' : 'secondary'} className="tabular-nums">
        {left.label}
      </Badge>
      {left.isExpired && (
        <p role="alert" className="basis-full rounded-md bg-destructive/8 p-3">
          This count link has expired. Ask the store to send you a new one — saved counts are already
          recorded.
        </p>
      )}
    </>
  )
}
