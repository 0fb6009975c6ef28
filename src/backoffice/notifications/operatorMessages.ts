import { useEffect } from 'react'
import { backendClient } from '@/core/backendClient'
import { notify } from '@/ui/toast'

/** Only the platform's operators may speak there, and only its owner hears them. */
export const messagesTo = (userId: string) => `zippi-dm-${userId}`

export const OPERATOR_MESSAGE = 'admin_message'

export interface OperatorMessage {
  message: string
  from_name: string
}

/** Shows what an operator writes to somebody who is online. It is kept nowhere, so it stays until it is closed. */
export function useOperatorMessages(userId: string): void {
  useEffect(() => {
    const channel = backendClient
      .channel(messagesTo(userId), { config: { private: true } })
      .on<Partial<OperatorMessage>>('broadcast', { event: OPERATOR_MESSAGE }, ({ payload }) => {
        if (!payload.message) return
        notify.info(`Message from ${payload.from_name || 'Tillora team'}`, {
          description: payload.message,
          duration: Number.POSITIVE_INFINITY,
          closeButton: true,
          className: 'whitespace-pre-wrap',
        })
      })
      .subscribe()
    return () => void backendClient.removeChannel(channel)
  }, [userId])
}
