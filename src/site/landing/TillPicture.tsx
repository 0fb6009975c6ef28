/**
 * Draws a decorative till from fixed orders and figures, with a smaller revenue card overlapping
 * its lower left corner. Nothing is read or added up, so the amounts needn't agree with each
 * other. The labels double as React keys and have to differ.
 */
const ORDERS = [
  { label: 'Table 12', amount: 'R342' },
  { label: 'Takeaway #48', amount: 'R185' },
  { label: 'Account: Harbour Guesthouse', amount: 'R1,904' },
]

/** A till, as large screens see it beside the first heading. Its figures are invented, so nobody has them read out. */
export function TillPicture() {
  // The outer box must stay `relative`, as the revenue card is placed against it and hangs out
  // below and to the left. That card is a sibling of the tilted till, not a child, so it stays
  // straight and doesn't turn when the till does under the pointer.
  return (
    <div aria-hidden className="arrives relative max-lg:hidden lg:col-span-5">
      <div className="-rotate-4 rounded-2xl border bg-card p-5 shadow-2xl transition-transform duration-700 hover:rotate-0 motion-reduce:transition-none">
        <p className="mb-4 flex items-center gap-1.5 text-muted-foreground text-sm">
          <span className="size-2 rounded-full bg-emerald-400" />
          <span className="size-2 rounded-full bg-emerald-400/50" /> Live
        </p>
        <ul className="grid gap-2">
          {ORDERS.map(({ label, amount }) => (
            <li
              key={label}
              className="flex justify-between gap-4 rounded-lg bg-foreground/7 px-4 py-3.5 tabular-nums"
            >
              {label} <strong>{amount}</strong>
            </li>
          ))}
        </ul>
        <p className="mt-4 grid grid-cols-3 gap-2 text-center font-semibold">
          <span className="rounded-lg bg-foreground/10 py-4">Cash</span>
          <span className="rounded-lg bg-foreground/10 py-4">Split</span>
          <span className="rounded-lg bg-primary py-4 text-primary-foreground">Pay Now</span>
        </p>
      </div>
      <div className="absolute -bottom-20 -left-6 w-56 rounded-xl border bg-background p-4 shadow-2xl">
        <p className="text-muted-foreground text-sm">Today's Revenue</p>
        <p className="font-bold text-2xl tabular-nums">R 582,490</p>
        <p className="mt-3 h-1.5 rounded-full bg-foreground/15">
          <span className="block h-full w-2/3 rounded-full bg-primary" />
        </p>
      </div>
    </div>
  )
}
