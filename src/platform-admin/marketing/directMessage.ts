import type { User } from '@supabase/supabase-js'
import {
  messagesTo,
  OPERATOR_MESSAGE,
  type OperatorMessage,
} from '@/backoffice/notifications/operatorMessages'
import { backendClient } from '@/core/backendClient'
import type { OnlinePerson } from './onlinePeople'

const ANSWER_LIMIT_MS = 10_000
const FAILED = 'Failed to send message'

export const nameOf = ({ name, email }: Pick<OnlinePerson, 'name' | 'email'>) => name || email || 'user'

/** Shows it at once on the page that the person has open. That it was sent is known, and not that he has read it. */
export async function sendDirectMessage(to: string, message: string, from: User | null): Promise<void> {
  const channel = backendClient.channel(messagesTo(to), {
    config: { private: true, broadcast: { ack: true } },
  })
  try {
    await new Promise<void>((resolve, reject) => {
      channel.subscribe(
        (status) => (status === 'SUBSCRIBED' ? resolve() : reject(new Error(FAILED))),
        ANSWER_LIMIT_MS,
      )
    })
    const payload: OperatorMessage = {
      message,
      from_name: from?.user_metadata.full_name || from?.email || 'Tillora Team',
    }
    const answer = await channel.send({ type: 'broadcast', event: OPERATOR_MESSAGE, payload })
    if (answer !== 'ok') throw new Error(FAILED)
  } finally {
    await backendClient.removeChannel(channel)
  }
}
