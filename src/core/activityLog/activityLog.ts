import { journalAppend } from '@/core/shell/desktopBridge'
import { storedList } from '@/shared/stored'

/*
 * What this terminal did and met lately, for whoever stands before it and asks why. It stays on the device; the
 * desktop shell keeps a copy on its disk.
 */

const STORAGE_KEY = 'tillora.terminalActivityLog'

/** The list is written whole at every entry: 500 of them take a millisecond or two. */
const MAX_ENTRIES = 500
const MAX_DATA_LENGTH = 500

export type ActivityCategory = 'auth' | 'connectivity' | 'print' | 'sale' | 'sync' | 'system'
export type ActivityLevel = 'info' | 'success' | 'warn' | 'error'

export interface TerminalActivityEntry {
  ts: string
  category: ActivityCategory
  level: ActivityLevel
  message: string
  data?: unknown
}

let entries = storedList<TerminalActivityEntry>(STORAGE_KEY).slice(-MAX_ENTRIES)
const listeners = new Set<() => void>()

function change(next: TerminalActivityEntry[]): void {
  entries = next
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(entries))
  } catch {
    // The page has it until it is closed.
  }
  for (const listener of listeners) {
    try {
      listener()
    } catch (error) {
      console.error('[activityLog] listener failed', error)
    }
  }
}

/** A copy that no later change reaches, short enough to be kept 500 times. */
function asData(data: unknown): unknown {
  if (data === undefined) return undefined
  const plain = data instanceof Error ? { name: data.name, message: data.message } : data
  try {
    const text = JSON.stringify(plain) ?? String(plain)
    return text.length > MAX_DATA_LENGTH ? `${text.slice(0, MAX_DATA_LENGTH)}…` : JSON.parse(text)
  } catch {
    return String(plain)
  }
}

export function logTerminalActivity(
  category: ActivityCategory,
  message: string,
  data?: unknown,
  level: ActivityLevel = 'info',
): void {
  const entry: TerminalActivityEntry = {
    ts: new Date().toISOString(),
    category,
    level,
    message,
    data: asData(data),
  }
  change([...entries, entry].slice(-MAX_ENTRIES))
  void journalAppend({ kind: 'terminal_activity', entry })
}

export const getTerminalActivityLog = (): TerminalActivityEntry[] => [...entries]

/** The same list until something changes. */
export const readTerminalActivityLog = (): readonly TerminalActivityEntry[] => entries

export const clearTerminalActivityLog = (): void => change([])

/** Calls the listener after every change, until the function that it gives is called. */
export function subscribeTerminalActivityLog(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** One line for each entry, in columns. Support reads the same of an uploaded log. */
export function activityText(listed: readonly TerminalActivityEntry[]): string {
  const line = ({ ts, level, category, message, data }: TerminalActivityEntry) => {
    const details = data === undefined || data === null ? '' : ` :: ${JSON.stringify(data)}`
    return `${ts} ${level.toUpperCase().padEnd(7)} ${category.padEnd(12)} ${message}${details}`
  }
  return listed.map(line).join('\n')
}

export const formatTerminalActivityLog = (): string => activityText(entries)

declare global {
  interface Window {
    __tilloraActivityLog?: object
  }
}

// For support staff who have only the developer console of a till.
if (typeof window !== 'undefined') {
  window.__tilloraActivityLog = {
    get: getTerminalActivityLog,
    clear: clearTerminalActivityLog,
    text: formatTerminalActivityLog,
  }
}
