import { backendClient } from '@/core/backendClient'
import { callOnce } from '@/core/callTerminal'
import { keepMembersApart } from '@/core/support/membersApart'
import { readEvents } from '@/core/support/pageEvents'
import {
  mirrorChannel,
  mirrorRequestChannel,
  PAGE_TOO_LARGE,
  type RemoteInput,
  type RemoteInputAck,
  type SupportBye,
  type SupportRequest,
  sessionChannelConfig,
  watchOtherSide,
} from '@/core/support/remoteSupport'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { inputLog } from './inputLog'
import { type MirrorPlayer, type PageEvent, playMirror } from './mirrorPlayer'
import { buildRemoteSelector } from './remoteSelector'
import { endSession, type SupportSession } from './supportSessions'

export interface MirrorState {
  isLive: boolean
  events: number
  sent: number
  blocked: number
}

export const NOTHING_YET: MirrorState = { isLive: false, events: 0, sent: 0, blocked: 0 }

interface MirrorWatcher {
  onChange: (state: MirrorState) => void
  /** It is over, and the agent hasn't closed it himself. */
  onEnd: (words: string) => void
}

/** A page begins with its size and its whole content. */
const FIRST_EVENTS = 2
const USUAL_WIDTH = 900

/**
 * The agent's end of a mirrored page. The device is asked once somebody listens: it begins when it sees the agent in the
 * session's channel, and sends the whole page anew each time that he comes back.
 */
export function watchMirror(session: SupportSession, stage: HTMLElement, watcher: MirrorWatcher) {
  const { id, device, agent, remoteControl } = session
  let state = NOTHING_YET
  let collected: PageEvent[] = []
  let player: MirrorPlayer | undefined
  let isStarting = false
  let isAsked = false
  let isOver = false
  let isControlled = false
  let lastInput = 0

  function change(changes: Partial<MirrorState>): void {
    state = { ...state, ...changes }
    if (!isOver) watcher.onChange(state)
  }

  function end(words: string): void {
    if (!isOver) watcher.onEnd(words)
  }

  async function play(batch: readonly PageEvent[]): Promise<void> {
    change({ events: state.events + batch.length })
    if (player) return player.add(batch)
    collected.push(...batch)
    if (isStarting || collected.length < FIRST_EVENTS) return
    isStarting = true
    try {
      const started = await playMirror(stage, stage.clientWidth || USUAL_WIDTH, listenTo)
      if (isOver) return started.close()
      player = started
      player.setInteractive(isControlled)
      player.add(collected)
      collected = []
      change({ isLive: true })
    } catch (error) {
      // The next batch tries again.
      console.error('[MirrorViewer] player init failed', error)
      notify.error('Could not start mirror player')
    } finally {
      isStarting = false
    }
  }

  /** Nothing that is pressed in the copy happens there: a link would lead away from it. */
  function listenTo(page: Document): void {
    const take = (event: Event, input?: Omit<RemoteInput, 'ts' | 'selector'>) => {
      // What the device did is played here too.
      if (!event.isTrusted) return
      // By this key the agent leaves the copy again.
      if (input?.key !== 'Tab') event.preventDefault()
      if (input && isControlled) relay({ ...input, selector: buildRemoteSelector(event.target as Element) })
    }
    page.addEventListener('click', (event) => take(event, { kind: 'click' }), true)
    page.addEventListener(
      'keydown',
      (event) => take(event, { kind: 'key', key: event.key, code: event.code }),
      true,
    )
    for (const other of ['auxclick', 'submit', 'dragstart'])
      page.addEventListener(other, (event) => take(event), true)
  }

  function relay(input: Omit<RemoteInput, 'ts'>): void {
    // The library would send it by a request of its own, after what comes later.
    if (channel.state !== 'joined') return
    // The answer names an input by its time.
    lastInput = Math.max(Date.now(), lastInput + 1)
    const sent = { ...input, ts: lastInput }
    void channel.send({ type: 'broadcast', event: 'input', payload: sent })
    log.note(sent)
    change({ sent: state.sent + 1 })
  }

  const log = inputLog(session, (error) => {
    console.error('[MirrorViewer] input not written down', error)
    end('The mirror was ended, for what you do there can’t be written down.')
  })

  async function ask(): Promise<void> {
    const request: SupportRequest = { sessionId: id, agentName: agent.name, remoteControl }
    try {
      await callOnce(mirrorRequestChannel(device.deviceKey), 'request', request)
    } catch (error) {
      console.error('[LiveSessionsPanel] requestMirror failed', error)
      end(`Mirror request failed: ${failureText(error)}`)
    }
  }

  const read = readEvents((batch) => {
    if (batch.length > 0 && !isOver) void play(batch as PageEvent[])
  })
  const channel = keepMembersApart(
    backendClient.channel(mirrorChannel(id), { config: sessionChannelConfig('agent') }),
  )
  channel
    .on('broadcast', { event: 'events' }, ({ payload }) => read(payload))
    .on('broadcast', { event: 'input_ack' }, ({ payload }: { payload: RemoteInputAck }) => {
      if (payload.blocked) change({ blocked: state.blocked + 1 })
      void log.judge(payload)
    })
    .on('broadcast', { event: 'bye' }, ({ payload }: { payload?: SupportBye }) => {
      const isTooLarge = payload?.reason === PAGE_TOO_LARGE
      end(isTooLarge ? 'This page is too large to be mirrored.' : 'Device ended the mirror session.')
    })
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      void channel.track({})
      if (!isAsked) void ask()
      isAsked = true
    })
  const stopWatching = watchOtherSide(
    'agent',
    () => channel,
    () => end('The device has gone, so the mirror was ended.'),
  )

  return {
    control(isOn: boolean): void {
      isControlled = isOn && remoteControl
      player?.setInteractive(isControlled)
    },
    close(): void {
      const hasLine = channel.state === 'joined'
      const isDeviceThere = hasLine && 'device' in channel.presenceState()
      isOver = true
      stopWatching()
      log.close()
      player?.close()
      if (hasLine) void channel.send({ type: 'broadcast', event: 'bye', payload: {} })
      void backendClient.removeChannel(channel)
      // A device that hears of it closes the session itself, and says why.
      if (!isDeviceThere) endSession(id).catch(notify.error)
    },
  }
}
