import type { User } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import type { OnlinePerson } from './onlinePeople'

const ANSWER_LIMIT_MS = 10_000
const FAILED = 'Failed to send message'

export const nameOf = ({ name, email }: Pick<OnlinePerson, 'name' | 'email'>) => name || email || 'user'

/** Shows it at once on whatever page of the back office the person has open. It is kept nowhere. */
export async function sendDirectMessage(to: OnlinePerson, message: string, from: User | null): Promise<void> {
  const channel = backendClient.channel(`zippi-dm-${to.id}`, {
    config: { private: true, broadcast: { ack: true } },
  })
  try {
    await new Promise<void>((resolve, reject) => {
      channel.subscribe(
        (status) => (status === 'SUBSCRIBED' ? resolve() : reject(new Error(FAILED))),
        ANSWER_LIMIT_MS,
      )
    })
    const answer = await channel.send({
      type: 'broadcast',
      event: 'admin_message',
      payload: { message, from_name: from?.user_metadata.full_name || from?.email || 'Tillora Team' },
    })
    if (answer !== 'ok') throw new Error(FAILED)
  } finally {
    void backendClient.removeChannel(channel)
  }
}
