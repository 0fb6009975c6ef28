/** What a browser remembers of the pages that somebody uses most. */

export interface PinnedModule {
  title: string
  path: string
}

export interface RecentModule {
  title: string
  path: string
  /** The entry of the sidebar that the page belongs to. */
  group: string
}

/** More would push the menu itself off a laptop's screen. */
export const MAX_PINNED_MODULES = 8
export const RECENT_MODULES_LIMIT = 5

const RECENT_KEY = 'tillora-recent-nav'

export const pinsKey = (userId: string | undefined, scopeType: string): string =>
  `tillora-pins-${userId ?? 'anon'}-${scopeType}`

export const readPinnedModules = (key: string): PinnedModule[] => readList(key)

/** The list with the page pinned or unpinned. A full list takes no more. */
export function withPinToggled(pins: readonly PinnedModule[], { title, path }: PinnedModule): PinnedModule[] {
  const others = pins.filter((pin) => pin.path !== path)
  if (others.length < pins.length) return others
  return pins.length < MAX_PINNED_MODULES ? [...pins, { title, path }] : [...pins]
}

export const readRecentModules = (): RecentModule[] => readList(RECENT_KEY)

export function pushRecentModule({ title, path, group }: RecentModule): void {
  const others = readRecentModules().filter((module) => module.path !== path)
  writeList(RECENT_KEY, [{ title, path, group }, ...others].slice(0, RECENT_MODULES_LIMIT))
}

function readList<Module extends { title: string; path: string }>(key: string): Module[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    if (!Array.isArray(list)) return []
    return list.filter((module) => typeof module?.path === 'string' && typeof module.title === 'string')
  } catch {
    return []
  }
}

export function writeList(key: string, list: readonly object[]): void {
  try {
    localStorage.setItem(key, JSON.stringify(list))
  } catch {
    // With a full store, pins hold until the page is left.
  }
}
