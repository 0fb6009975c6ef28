import { State } from '@/ui/State'
import type { Tone } from '@/ui/tones'
import { isPressing, type SupportTicket } from './tickets'

export function Priority({ ticket }: { ticket: SupportTicket }) {
  const { priority } = ticket
  if (isPressing(ticket)) return <State needs="now">{priority}</State>
  return <State tone={priority === 'low' ? undefined : 'primary'}>{priority}</State>
}

/** Whoever waits for the customer has done his part. */
const TONES: Record<string, Tone | undefined> = {
  waiting_response: undefined,
  resolved: 'success',
  closed: undefined,
}

export function TicketStatus({ ticket: { status } }: { ticket: SupportTicket }) {
  const state = status ?? 'open'
  return <State tone={state in TONES ? TONES[state] : 'info'}>{state.replace('_', ' ')}</State>
}
