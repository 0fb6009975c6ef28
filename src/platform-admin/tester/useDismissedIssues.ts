import { useState } from 'react'
import { storedList } from '@/shared/stored'

const KEY = 'ai-tester-dismissed-issues'

/** Without a store, as in a private window, they are dismissed for as long as the page is open. */
function store(titles: readonly string[]): void {
  try {
    if (titles.length > 0) localStorage.setItem(KEY, JSON.stringify(titles))
    else localStorage.removeItem(KEY)
  } catch {}
}

/** The titles of issues that nobody wants to see on this device any more, in later runs neither. */
export function useDismissedIssues() {
  const [titles, setTitles] = useState(() => storedList<string>(KEY))
  function keep(next: readonly string[]) {
    setTitles([...next])
    store(next)
  }
  return {
    isDismissed: (title: string) => titles.includes(title),
    dismiss: (more: readonly string[]) => keep([...new Set([...titles, ...more])]),
    forget: () => keep([]),
  }
}
