import type { RealtimeChannel } from '@supabase/supabase-js'
import { useEffect } from 'react'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { newId } from '@/shared/ids'

/** Tells the operator who is online, and for which company. */
export function MarketingPresenceTracker() {
  const { user } = useAuth()
  const { tenantId, tenantName } = usePortalContext().context
  const id = user?.id
  const email = user?.email
  const name = user?.user_metadata.full_name || email

  useEffect(() => {
    if (!id) return
    return announce(id, {
      user_id: id,
      email,
      full_name: name,
      customer_id: tenantId ?? null,
      customer_name: tenantName ?? null,
    })
  }, [id, email, name, tenantId, tenantName])

  return null
}

/** The client has one channel of a name: until the last one is left, it would hand that out again. */
let leaving: Promise<unknown> = Promise.resolve()

function announce(userId: string, who: Record<string, unknown>): () => void {
  let channel: RealtimeChannel | undefined
  let isOver = false
  void leaving.then(() => {
    if (isOver) return
    const joined = backendClient.channel('marketing-presence', {
      // Members who share a key stay on the list of whoever watches after they have gone: the client loses their marks.
      config: { private: true, presence: { key: `${userId}/${newId()}`, enabled: true } },
    })
    channel = joined.subscribe((status) => {
      if (status === 'SUBSCRIBED') void joined.track({ ...who, online_at: new Date().toISOString() })
    })
  })
  return () => {
    isOver = true
    if (channel) leaving = backendClient.removeChannel(channel)
  }
}
