import { backendClient } from '@/core/backendClient'
import { callOnce } from '@/core/callTerminal'
import {
  type SupportRequest,
  type SupportSignal,
  screenChannel,
  screenRequestChannel,
  sessionChannelConfig,
} from '@/core/support/remoteSupport'
import { applySupportSignal, createSupportPeerConnection, watchConnection } from '@/core/support/screenShare'
import type { SupportSession } from './supportSessions'

interface ScreenWatcher {
  onStream: (stream: MediaStream) => void
  /** `left` when the people at the screen have ended it, `lost` when nothing comes from there any more. */
  onEnd: (how: 'left' | 'lost') => void
}

const JOIN_LIMIT_MS = 10_000

/** The agent's end of a shared screen. `ask` brings the request to the device once somebody listens to its answer. */
export function watchScreen({ id, device, agent }: SupportSession, { onStream, onEnd }: ScreenWatcher) {
  const channel = backendClient.channel(screenChannel(id), { config: sessionChannelConfig('agent') })
  const line = watchConnection(() => onEnd('lost'))
  const connection = createSupportPeerConnection({
    onSignal: send,
    onRemoteTrack: onStream,
    onConnectionStateChange: line.changed,
  })

  function send(signal: SupportSignal): void {
    // The library would send it by a request of its own, after what comes later.
    if (channel.state !== 'joined') return
    void channel.send({ type: 'broadcast', event: 'signal', payload: { ...signal, from: 'agent' } })
  }

  // A way to the other side is only of use once its offer has been read, and the first ones may be quicker.
  const early: SupportSignal[] = []
  async function take(signal: SupportSignal): Promise<void> {
    if (signal.kind === 'ice' && !connection.remoteDescription) {
      early.push(signal)
      return
    }
    await applySupportSignal(connection, signal)
    if (signal.kind !== 'offer') return
    for (const waiting of early.splice(0)) await applySupportSignal(connection, waiting)
    const answer = await connection.createAnswer()
    await connection.setLocalDescription(answer)
    send({ kind: 'answer', sdp: answer })
  }

  let taken = Promise.resolve()
  channel.on('broadcast', { event: 'signal' }, (message) => {
    const payload: SupportSignal | undefined = message.payload
    if (!payload || payload.from === 'agent') return
    if (payload.kind === 'bye') return onEnd('left')
    taken = taken
      .then(() => take(payload))
      .catch((error) => console.warn('[screenShare] agent signal apply', error))
  })

  return {
    async ask(): Promise<void> {
      await new Promise<void>((resolve, reject) => {
        channel.subscribe((status, error) => {
          if (status === 'SUBSCRIBED') {
            // Again after each gap: the device looks whether anybody is still there.
            void channel.track({})
            resolve()
          } else reject(error ?? new Error('The channel of this session could not be opened'))
        }, JOIN_LIMIT_MS)
      })
      const request: SupportRequest = { sessionId: id, agentName: agent.name }
      await callOnce(screenRequestChannel(device.deviceKey), 'request', request)
    },
    close(): void {
      line.stop()
      connection.close()
      send({ kind: 'bye' })
      void backendClient.removeChannel(channel)
    },
  }
}
