/*
 * Answers what a client sends about a channel: join, leave, a newer token, or presence. A join
 * checks the token and the channel's rules, subscribes to the table changes asked for, and only
 * then puts the channel on its connection and into its room. From then on a timer tied to the
 * token's expiry can end it, and each newer token repeats the checks and resets the timer. However
 * a channel ends, leaving undoes all of this in one place. Failures become an error reply or close
 * the channel; they don't end the connection.
 */
import { randomUUID } from 'node:crypto'
import { WebSocket } from 'ws'
import { type BackendContext, HttpError } from '../context'
import { type Caller, isBlocked, owesCode } from '../identity'
import type { ChangeRequest, changeFeed } from './changes'
import { type Channel, type Connection, PREFIX, type Rooms, reply, send, tellSystem } from './channel'
import { LONGEST_NAME, type Message } from './frames'
import { makePresences } from './presence'
import { ALL_RIGHTS, type ChannelRights, rightsOn } from './rights'

/** A longer timer would run out at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

interface JoinPayload {
  access_token?: string | null
  config?: {
    private?: boolean
    broadcast?: { self?: boolean; ack?: boolean }
    presence?: { key?: string; enabled?: boolean }
    postgres_changes?: (ChangeRequest | null)[]
  }
}

/**
 * Its message goes to the client word for word, so it must hold nothing internal.
 */
class Refusal extends Error {}

/** Joining a channel, staying in it with newer tokens, and leaving it. */
export function makeMembership(
  context: BackendContext,
  callerOf: (token: string) => Promise<Caller>,
  feed: ReturnType<typeof changeFeed>,
  rooms: Rooms,
) {
  const presences = makePresences(rooms)

  async function answer(connection: Connection, message: Message): Promise<void> {
    const channel = connection.channels.get(message.topic)
    try {
      // Awaited, so that a failed join lands in the catch below and the client gets its error
      // reply.
      if (message.event === 'phx_join') await join(connection, message)
      else if (message.event === 'phx_leave') {
        if (channel) leave(channel)
        reply(connection, message, 'ok')
      } else if (message.event === 'access_token') {
        // Success gets no reply, and a token for a channel that isn't joined is ignored. A token
        // that fails closes the channel instead of throwing here.
        const token = message.payload.access_token
        if (channel && typeof token === 'string') await renewToken(channel, token)
      } else if (message.event === 'presence' && channel) {
        tellPresence(channel, message.payload)
        reply(connection, message, 'ok')
      } else throw new Refusal(`Nothing answers to "${message.event}"`)
    } catch (error) {
      reply(connection, message, 'error', { reason: reasonOf(error) })
    }
  }

  async function join(connection: Connection, message: Message): Promise<void> {
    const { topic, joinRef } = message
    const { access_token: token, config = {} } = message.payload as JoinPayload
    if (!topic.startsWith(PREFIX) || topic === PREFIX || Buffer.byteLength(topic) > LONGEST_NAME) {
      throw new Refusal(`"${topic}" can't be the name of a channel`)
    }
    const earlier = connection.channels.get(topic)
    // Joining a topic again replaces the earlier channel. It goes before the checks, so a refused
    // second join leaves the client in neither.
    if (earlier) leave(earlier)

    // Without a token of its own, the join counts as the key that opened the socket.
    const caller = await personOf(token || connection.key)
    const isPrivate = config.private === true
    const channel: Channel = {
      connection,
      topic,
      caller,
      isPrivate,
      rights: await entryOf(caller, topic, isPrivate),
      hearsItself: config.broadcast?.self === true,
      wantsReceipts: config.broadcast?.ack === true,
      subscriptions: [],
      presenceKey: config.presence?.key || randomUUID(),
      watchesPresence: config.presence?.enabled === true,
      tell: (event, payload) => send(connection, [joinRef, null, topic, event, payload]),
    }
    const problems: string[] = []
    const postgres_changes = []
    for (const request of config.postgres_changes ?? []) {
      // The library compares each entry with what it asked for.
      postgres_changes.push({ ...request, id: await subscribe(channel, request, problems) })
    }

    // It may have gone while the database answered.
    if (connection.socket.readyState !== WebSocket.OPEN) return leave(channel)
    // No await from here on, so the socket can't close between the check and the entry.
    connection.channels.set(topic, channel)
    rooms.enter(channel)
    closeWhenExpired(channel)
    reply(connection, message, 'ok', { postgres_changes })
    presences.tellState(channel)
    for (const problem of problems) tellSystem(channel, 'postgres_changes', 'error', problem)
    if (postgres_changes.length && !problems.length) {
      tellSystem(channel, 'postgres_changes', 'ok', 'Subscribed to PostgreSQL')
    }
  }

  async function personOf(token: string): Promise<Caller> {
    const caller = await callerOf(token)
    if (await isBlocked(context.db, caller)) throw new Refusal('Unauthorized: this account is blocked')
    if (await owesCode(context.db, caller))
      throw new Refusal('Unauthorized: enter the code of your second factor first')
    return caller
  }

  /** Throws for who may not hear a private channel, and tells what the others may do there. */
  async function entryOf(caller: Caller, topic: string, isPrivate: boolean): Promise<ChannelRights> {
    if (!isPrivate) return ALL_RIGHTS
    const name = topic.slice(PREFIX.length)
    const rights = await rightsOn(context.db, caller, name)
    // Hearing broadcasts is what opens the channel; rights on presence only limit what happens
    // inside.
    if (rights.hears.includes('broadcast')) return rights
    throw new Refusal(`Unauthorized: You do not have permissions to read from this Channel topic: ${name}`)
  }

  /** One table that can't be followed leaves the rest of the channel standing, as on the hosted service. */
  async function subscribe(channel: Channel, request: unknown, problems: string[]): Promise<number> {
    try {
      const subscription = await feed.subscribe(channel, request)
      channel.subscriptions.push(subscription)
      return subscription.id
    } catch (error) {
      const asked = JSON.stringify(request)
      problems.push(`Unable to subscribe to changes of ${asked}: ${(error as Error).message}`)
      // Real ids start at 1, so -1 marks a failure while the reply still has one entry for each
      // request.
      return -1
    }
  }

  function tellPresence(channel: Channel, { event, payload }: Message['payload']): void {
    if (!channel.rights.sends.includes('presence')) {
      throw new Refusal('You do not have permissions to write to this Channel topic')
    }
    if (event === 'track') presences.track(channel, Object(payload))
    else if (event === 'untrack') presences.untrack(channel)
    else throw new Refusal(`Presence knows no "${event}"`)
  }

  // Also takes a channel that never entered its room, or one that has left before. The room comes
  // before presence, so the leaver isn't told of its own departure.
  function leave(channel: Channel): void {
    clearTimeout(channel.expiry)
    for (const subscription of channel.subscriptions) feed.unsubscribe(subscription)
    rooms.leave(channel)
    presences.untrack(channel)
    const { channels } = channel.connection
    // A newer channel may hold the topic by now, as when a late renewal fails on the one it
    // replaced.
    if (channels.get(channel.topic) === channel) channels.delete(channel.topic)
  }

  async function renewToken(channel: Channel, token: string): Promise<void> {
    try {
      const caller = await personOf(token)
      // Both checks are through before anything changes, and no await parts the two assignments,
      // so rights and caller belong to the same token.
      channel.rights = await entryOf(caller, channel.topic, channel.isPrivate)
      channel.caller = caller
      closeWhenExpired(channel)
    } catch (error) {
      shut(channel, reasonOf(error))
    }
  }

  function closeWhenExpired(channel: Channel): void {
    clearTimeout(channel.expiry)
    const { exp } = channel.caller.claims
    if (typeof exp !== 'number') return
    // The claim counts seconds: with 60 left this gives about 60000 ms. A time already past gives
    // a negative number, and the timer fires almost at once.
    const left = Math.min(exp * 1000 - Date.now(), LONGEST_TIMER_MS)
    channel.expiry = setTimeout(() => shut(channel, 'Access token has expired'), left)
  }

  /** The library joins again by itself, with the newest token that it holds. */
  function shut(channel: Channel, reason: string): void {
    tellSystem(channel, 'system', 'error', reason)
    channel.tell('phx_error', { reason })
    leave(channel)
  }

  return { answer, leave }
}

function reasonOf(error: unknown): string {
  // Other errors are logged here in full, and the client gets only a general sentence.
  if (error instanceof Refusal || error instanceof HttpError) return error.message
  console.error('A live channel failed', error)
  return 'Something went wrong on the server'
}
