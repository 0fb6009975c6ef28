import { createContext, use } from 'react'

/** What a record or a form stands in: a page, or a dialog over one. */
export interface RecordFrame {
  kind: 'page' | 'dialog'
  /** The list that a page belongs to. */
  back?: { to: string; label: string }
  /** The form shares its page with others, which has a heading already. */
  isPart?: boolean
  /** It is one of several forms there: its buttons stand in its own card, not at the foot of the window. */
  inCard?: boolean
  /** The form inside says here whether it may be thrown away. */
  guard: { current: (() => Promise<boolean>) | null }
  /** The queries that a saved record has read again, where its form names none. */
  refresh?: readonly string[]
  onSaved: (id: string, isNew: boolean) => void
  /** Asks first where something was typed. */
  leave: () => void
}

export const RecordFrameContext = createContext<RecordFrame | null>(null)

export function useRecordFrame(): RecordFrame {
  const frame = use(RecordFrameContext)
  if (!frame) throw new Error('A record form stands in a RecordPage, a RecordDialog or a FormDialog')
  return frame
}
