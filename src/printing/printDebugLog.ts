/*
 * What this terminal tried to print, step by step, for whoever stands before a printer that stays silent. Only in
 * memory: a receipt writes a dozen entries, and none of them may cost it time.
 */

/** About the last 30 receipts. */
const MAX_ENTRIES = 400

export type PrintLogLevel = 'info' | 'warn' | 'error'

export interface PrintLogEntry {
  ts: string
  level: PrintLogLevel
  /** Such as "qz.connected". */
  stage: string
  message: string
  data?: unknown
}

let entries: readonly PrintLogEntry[] = []
const listeners = new Set<() => void>()

function change(next: readonly PrintLogEntry[]): void {
  entries = next
  for (const listener of listeners) listener()
}

/** Errors turn into "{}" in JSON, and their text is what matters. */
const asData = (data: unknown) => (data instanceof Error ? `${data.name}: ${data.message}` : data)

function textOf(data: unknown): string {
  try {
    return JSON.stringify(data) ?? ''
  } catch {
    return String(data)
  }
}

export const printDebugLog = {
  append(stage: string, message: string, data?: unknown, level: PrintLogLevel = 'info'): void {
    const entry = { ts: new Date().toISOString(), level, stage, message, data: asData(data) }
    if (level !== 'info') console[level](`[Print] ${message}`, ...(data === undefined ? [] : [data]))
    change([...entries, entry].slice(-MAX_ENTRIES))
  },

  /** The same list until something changes, the newest entry last. */
  list: (): readonly PrintLogEntry[] => entries,

  clear: (): void => change([]),

  /** Calls the listener after every change, until the function that it gives is called. */
  subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },

  toText: (): string =>
    entries
      .map(({ ts, level, stage, message, data }) =>
        [ts, level.toUpperCase().padEnd(5), stage, message, textOf(data)].join(' ').trimEnd(),
      )
      .join('\n'),
}
