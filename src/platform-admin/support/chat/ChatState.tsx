import { State } from '@/ui/figures/State'
import type { Chat } from './chats'

export function ChatState({ status }: Pick<Chat, 'status'>) {
  return <State needs={status === 'waiting' ? 'now' : undefined}>{status}</State>
}
