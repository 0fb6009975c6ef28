import { useState } from 'react'

function readHidden(key: string): ReadonlySet<string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    return new Set(Array.isArray(stored) ? stored.filter((name) => typeof name === 'string') : [])
  } catch {
    return new Set()
  }
}

/** Without a store, as in a private window, the choice lasts as long as the table. */
function storeHidden(key: string, hidden: ReadonlySet<string>): void {
  try {
    if (hidden.size > 0) localStorage.setItem(key, JSON.stringify([...hidden]))
    else localStorage.removeItem(key)
  } catch {}
}

export type ColumnChoice = {
  isHidden: (column: string) => boolean
  toggle: (column: string) => void
  reset: () => void
}

/** Which columns somebody wants to see, kept on the device. */
export function useColumnChoice(storageKey: string): ColumnChoice {
  const [hidden, setHidden] = useState(() => readHidden(storageKey))
  function choose(next: ReadonlySet<string>) {
    setHidden(next)
    storeHidden(storageKey, next)
  }
  return {
    isHidden: (column) => hidden.has(column),
    toggle(column) {
      const next = new Set(hidden)
      if (!next.delete(column)) next.add(column)
      choose(next)
    },
    reset: () => choose(new Set()),
  }
}
