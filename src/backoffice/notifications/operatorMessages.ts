import { useEffect, useRef } from 'react'
import { backendClient } from '@/core/backendClient'

/** Only the platform's operators may speak there, and only its owner hears them. */
export const messagesTo = (userId: string) => `zippi-dm-${userId}`

export const OPERATOR_MESSAGE = 'admin_message'

export interface OperatorMessage {
  message: string
  from_name: string
}

/** Hears what an operator writes to somebody who is online. It is kept nowhere, so whoever asks has to show it. */
export function useOperatorMessages(userId: string, onMessage: (message: OperatorMessage) => void): void {
  const latest = useRef(onMessage)
  latest.current = onMessage
  useEffect(() => {
    const channel = backendClient
      .channel(messagesTo(userId), { config: { private: true } })
      .on<Partial<OperatorMessage>>('broadcast', { event: OPERATOR_MESSAGE }, ({ payload }) => {
        const { message, from_name } = payload
        if (message) latest.current({ message, from_name: from_name || 'Tillora team' })
      })
      .subscribe()
    return () => void backendClient.removeChannel(channel)
  }, [userId])
}
