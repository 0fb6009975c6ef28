import { vi } from 'vitest'
import { tabId } from './device'

/** What a till has told its cashier. */
export interface Notice {
  tab: number
  at: number
  text: string
  /** Until somebody closes it. */
  stays: boolean
  /** Another one has taken its place, or nobody had the time to read it. */
  isGone?: boolean
}

interface Options {
  id?: string
  description?: unknown
  duration?: number
}

/** Of all tills that are loaded once this module is. */
export const notices: (Notice & { id?: string })[] = []

function dismiss(id?: string) {
  for (const notice of notices) if (notice.tab === tabId() && (!id || notice.id === id)) notice.isGone = true
}

function say(text: unknown, { id, description = '', duration }: Options = {}) {
  if (id) dismiss(id)
  const stays = duration === Number.POSITIVE_INFINITY
  notices.push({ tab: tabId(), id, at: Date.now(), text: `${text} ${description}`, stays })
}

const notify = Object.assign(say, {
  error: say,
  warning: say,
  success: say,
  info: say,
  loading: say,
  dismiss,
})
vi.doMock('@/ui/layers/toast', () => ({ notify }))
