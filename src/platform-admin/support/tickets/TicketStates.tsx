import { State } from '@/ui/figures/State'
import { isPressing, type SupportTicket } from './tickets'

export function Priority({ ticket }: { ticket: SupportTicket }) {
  const { priority } = ticket
  if (isPressing(ticket)) return <State needs="now">{priority}</State>
  return <State tone={priority === 'low' ? undefined : 'primary'}>{priority}</State>
}

export const TicketStatus = ({ ticket: { status } }: { ticket: SupportTicket }) => (
  <State>{(status ?? 'open').replace('_', ' ')}</State>
)
