import { type RealtimeChannel, RealtimeClient } from '@supabase/supabase-js'
import { BACKEND_ANON_KEY, BACKEND_URL } from './backendClient'
import {
  callServerFunction,
  type FunctionInput,
  type FunctionReply,
  ServerFunctionError,
} from './serverFunctions'
import { isShellRuntime } from './shell/platform'
import { keepMembersApart } from './support/membersApart'
import { type Guest, showToSupport } from './support/ownLine'

export type OpenedChannels = FunctionReply<'open-channels'>
export type ChannelName = keyof OpenedChannels['channels']

export interface LineListener {
  onMessage: (channel: ChannelName, event: string, payload: unknown) => void
  /** All channels are heard, at first and after each gap: what was said meanwhile is lost. */
  onOpen?: () => void
  /** What came with the token, which is renewed before each hour is over. */
  onReply?: (reply: OpenedChannels) => void
  /** The backend says no. It is asked again in some minutes. */
  onRefused?: (error: ServerFunctionError) => void
}

export interface LiveLine {
  /** False while there is no line: nothing is sent later. */
  send: (channel: ChannelName, event: string, payload: object) => boolean
  isOpen: () => boolean
  /** Asks for a new token at once, and for the channels that it opens. */
  renew: () => void
  close: () => void
}

/** A dead line is noticed by the second beat without an answer. */
const HEARTBEAT_MS = 10_000
const ANSWER_LIMIT_MS = 10_000
/** Of a token's life. What is left is time for further attempts. */
const RENEWED_AFTER = 0.8
const FIRST_WAIT_MS = 500
const LONGEST_WAIT_MS = 15_000
const REFUSED_WAIT_MS = 5 * 60_000

/**
 * The private channels of a screen without a user, on a connection of their own: a token belongs to a connection, and
 * would else take the place of the signed-in person's. Whatever breaks it, a new token and a new connection mend it.
 */
export function keepLine(request: () => FunctionInput<'open-channels'>, listener: LineListener): LiveLine {
  let client: RealtimeClient | null = null
  let channels = new Map<ChannelName, RealtimeChannel>()
  let names = ''
  let isOpen = false
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let latest: object | undefined
  const guests = new Set<Guest>()
  let hideFromSupport = () => {}

  function wait(ms: number): void {
    clearTimeout(timer)
    timer = setTimeout(renew, ms)
  }

  function tryAgain(): void {
    const ms = Math.min(FIRST_WAIT_MS * 2 ** failures, LONGEST_WAIT_MS)
    failures += 1
    // All screens lose a server at the same moment.
    wait(ms * (0.5 + Math.random()))
  }

  async function renew(): Promise<void> {
    clearTimeout(timer)
    const attempt = {}
    latest = attempt
    try {
      const identity = request()
      // An installed terminal's screen can't be asked for.
      const asked = isShellRuntime ? identity : { ...identity, forSupport: true }
      const answer = await callServerFunction('open-channels', asked, {
        timeoutMs: ANSWER_LIMIT_MS,
        mustConfirm: true,
      })
      if (latest !== attempt) return
      // These wait until somebody needs them: no till's own line hangs on them.
      const { support, screenRequests, mirrorRequests, ...channels } = answer.channels
      const reply = { ...answer, channels }
      wait(reply.secondsToLive * 1000 * RENEWED_AFTER)
      listener.onReply?.(reply)
      if (client && names === JSON.stringify(reply.channels)) await client.setAuth(reply.token)
      else await connect(reply)
      if (support && screenRequests) hideFromSupport = showToSupport({ identity, screenRequests, join })
    } catch (error) {
      if (latest !== attempt) return
      if (!(error instanceof ServerFunctionError) || error.kind === 'connection') return tryAgain()
      // Somebody else in the shop guesses codes. That is over in a moment, and an open line is good until its token ends.
      if (error.reply.code === 'TOO_MANY_ATTEMPTS') {
        listener.onRefused?.(error)
        return tryAgain()
      }
      disconnect()
      wait(REFUSED_WAIT_MS)
      listener.onRefused?.(error)
    }
  }

  async function connect(reply: OpenedChannels): Promise<void> {
    disconnect()
    const own = new RealtimeClient(`${BACKEND_URL.replace(/^http/, 'ws')}/realtime/v1`, {
      params: { apikey: BACKEND_ANON_KEY },
      heartbeatIntervalMs: HEARTBEAT_MS,
    })
    client = own
    names = JSON.stringify(reply.channels)
    await own.setAuth(reply.token)
    const waiting = new Set(Object.keys(reply.channels))
    for (const [name, topic] of Object.entries(reply.channels) as [ChannelName, string][]) {
      const channel = own.channel(topic, { config: { private: true } })
      channels.set(name, channel)
      channel
        .on('broadcast', { event: '*' }, ({ event, payload }) => listener.onMessage(name, event, payload))
        .subscribe((status) => {
          if (client !== own) return
          if (status !== 'SUBSCRIBED') {
            disconnect()
            tryAgain()
          } else if (waiting.delete(name) && waiting.size === 0) {
            failures = 0
            isOpen = true
            for (const guest of guests) letIn(own, guest)
            listener.onOpen?.()
          }
        })
    }
  }

  function join(guest: Guest): () => void {
    guests.add(guest)
    if (isOpen && client) letIn(client, guest)
    return () => {
      guests.delete(guest)
      const joined = client?.getChannels().find(({ subTopic }) => subTopic === guest.topic)
      void joined?.unsubscribe()
    }
  }

  /** Whether it is let in concerns nobody else on this line. */
  function letIn(own: RealtimeClient, guest: Guest): void {
    const channel = keepMembersApart(own.channel(guest.topic, { config: guest.config }))
    guest.enter(channel)
    channel.subscribe((status) => status === 'SUBSCRIBED' && guest.onOpen?.(channel))
  }

  function disconnect(): void {
    const old = client
    isOpen = false
    client = null
    channels = new Map()
    names = ''
    for (const channel of old?.getChannels() ?? []) channel.teardown()
    void old?.disconnect()
  }

  const renewNow = () => void renew()
  // The cable is in again, or the device has slept: neither waits for the next beat.
  const signs = ['online', 'tillora:tabwake']
  for (const sign of signs) window.addEventListener(sign, reopen)
  function reopen(): void {
    failures = 0
    disconnect()
    renewNow()
  }
  renewNow()

  return {
    isOpen: () => isOpen && client?.isConnected() === true,
    send(name, event, payload) {
      const channel = channels.get(name)
      // The library would else send it by a request of its own, after what comes later.
      if (channel?.state !== 'joined' || !client?.isConnected()) return false
      void channel.send({ type: 'broadcast', event, payload })
      return true
    },
    renew: renewNow,
    close() {
      latest = undefined
      clearTimeout(timer)
      hideFromSupport()
      for (const sign of signs) window.removeEventListener(sign, reopen)
      disconnect()
    },
  }
}
