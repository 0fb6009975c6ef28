import type { RealtimeChannel } from '@supabase/supabase-js'
import type { OwnLine } from '@/core/support/ownLine'
import { sessionChannelConfig, watchOtherSide } from '@/core/support/remoteSupport'

interface SessionListener {
  onMessage: (event: string, payload: unknown) => void
  /** It is open, at first and after each gap. */
  onOpen?: () => void
  /** The agent is there, at first and whenever he has come back: he knows nothing of what was said meanwhile. */
  onAgent?: () => void
  /** He has been away for too long, or this screen has been without a line. */
  onGone: () => void
}

/** The channel of one session, as its screen has it. */
export function joinSession(line: OwnLine, topic: string, listener: SessionListener) {
  let current: RealtimeChannel | null = null
  const leave = line.join({
    topic,
    config: sessionChannelConfig('device'),
    enter: (channel) =>
      channel
        .on('broadcast', { event: '*' }, ({ event, payload }) => listener.onMessage(event, payload))
        .on('presence', { event: 'join' }, ({ key }) => key === 'agent' && listener.onAgent?.()),
    onOpen(channel) {
      // The line has held, and this channel alone was shut for a moment: to the library nobody has come anew.
      if (current === channel && 'agent' in channel.presenceState()) listener.onAgent?.()
      current = channel
      void channel.track({})
      listener.onOpen?.()
    },
  })
  const stopWatching = watchOtherSide('device', () => current, listener.onGone)
  return {
    /** False while there is no line: nothing is sent later. */
    send(event: string, payload: object): boolean {
      if (current?.state !== 'joined' || !current.socket.isConnected()) return false
      void current.send({ type: 'broadcast', event, payload })
      return true
    },
    leave() {
      stopWatching()
      leave()
    },
  }
}

/** Listens on the screen's own channel for what support asks of it. */
export function onSupportRequest(
  line: OwnLine,
  topic: string,
  take: (request: unknown, answer: (event: string, payload: object) => void) => void,
): () => void {
  return line.join({
    topic,
    config: { private: true },
    enter: (channel) =>
      channel.on('broadcast', { event: 'request' }, ({ payload }) =>
        take(payload, (event, answer) => void channel.send({ type: 'broadcast', event, payload: answer })),
      ),
  })
}
