/*
 * Waits for mirror requests to this device, looks a request up, and streams the page while its
 * session lasts. The variable running is claimed before the first await and compared again later,
 * so a request that was dropped meanwhile cannot go on. Whatever ends a running mirror goes
 * through end(), which clears both variables, tells the session and hides the banner.
 */
import type { OwnLine } from '@/core/support/ownLine'
import {
  mirrorRequestChannel,
  PAGE_TOO_LARGE,
  type RemoteInput,
  type SupportDevice,
  type SupportRequest,
} from '@/core/support/remoteSupport'
import { startMirrorStream } from './mirrorStream'
import { applyRemoteInput } from './remoteInput'
import { onSupportRequest } from './sessionChannel'
import { endSession, lookAtRequest, startSession } from './supportSession'

export interface RunningMirror {
  sessionId: string
  agentName: string
  remoteControl: boolean
}

/** Lets support see this page, and steer it where that was allowed. One at a time. */
export function hostMirror(
  line: OwnLine,
  device: SupportDevice,
  show: (mirror: RunningMirror | null) => void,
) {
  let running: string | null = null
  let stream: ReturnType<typeof startMirrorStream> | null = null

  async function take(request: Partial<SupportRequest> | null): Promise<void> {
    const sessionId = request?.sessionId
    if (!sessionId || running) return
    running = sessionId
    const session = await lookAtRequest(line, sessionId)
    if (session?.mode !== 'mirror') {
      if (running === sessionId) running = null
      return
    }
    // Both must agree: a request for control in a session that only allows viewing gives a mirror
    // whose input is ignored.
    const remoteControl = request.remoteControl === true && session.remoteControl
    try {
      const recorder = await import('@/core/support/pageRecorder')
      if (running !== sessionId) return
      const isOurs = await startSession(line, sessionId)
      if (!isOurs) {
        if (running === sessionId) running = null
        return
      }
      // The page was left meanwhile.
      if (running !== sessionId) return endSession(line, sessionId, 'ended', 'device_ended')
      stream = startMirrorStream(line, {
        sessionId,
        recorder,
        onInput: (input) => remoteControl && apply(input),
        onBye: () => end('agent_ended'),
        onGone: () => end('peer_disconnected'),
        onTooLarge: () => end(PAGE_TOO_LARGE),
      })
      show({ sessionId, agentName: session.agentName, remoteControl })
    } catch (error) {
      console.warn('[remote support] a mirror could not start:', error)
      endSession(line, sessionId, 'failed', (error as Error).message)
      if (running === sessionId) running = null
    }
  }

  function apply(input: RemoteInput): void {
    const result = applyRemoteInput(input)
    // What the result says of blocked wins over the default, so a refused press is answered with
    // true and its reason.
    stream?.answer({ blocked: false, ...result, ts: Date.now(), original: input })
  }

  function end(reason: string): void {
    // Cleared before anything is stopped, so a second call, such as onGone after onBye, finds
    // nothing to end.
    const [sessionId, own] = [running, stream]
    running = null
    stream = null
    // Without a stream take() is still starting, and with running cleared it gives up at its next
    // check.
    if (!sessionId || !own) return
    const isTooLarge = reason === PAGE_TOO_LARGE
    // Given a reason, stop() drops the events that still wait instead of flushing them.
    own.stop(isTooLarge ? PAGE_TOO_LARGE : undefined)
    endSession(line, sessionId, isTooLarge ? 'failed' : 'ended', reason)
    show(null)
  }

  const stopListening = onSupportRequest(line, mirrorRequestChannel(device.deviceKey), (request) => {
    void take(request as SupportRequest)
  })
  return {
    end: () => end('device_ended'),
    close() {
      stopListening()
      end('device_ended')
    },
  }
}
