import { defaultFilter } from 'cmdk'
import type { LucideIcon } from 'lucide-react'
import type { NavEntry } from './navigation'
import type { RecentModule } from './storedModules'

export interface PaletteItem extends RecentModule {
  icon: LucideIcon
  words?: string
}

/** The menu as one list in which no page stands twice. */
export function paletteItems(entries: readonly NavEntry[]): PaletteItem[] {
  const items = new Map<string, PaletteItem>()
  for (const entry of entries) {
    for (const { title, path, icon, words } of entry.children ?? [entry]) {
      if (items.has(path)) continue
      items.set(path, { title, path, icon, words, group: entry.children ? entry.title : '' })
    }
  }
  return [...items.values()]
}

/** Below a title that holds what was typed, above one that merely has its letters in this order. */
const FOUND_BY_WORD = 0.8

/**
 * Its other words count from their beginning: with letters in between, they would match whatever is typed. The first of
 * them says best what the page is for.
 */
function rank({ title, group, words }: PaletteItem, typed: string): number {
  const at = ` ${words}`.toLowerCase().indexOf(` ${typed.toLowerCase()}`)
  return Math.max(defaultFilter(`${title} ${group}`, typed, []), at < 0 ? 0 : FOUND_BY_WORD - at / 1000)
}

/** The pages that somebody may mean, the likeliest first: Enter opens it. */
export function findItems(items: readonly PaletteItem[], typed: string): PaletteItem[] {
  return items
    .map((item) => ({ item, score: rank(item, typed.trim()) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .map(({ item }) => item)
}
