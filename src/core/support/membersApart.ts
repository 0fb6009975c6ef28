import type { RealtimeChannel } from '@supabase/supabase-js'

type Tell = (key: string, ...members: object[]) => void

/**
 * Keeps the members of a channel apart that share a key, such as a screen's new connection and its broken one, which nobody has
 * missed yet. The library lets its listeners change its own list: whoever has gone would stay there for good, and be taken for
 * somebody who still watches.
 */
export function keepMembersApart(channel: RealtimeChannel): RealtimeChannel {
  // biome-ignore lint/complexity/useLiteralKeys: the library offers this to no one but its own classes
  const caller: Record<'onJoin' | 'onLeave', Tell> = channel.presence['presenceAdapter']['presence'].caller
  for (const event of ['onJoin', 'onLeave'] as const) {
    const tell = caller[event]
    caller[event] = (key, ...members) => tell(key, ...structuredClone(members))
  }
  return channel
}
