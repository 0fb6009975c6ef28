import { createHash } from 'node:crypto'

/** What goes into the pages besides the sources: the same text for the same settings. An empty one is none. */
export function buildSettings(env: Record<string, string | undefined>): string {
  const settings = Object.entries(env).filter(([name, value]) => name.startsWith('VITE_') && value)
  return createHash('sha256').update(JSON.stringify(settings.sort())).digest('hex')
}
