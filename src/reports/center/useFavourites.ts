import { useState } from 'react'
import { storedList } from '@/shared/stored'

const KEY = 'reports-center.favorites'

function store(ids: readonly string[]): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(ids))
  } catch (error) {
    console.warn('The favourite reports are forgotten when the page is closed:', error)
  }
}

/** The reports that were starred in this browser. Those that aren't offered just now keep their star. */
export function useFavourites() {
  const [ids, setIds] = useState(() => storedList<string>(KEY))
  return {
    isFavourite: (id: string) => ids.includes(id),
    toggle(id: string) {
      // Another tab may have changed them.
      const now = storedList<string>(KEY)
      const next = now.includes(id) ? now.filter((each) => each !== id) : [...now, id]
      setIds(next)
      store(next)
    },
  }
}
