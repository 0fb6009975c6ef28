export type Tone = 'primary' | 'success' | 'info' | 'warning' | 'destructive'

/** A light tint of the colour, and on it the colour itself. */
export const TINTED: Record<Tone, string> = {
  primary: 'bg-primary/10 text-primary',
  success: 'bg-success/8 text-success',
  info: 'bg-info/10 text-info',
  warning: 'bg-warning/15 text-warning',
  destructive: 'bg-destructive/10 text-destructive',
}

/**
 * What a state means wherever it is shown, in the words that people read. Grey are those that ask for nothing and tell of no
 * success, such as a draft or what is closed. What needs somebody depends on the page, which says so itself.
 */
const MEANINGS: Partial<Record<Tone, string>> = {
  success: `accepted, accepting orders, active, all clear, applied, approved, collected, committed, complete, completed, connected, delivered, done, edge,
    emailed, enabled, equal, green, healthy, in stock, invoiced, live, live in app, matched, notified, ok, online, paid, pass, passed,
    picked, posted, processed, published, ready, reconciled, resolved, sent, settled, submitted, success, successful, synced, tied,
    valid, verified, within sla`,
  info: `allocated, confirmed, counting, dispatched, in progress, in transit, open, ordered, part delivered, partially picked,
    partially received, picking, preparing, processing, running, scheduled, sending`,
}

const TONES = new Map(
  Object.entries(MEANINGS).flatMap(([tone, words]) =>
    words.split(/,\s+/).map((word) => [word, tone as Tone] as const),
  ),
)

/** The tone of a state by its word: "In transit", "in_transit" and "In transit (2)" are one. */
export const toneOfWord = (word: string): Tone | undefined =>
  TONES.get(
    word
      .toLowerCase()
      .replaceAll('_', ' ')
      .replace(/^✓|[,(].*/g, '')
      .trim(),
  )
