import type { LucideIcon } from 'lucide-react'
import type { NavEntry } from './navigation'
import type { RecentModule } from './storedModules'

export interface PaletteItem extends RecentModule {
  icon: LucideIcon
}

/** The menu as one list in which no page stands twice. */
export function paletteItems(entries: readonly NavEntry[]): PaletteItem[] {
  const items = new Map<string, PaletteItem>()
  for (const entry of entries) {
    for (const { title, path, icon } of entry.children ?? [entry]) {
      if (!items.has(path)) items.set(path, { title, path, icon, group: entry.children ? entry.title : '' })
    }
  }
  return [...items.values()]
}
