import { backendClient } from '@/core/backendClient'
import { applySupportSignal, createSupportPeerConnection, watchConnection } from '@/core/support/screenShare'

export type CallStep = 'calling' | 'ringing' | 'connected'

interface CallSetup {
  /** The chat in which the two talk. */
  sessionId: string
  /** The agent calls, and the other side answers. */
  isAgent: boolean
  hasCamera: boolean
  onStep: (step: CallStep) => void
  onLocal: (stream: MediaStream) => void
  onRemote: (stream: MediaStream) => void
  onSharing: (isSharing: boolean) => void
  /** Not called for whoever hangs up himself. */
  onEnd: (how: 'left' | 'lost') => void
}

export type SupportCall = ReturnType<typeof openCall>

const JOIN_LIMIT_MS = 10_000

/** Nobody keeps an offer for who opens the call a moment later, so it is made again until somebody takes it. */
const RING_EVERY_MS = 3_000

/** The client hands out the old channel of a name until the backend has let go of it. */
let leaving: Promise<unknown> = Promise.resolve()

const stop = (stream?: MediaStream) => {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** Tells one call's offers from those of the next. */
const callOf = (description?: RTCSessionDescriptionInit | null) =>
  /^o=\S+ (\S+)/m.exec(description?.sdp ?? '')?.[1]

/** One side of a call. `start` fails where camera, microphone or line do, and the caller then hangs up. */
export function openCall({ sessionId, isAgent, hasCamera, ...on }: CallSetup) {
  let isOver = false
  let local: MediaStream | undefined
  let screen: MediaStream | undefined
  let ringing: ReturnType<typeof setInterval> | undefined
  let channel: ReturnType<typeof backendClient.channel> | undefined
  let connection: RTCPeerConnection | undefined
  const line = watchConnection(() => end('lost'))

  function send(event: 'offer' | 'answer' | 'ice-candidate' | 'hangup', payload: object): void {
    // The library would send it by a request of its own, after what comes later.
    if (channel?.state === 'joined') void channel.send({ type: 'broadcast', event, payload })
  }

  function release(): void {
    if (isOver) return
    isOver = true
    clearInterval(ringing)
    line.stop()
    stop(local)
    stop(screen)
    connection?.close()
    if (channel) leaving = backendClient.removeChannel(channel)
  }

  function end(how: 'left' | 'lost'): void {
    if (isOver) return
    release()
    on.onEnd(how)
  }

  const videoOf = (peer: RTCPeerConnection) =>
    peer.getTransceivers().find(({ receiver }) => receiver.track.kind === 'video')

  async function answer(peer: RTCPeerConnection, stream: MediaStream, sdp: RTCSessionDescriptionInit) {
    if (peer.remoteDescription) {
      // The first answer got lost.
      if (callOf(peer.remoteDescription) === callOf(sdp)) send('answer', { sdp: peer.localDescription })
      return
    }
    await applySupportSignal(peer, { kind: 'offer', sdp })
    const video = videoOf(peer)
    if (video && !video.sender.track) {
      // Without a camera there may still be a screen to show.
      video.direction = 'sendrecv'
      video.sender.setStreams(stream)
    }
    await peer.setLocalDescription(await peer.createAnswer())
    send('answer', { sdp: peer.localDescription })
    on.onStep('connected')
  }

  async function take(peer: RTCPeerConnection, stream: MediaStream, event: string, payload: Signal) {
    if (isOver) return
    if (event === 'offer' && payload.sdp && !isAgent) await answer(peer, stream, payload.sdp)
    if (event === 'answer' && peer.signalingState === 'have-local-offer') {
      await applySupportSignal(peer, { kind: 'answer', sdp: payload.sdp })
      clearInterval(ringing)
      on.onStep('connected')
    }
    // An offer that is made again names the ways that came before it.
    if (event === 'ice-candidate' && peer.remoteDescription) {
      await applySupportSignal(peer, { kind: 'ice', candidate: payload.candidate })
    }
  }

  async function join(peer: RTCPeerConnection, stream: MediaStream): Promise<void> {
    await leaving
    if (isOver) return
    const joined = backendClient.channel(`call-${sessionId}`, { config: { private: true } })
    channel = joined
    let taken = Promise.resolve()
    for (const event of ['offer', 'answer', 'ice-candidate'] as const) {
      joined.on('broadcast', { event }, ({ payload }) => {
        taken = taken
          .then(() => take(peer, stream, event, payload ?? {}))
          .catch((error) => console.warn(`Call: ${event} could not be taken`, error))
      })
    }
    joined.on('broadcast', { event: 'hangup' }, () => end('left'))
    await new Promise<void>((resolve, reject) => {
      joined.subscribe((status, error) => {
        if (status === 'SUBSCRIBED') resolve()
        else reject(error ?? new Error('The line for this call could not be opened'))
      }, JOIN_LIMIT_MS)
    })
  }

  async function start(): Promise<void> {
    on.onStep('calling')
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video: hasCamera })
    // Whoever has hung up meanwhile must not be heard.
    if (isOver) return stop(stream)
    local = stream
    on.onLocal(stream)
    const peer = createSupportPeerConnection({
      onSignal: ({ candidate }) => send('ice-candidate', { candidate }),
      onRemoteTrack: on.onRemote,
      onConnectionStateChange: line.changed,
    })
    connection = peer
    for (const track of stream.getTracks()) peer.addTrack(track, stream)
    if (isAgent && !hasCamera) peer.addTransceiver('video', { streams: [stream] })
    await join(peer, stream)
    if (isOver || !isAgent) return
    await peer.setLocalDescription(await peer.createOffer())
    const ring = () => send('offer', { sdp: peer.localDescription })
    ring()
    ringing = setInterval(ring, RING_EVERY_MS)
    on.onStep('ringing')
  }

  const showCamera = () =>
    connection && videoOf(connection)?.sender.replaceTrack(local?.getVideoTracks()[0] ?? null)

  async function stopSharing(): Promise<void> {
    stop(screen)
    screen = undefined
    on.onSharing(false)
    await showCamera()
  }

  return {
    start: () =>
      start().catch((error) => {
        // Closing what is being opened fails too, and nobody waits for it.
        if (!isOver) throw error
      }),
    hangUp(): void {
      // Who waits for a call in vain must not end one between the others.
      if (isAgent || connection?.remoteDescription) send('hangup', {})
      release()
    },
    /** Answers false where there is no such track. */
    turn(kind: 'audio' | 'video', isOn: boolean): boolean {
      const track = local?.getTracks().find((each) => each.kind === kind)
      if (track) track.enabled = isOn
      return Boolean(track)
    },
    async share(): Promise<void> {
      const captured = await navigator.mediaDevices.getDisplayMedia({ video: true })
      const [track] = captured.getVideoTracks()
      if (isOver || !connection || !track) return stop(captured)
      screen = captured
      // The browser has a button of its own for this.
      track.onended = () => void stopSharing()
      await videoOf(connection)?.sender.replaceTrack(track)
      on.onSharing(true)
    },
    stopSharing,
  }
}

interface Signal {
  sdp?: RTCSessionDescriptionInit
  candidate?: RTCIceCandidateInit
}
