import { randomUUID } from 'node:crypto'
import type { Channel, Rooms } from './channel'

/** What a member tells of itself. Clients know one state of it from the next by `phx_ref`. */
export type Presence = Record<string, unknown> & { phx_ref: string }

/** As clients keep it: several members may share a key, such as one person's browser tabs. */
type PresenceState = Record<string, { metas: Presence[] }>

const only = ({ presenceKey }: Channel, presence?: Presence): PresenceState =>
  presence ? { [presenceKey]: { metas: [presence] } } : {}

const watches = ({ watchesPresence, rights }: Channel) => watchesPresence && rights.hears.includes('presence')

/** Who is in a channel, as its members have told. */
export function makePresences(rooms: Rooms) {
  function change(channel: Channel, next?: Presence): void {
    const before = channel.presence
    if (!before && !next) return
    channel.presence = next
    const diff = { joins: only(channel, next), leaves: only(channel, before) }
    for (const member of rooms.membersWith(channel)) {
      if (watches(member)) member.tell('presence_diff', diff)
    }
  }

  return {
    /** Whoever has just joined learns who is there. */
    tellState(channel: Channel): void {
      if (!watches(channel)) return
      const state: PresenceState = {}
      for (const { presenceKey, presence } of rooms.membersWith(channel)) {
        if (!presence) continue
        state[presenceKey] ??= { metas: [] }
        state[presenceKey].metas.push(presence)
      }
      channel.tell('presence_state', state)
    },
    track(channel: Channel, told: object): void {
      change(channel, { ...told, phx_ref: randomUUID() })
    },
    untrack: (channel: Channel): void => change(channel),
  }
}
