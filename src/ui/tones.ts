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
const IN_ORDER = [
  ...[
    'accepted',
    'accepting orders',
    'active',
    'all clear',
    'approved',
    'committed',
    'complete',
    'completed',
    'connected',
  ],
  ...[
    'delivered',
    'done',
    'edge',
    'emailed',
    'enabled',
    'healthy',
    'in stock',
    'live',
    'live in app',
    'matched',
  ],
  ...[
    'notified',
    'ok',
    'online',
    'paid',
    'passed',
    'posted',
    'processed',
    'published',
    'ready',
    'reconciled',
  ],
  ...[
    'resolved',
    'sent',
    'settled',
    'submitted',
    'success',
    'successful',
    'synced',
    'tied',
    'valid',
    'verified',
  ],
  'within sla',
]
const UNDER_WAY = [
  ...[
    'confirmed',
    'counting',
    'dispatched',
    'in progress',
    'in transit',
    'open',
    'ordered',
    'partially received',
  ],
  ...['partially picked', 'picking', 'preparing', 'processing', 'running', 'scheduled', 'sending'],
]

const MEANINGS = new Map<string, Tone>([
  ...IN_ORDER.map((word) => [word, 'success'] as const),
  ...UNDER_WAY.map((word) => [word, 'info'] as const),
])

/** The tone of a state by its word: "In transit", "in_transit" and "In transit (2)" are one. */
export const toneOfWord = (word: string): Tone | undefined =>
  MEANINGS.get(
    word
      .toLowerCase()
      .replaceAll('_', ' ')
      .replace(/^✓|[,(].*/g, '')
      .trim(),
  )
