import { type ChannelName, keepLine, type LiveLine } from '@/core/liveLine'
import type { TerminalSession } from '@/device/terminalSession'
import { bootstrapIdentity } from './terminalBootstrap'

type Hear = (event: string, payload: unknown) => void

const listeners = new Map<ChannelName, Set<Hear>>()
const openings = new Set<() => void>()
let line: LiveLine | null = null

/** Opens the terminal's own live channels for as long as its page is open. Returns what closes them. */
export function openTillLine(session: TerminalSession): () => void {
  const own = keepLine(
    () => ({
      terminalAuth: bootstrapIdentity(session),
      branchId: session.branch_id,
      terminalId: session.terminal_id,
    }),
    {
      onMessage(channel, event, payload) {
        // Its customer display got another code: from now on both speak elsewhere.
        if (channel === 'commands' && event === 'renew-line') own.renew()
        for (const hear of listeners.get(channel) ?? []) hear(event, payload)
      },
      onOpen() {
        for (const open of openings) open()
      },
      onRefused: ({ message }) => console.warn('[till line] nobody reaches this terminal live:', message),
    },
  )
  line = own
  return () => {
    own.close()
    if (line === own) line = null
  }
}

/** Calls back with what is said on one of the terminal's channels. Returns how to stop that. */
export function onTillMessage(channel: ChannelName, hear: Hear): () => void {
  const ofChannel = listeners.get(channel) ?? new Set()
  listeners.set(channel, ofChannel.add(hear))
  return () => void ofChannel.delete(hear)
}

/** Calls back each time that the channels are open, at first and after a gap. Returns how to stop that. */
export function onTillLine(open: () => void): () => void {
  openings.add(open)
  return () => void openings.delete(open)
}

/** To the customer displays of this till. False while there is no line. */
export const showOnDisplays = (event: string, payload: object): boolean =>
  line?.send('shown', event, payload) ?? false
