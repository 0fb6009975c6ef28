import { RealtimeClient } from '@supabase/supabase-js'
import { useEffect, useState } from 'react'
import { BACKEND_ANON_KEY, BACKEND_URL, backendClient } from '@/core/backendClient'
import { keepMembersApart } from '@/core/support/membersApart'
import { newId } from '@/shared/ids'
import { ROWS_PER_REPLY } from '@/shared/rowsPerReply'

export interface OnlinePerson {
  id: string
  name: string | null
  email: string | null
  customerId: string | null
  company: string | null
  /** Since when. */
  onlineAt: string
}

interface Watcher {
  onPeople: (people: OnlinePerson[]) => void
  /** The list is no longer told of changes, or is again. */
  onLine: (isHeard: boolean) => void
}

type Named = Omit<OnlinePerson, 'onlineAt'>

/** When a server starts anew, thousands come back within seconds, and each one is a change of the list. */
const PAUSE_MS = 500
const RETRY_MS = 5000

/** Whoever has several tabs open is there since he opened the last. */
export function latestOf(entries: readonly { user_id?: string; online_at?: string }[]): Map<string, string> {
  const latest = new Map<string, string>()
  for (const { user_id, online_at = '' } of entries) {
    if (user_id && online_at >= (latest.get(user_id) ?? '')) latest.set(user_id, online_at)
  }
  return latest
}

/**
 * Follows who is online, on a connection of its own: on the application's, this very page tells there of its own person.
 * Names come from the backend, for anybody may say anything of himself.
 */
export function watchPeople({ onPeople, onLine }: Watcher): () => void {
  const names = new Map<string, Named | null>()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isFirst = true
  let isReading = false
  let isOver = false

  const line = new RealtimeClient(`${BACKEND_URL.replace(/^http/, 'ws')}/realtime/v1`, {
    params: { apikey: BACKEND_ANON_KEY },
    accessToken: async () => (await backendClient.auth.getSession()).data.session?.access_token ?? null,
  })
  const channel = keepMembersApart(
    line.channel('marketing-presence', {
      config: { private: true, presence: { key: `watches/${newId()}`, enabled: true } },
    }),
  )

  function later(ms: number): void {
    timer ??= setTimeout(() => {
      timer = undefined
      void tell()
    }, ms)
  }

  async function tell(): Promise<void> {
    if (isReading || isOver) return
    isFirst = false
    const online = latestOf(Object.values(channel.presenceState<{ user_id?: string }>()).flat())
    const unknown = [...online.keys()].filter((id) => !names.has(id))
    if (unknown.length > 0) {
      isReading = true
      try {
        await readNames(unknown, names)
      } catch {
        onLine(false)
        return later(RETRY_MS)
      } finally {
        isReading = false
      }
      // Others have come and gone meanwhile.
      return tell()
    }
    onLine(true)
    onPeople(
      [...online].flatMap(([id, onlineAt]) => {
        const named = names.get(id)
        return named ? [{ ...named, onlineAt }] : []
      }),
    )
  }

  channel.on('presence', { event: 'sync' }, () => later(isFirst ? 0 : PAUSE_MS))
  void line.setAuth().then(() => {
    if (!isOver) channel.subscribe((status) => status === 'SUBSCRIBED' || isOver || onLine(false))
  })
  return () => {
    isOver = true
    clearTimeout(timer)
    channel.teardown()
    void line.disconnect()
  }
}

const ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** An id that names nobody gets null: somebody made it up. */
async function readNames(ids: readonly string[], names: Map<string, Named | null>): Promise<void> {
  for (const id of ids) if (!ID.test(id)) names.set(id, null)
  const real = ids.filter((id) => ID.test(id))
  for (let start = 0; start < real.length; start += ROWS_PER_REPLY) {
    const _ids = real.slice(start, start + ROWS_PER_REPLY)
    const { data } = await backendClient.rpc('online_people', { _ids }).throwOnError()
    for (const id of _ids) names.set(id, null)
    for (const { id, full_name, email, customer_id, customer_name } of data) {
      names.set(id, { id, name: full_name, email, customerId: customer_id, company: customer_name })
    }
  }
}

export interface Online {
  /** Undefined until the first answer has come. */
  people?: readonly OnlinePerson[]
  isStale: boolean
}

export function useOnlinePeople(): Online {
  const [online, setOnline] = useState<Online>({ isStale: false })
  useEffect(
    () =>
      watchPeople({
        onPeople: (people) => setOnline((now) => ({ ...now, people })),
        onLine: (isHeard) => setOnline((now) => ({ ...now, isStale: !isHeard })),
      }),
    [],
  )
  return online
}
