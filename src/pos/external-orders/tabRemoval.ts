/** Only tabs that the branch's own tills opened may be voided or deleted. */
export const isPosServerTab = (tab: { origin: string; external_source?: string | null }): boolean =>
  tab.origin === 'server' && !tab.external_source

export type TabRemoval = { allowed: true } | { allowed: false; reason: string }

/** Decides after the till has looked for an order from outside that the tab belongs to. */
export function checkTabRemoval({ linked, errored }: { linked: boolean; errored: boolean }): TabRemoval {
  if (errored) {
    const reason = 'Cannot verify this tab is safe to remove right now. Try again when reconnected.'
    return { allowed: false, reason }
  }
  if (!linked) return { allowed: true }
  const reason = 'Recall & Pay this app/web order — it cannot be voided or deleted.'
  return { allowed: false, reason }
}
