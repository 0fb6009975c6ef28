import type { OwnLine } from '@/core/support/ownLine'
import { packEvents } from '@/core/support/pageEvents'
import {
  mirrorChannel,
  type PAGE_TOO_LARGE,
  type RemoteInput,
  type RemoteInputAck,
} from '@/core/support/remoteSupport'
import { watchSecrets } from './secrets'
import { joinSession } from './sessionChannel'

export const MIRROR_BATCH_MAX_EVENTS = 30
export const MIRROR_FLUSH_DELAY_MS = 400

type Recorder = typeof import('@/core/support/pageRecorder')

interface MirrorOptions {
  sessionId: string
  recorder: Recorder
  onInput: (input: RemoteInput) => void
  onBye: () => void
  onGone: () => void
  onTooLarge: () => void
  /** Told the size of each batch that was sent. */
  onFlush?: (count: number) => void
}

/** Streams this page to the agent of a session, whole each time that he appears and then what changes. */
export function startMirrorStream(line: OwnLine, options: MirrorOptions) {
  const { sessionId, recorder, onInput, onBye, onGone, onTooLarge, onFlush } = options
  let buffer: unknown[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopRecording: (() => void) | undefined
  /** One after the other: a large page takes a moment to shrink. */
  let sent = Promise.resolve()
  let isWatched = false
  let isSecret = true

  const channel = joinSession(line, mirrorChannel(sessionId), {
    onMessage(event, payload) {
      if (event === 'input' && payload && Object.keys(payload).length > 0) onInput(payload as RemoteInput)
      if (event === 'bye') onBye()
    },
    onAgent() {
      isWatched = true
      begin()
    },
    onGone,
  })
  const stopWatching = watchSecrets((isOpen) => {
    isSecret = isOpen
    if (isOpen) halt()
    else begin()
  })

  function begin(): void {
    halt()
    if (!isWatched || isSecret) return
    // What was not sent belongs to a page that the agent is about to get anew.
    buffer = []
    let isCurrent = true
    const stop = recorder.record({
      emit: (event) => isCurrent && take(event),
      sampling: { mousemove: 80, scroll: 150, input: 'last' },
      inlineStylesheet: true,
      collectFonts: false,
      recordCanvas: false,
    })
    stopRecording = () => {
      // The recorder hands out late what fingers did.
      isCurrent = false
      stop?.()
    }
  }

  function halt(): void {
    stopRecording?.()
    stopRecording = undefined
  }

  function take(event: unknown): void {
    buffer.push(event)
    if (buffer.length >= MIRROR_BATCH_MAX_EVENTS) flush()
    else timer ??= setTimeout(flush, MIRROR_FLUSH_DELAY_MS)
  }

  function flush(): void {
    clearTimeout(timer)
    timer = undefined
    const batch = buffer
    buffer = []
    if (batch.length > 0) sent = sent.then(() => send(batch))
  }

  async function send(batch: unknown[]): Promise<void> {
    const message = await packEvents(batch)
    if (message) {
      if (channel.send('events', message)) onFlush?.(batch.length)
    } else if (batch.length === 1) onTooLarge()
    else {
      const half = Math.ceil(batch.length / 2)
      await send(batch.slice(0, half))
      await send(batch.slice(half))
    }
  }

  return {
    answer: (ack: RemoteInputAck) => channel.send('input_ack', ack),
    stop(reason?: typeof PAGE_TOO_LARGE) {
      stopWatching()
      halt()
      if (!reason) flush()
      void sent.then(() => {
        channel.send('bye', reason ? { reason } : {})
        channel.leave()
      })
    },
  }
}
