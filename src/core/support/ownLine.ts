import type { RealtimeChannel, RealtimeChannelOptions } from '@supabase/supabase-js'
import type { FunctionInput } from '../serverFunctions'

/** A further channel on the line of a screen. It is opened anew after each gap, until it is left. */
export interface Guest {
  topic: string
  config: RealtimeChannelOptions['config']
  /** Says what to listen for. */
  enter: (channel: RealtimeChannel) => void
  onOpen?: (channel: RealtimeChannel) => void
}

/** The live line of the screen that this page is, and how it proves which one. */
export interface OwnLine {
  identity: FunctionInput<'open-channels'>
  /** The channel on which support asks for this screen, and nobody for another one. */
  screenRequests: string
  /** Returns how to leave. */
  join: (guest: Guest) => () => void
}

let own: OwnLine | null = null
const watchers = new Set<() => void>()

function change(next: OwnLine | null): void {
  own = next
  for (const tell of watchers) tell()
}

/** Returns what takes it back. */
export function showToSupport(line: OwnLine): () => void {
  const isNews = own?.join !== line.join || own.screenRequests !== line.screenRequests
  if (isNews) change(line)
  else Object.assign(own!, line)
  return () => {
    if (own?.join === line.join) change(null)
  }
}

export const ownLine = {
  /** Null on pages that are no screen of a shop, and until its line has opened. */
  current: () => own,
  subscribe(tell: () => void): () => void {
    watchers.add(tell)
    return () => void watchers.delete(tell)
  },
}
