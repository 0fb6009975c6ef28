import type { CredKey } from './shellCreds'

const WORKPLACES: Partial<Record<string, string>> = { kiosk: '/kiosk', lookup: '/lookup' }

/** The page of a terminal that customers use by themselves. Null everywhere else, and once staff have closed it. */
export function publicWorkplace(): string | null {
  try {
    const session = JSON.parse(localStorage.getItem('terminal_session' satisfies CredKey) ?? 'null')
    const isOpen = session?.terminal_id && session.branch_id && !session.admin_takeover
    return (isOpen && WORKPLACES[session.kind]) || null
  } catch {
    return null
  }
}
