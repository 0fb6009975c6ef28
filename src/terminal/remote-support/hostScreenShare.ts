/*
 * Leads one screen share from an agent's request through countdown, screen pick and offer to its
 * end, and reports each change through show. A request goes to take(), which starts the countdown;
 * share() captures the screen and claims the session; connect() sends the picture over a peer
 * connection. From any of these stages finish() closes the session and runs the undo list. The
 * steps compare sessionId after an await, as a decline or close() may have cleared it meanwhile.
 */
import type { OwnLine } from '@/core/support/ownLine'
import {
  SUPPORT_PRESENCE_CHANNEL,
  type SupportDevice,
  type SupportPresence,
  type SupportRequest,
  type SupportSignal,
  screenChannel,
  screenRequestChannel,
  UNKNOWN_AGENT,
} from '@/core/support/remoteSupport'
import {
  applySupportSignal,
  createScreenShareOffer,
  createSupportPeerConnection,
  watchConnection,
} from '@/core/support/screenShare'
import { watchSecrets } from './secrets'
import { joinSession, onSupportRequest } from './sessionChannel'
import { endSession, lookAtRequest, startSession } from './supportSession'

type Outcome = 'ended' | 'declined' | 'error'

export interface ScreenShare {
  phase: 'idle' | 'requested' | 'preparing' | 'sharing' | Outcome
  /** In seconds, until sharing begins by itself. At 0 it waits for somebody who allows it. */
  countdown: number
  agentName: string
}

/**
 * Goes down by one each second, so share() runs by itself some ten seconds after the request.
 */
const COUNTDOWN_S = 10
/**
 * How long the notice of an ended or declined share stays. Requests that come meanwhile are
 * ignored, as the phase isn't idle yet.
 */
const NOTICE_MS = 4000
/** Nobody waits for longer, and the next agent who asks must not find a screen that still asks for the last one. */
const REQUEST_LIVES_MS = 120_000
const FRAMES_PER_SECOND = 8

export const NOBODY_ASKS: ScreenShare = { phase: 'idle', countdown: COUNTDOWN_S, agentName: UNKNOWN_AGENT }

/** Tells support that this screen is there, and shows it to an agent unless somebody declines. One at a time. */
export function hostScreenShare(line: OwnLine, device: SupportDevice, show: (share: ScreenShare) => void) {
  let state = NOBODY_ASKS
  let sessionId: string | null = null
  let countdown: ReturnType<typeof setInterval> | undefined
  let notice: ReturnType<typeof setTimeout> | undefined
  let expiry: ReturnType<typeof setTimeout> | undefined
  /** What is to be undone when the session is over, the latest first. */
  const undo: (() => void)[] = []

  function change(changes: Partial<ScreenShare>): void {
    state = { ...state, ...changes }
    show(state)
  }

  async function take(
    request: Partial<SupportRequest> | null,
    answer: (event: string, payload: object) => void,
  ) {
    const asked = request?.sessionId
    if (!asked || sessionId || state.phase !== 'idle') return
    // Claimed before the lookup, so that a second request arriving during it is turned away.
    sessionId = asked
    const session = await lookAtRequest(line, asked)
    if (sessionId !== asked) return
    if (session?.mode !== 'screen') {
      sessionId = null
      return
    }
    answer('ack', { sessionId, accepted: false })
    change({ phase: 'requested', countdown: COUNTDOWN_S, agentName: session.agentName })
    expiry = setTimeout(() => finish('ended', 'unanswered'), REQUEST_LIVES_MS)
    countdown = setInterval(() => {
      change({ countdown: state.countdown - 1 })
      if (state.countdown <= 0) void share()
    }, 1000)
  }

  async function share(): Promise<void> {
    // A press on the button may come before the countdown is over, and the timer must not tick on.
    clearInterval(countdown)
    const own = sessionId
    if (!own || state.phase !== 'requested') return
    change({ phase: 'preparing' })
    let stream: MediaStream
    try {
      stream = await navigator.mediaDevices.getDisplayMedia({
        video: { frameRate: FRAMES_PER_SECOND },
        audio: false,
      })
    } catch (error) {
      if (sessionId !== own) return
      // Most browsers ask for a screen only after a touch.
      if ((error as Error).name === 'InvalidStateError') return change({ phase: 'requested', countdown: 0 })
      console.warn('[screenShare] the browser shares no screen:', error)
      return finish('declined', 'browser_share_denied')
    }
    const stopCapture = () => {
      for (const track of stream.getTracks()) track.stop()
    }
    // Declined while the browser asked which screen.
    if (sessionId !== own) return stopCapture()
    undo.push(stopCapture)
    const [video] = stream.getVideoTracks()
    // Fires when sharing is stopped from the browser's own controls, not when stopCapture() stops
    // the track.
    video?.addEventListener('ended', () => sessionId === own && finish('ended', 'user_stopped_browser'))
    undo.push(
      watchSecrets((isOpen) => {
        // A disabled track sends black frames, so the picture is hidden without ending the share.
        if (video) video.enabled = !isOpen
      }),
    )
    try {
      const isOurs = await startSession(line, own)
      if (sessionId !== own) return
      if (isOurs) return connect(own, stream)
      // Cleared first, so finish() shows the end but doesn't call endSession() for a session that
      // could not be claimed.
      sessionId = null
      finish('ended', 'agent_ended')
    } catch (error) {
      if (sessionId === own) fail(error)
    }
  }

  function connect(own: string, stream: MediaStream): void {
    const watch = watchConnection((lost) => finish('ended', `peer_${lost}`))
    // The channel is declared below, so nothing may send before joinSession() has returned.
    const send = (signal: SupportSignal) => channel.send('signal', { ...signal, from: 'device' })
    const connection = createSupportPeerConnection({
      onSignal: send,
      onConnectionStateChange: watch.changed,
    })
    const channel = joinSession(line, screenChannel(own), {
      async onMessage(event, payload) {
        const signal = payload as SupportSignal | null
        if (event !== 'signal' || !signal?.kind || signal.from === 'device') return
        if (signal.kind === 'bye') return finish('ended', 'agent_ended')
        await applySupportSignal(connection, signal).catch((error) =>
          console.warn('[screenShare] signal apply error', error),
        )
      },
      async onOpen() {
        // This may run more than once. An offer still without an answer is then repeated as it is,
        // and a new one is made only while preparing, so a share that already runs is left alone.
        const unanswered = connection.signalingState === 'have-local-offer' && connection.localDescription
        if (unanswered) return void send({ kind: 'offer', sdp: unanswered.toJSON() })
        if (state.phase !== 'preparing') return
        try {
          const sdp = await createScreenShareOffer(connection, stream)
          if (sessionId !== own) return
          send({ kind: 'offer', sdp })
          // Until here the two minutes since the request also cover the pick of a screen and the
          // making of the offer.
          clearTimeout(expiry)
          change({ phase: 'sharing' })
        } catch (error) {
          if (sessionId === own) fail(error)
        }
      },
      onGone: () => finish('ended', 'peer_disconnected'),
    })
    // finish() goes from the last to the first: the watch stops, the connection closes, then the
    // agent gets his bye, and the capture from share() is stopped at the very end.
    undo.push(
      () => {
        channel.send('signal', { kind: 'bye' })
        channel.leave()
      },
      () => connection.close(),
      watch.stop,
    )
  }

  function fail(error: unknown): void {
    console.warn('[screenShare] offer failed', error)
    finish('error', (error as Error | null)?.message || 'offer_failed')
  }

  function finish(phase: Outcome, reason: string): void {
    const own = sessionId
    sessionId = null
    clearInterval(countdown)
    clearTimeout(notice)
    clearTimeout(expiry)
    // splice empties the list first, so no step runs twice even if one of them leads back here.
    for (const step of undo.splice(0).reverse()) step()
    if (own) endSession(line, own, phase === 'error' ? 'failed' : phase, reason)
    change({ phase, countdown: COUNTDOWN_S })
    if (phase !== 'error') notice = setTimeout(change, NOTICE_MS, { phase: 'idle' })
  }

  const leaves = [
    onSupportRequest(line, screenRequestChannel(device.deviceKey), (request, answer) => {
      void take(request as SupportRequest, answer)
    }),
    line.join({
      topic: SUPPORT_PRESENCE_CHANNEL,
      config: { private: true, presence: { key: device.deviceKey, enabled: true } },
      enter: () => {},
      onOpen(channel) {
        const presence: SupportPresence = { ...device, url: window.location.pathname, ts: Date.now() }
        void channel.track({ ...presence })
      },
    }),
  ]
  return {
    share: () => void share(),
    decline: () => finish('declined', 'user_declined'),
    end: () => finish('ended', 'device_ended'),
    close() {
      for (const leave of leaves) leave()
      // Only with a session open, or an idle screen would report an end. The timer is cleared
      // afterwards because finish() has just set it, and it would call show() for a host that is
      // gone.
      if (sessionId) finish('ended', 'device_ended')
      clearTimeout(notice)
    },
  }
}
