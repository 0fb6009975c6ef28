import type { SupportSignal } from './remoteSupport'

/** Without a relay: both browsers must be able to reach each other. */
export const SUPPORT_STUN_SERVERS: RTCIceServer[] = [
  { urls: 'stun:stun.l.google.com:19302' },
  { urls: 'stun:stun1.l.google.com:19302' },
]

interface PeerCallbacks {
  /** Whoever sends it adds `from`. */
  onSignal: (signal: SupportSignal) => void
  onRemoteTrack?: (stream: MediaStream) => void
  onConnectionStateChange?: (state: RTCPeerConnectionState) => void
}

export function createSupportPeerConnection(callbacks: PeerCallbacks): RTCPeerConnection {
  const connection = new RTCPeerConnection({ iceServers: SUPPORT_STUN_SERVERS })
  connection.onicecandidate = ({ candidate }) => {
    if (candidate) callbacks.onSignal({ kind: 'ice', candidate: candidate.toJSON() })
  }
  connection.ontrack = ({ streams: [stream] }) => {
    if (stream) callbacks.onRemoteTrack?.(stream)
  }
  connection.onconnectionstatechange = () => callbacks.onConnectionStateChange?.(connection.connectionState)
  return connection
}

/** Throws when the other side's description doesn't fit. */
export async function applySupportSignal(
  connection: RTCPeerConnection,
  { kind, sdp, candidate }: SupportSignal,
): Promise<void> {
  if ((kind === 'offer' || kind === 'answer') && sdp) await connection.setRemoteDescription(sdp)
  if (kind !== 'ice' || !candidate) return
  try {
    await connection.addIceCandidate(candidate)
  } catch (error) {
    // There are several ways to the other side.
    console.warn('[screenShare] ICE add failed', error)
  }
}

export async function createScreenShareOffer(
  connection: RTCPeerConnection,
  stream: MediaStream,
): Promise<RTCSessionDescriptionInit> {
  for (const track of stream.getTracks()) connection.addTrack(track, stream)
  const offer = await connection.createOffer({ offerToReceiveVideo: false, offerToReceiveAudio: false })
  await connection.setLocalDescription(offer)
  return offer
}

/** A connection mostly finds its way again within seconds. */
const HEALING_MS = 15_000

/**
 * Takes the states of a connection (`onConnectionStateChange`), and calls back once with the one that ended it:
 * `disconnected` only after it has lasted. Call `stop` when the connection is closed on purpose.
 */
export function watchConnection(onLost: (state: RTCPeerConnectionState) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  function end(state: RTCPeerConnectionState): void {
    if (isOver) return
    stop()
    onLost(state)
  }
  function stop(): void {
    isOver = true
    clearTimeout(timer)
  }
  return {
    stop,
    changed(state: RTCPeerConnectionState): void {
      clearTimeout(timer)
      if (isOver) return
      if (state === 'failed' || state === 'closed') end(state)
      else if (state === 'disconnected') timer = setTimeout(end, HEALING_MS, state)
    },
  }
}
