import type { KitchenTicket } from '@/sale/kitchenTicket'
import { branchUsesKds } from './kdsUsage'

let channel: BroadcastChannel | null = null

/** One for each page: a channel never hears itself, so sender and listener must share it. */
export function getKdsRelayChannel(): BroadcastChannel | null {
  if (typeof BroadcastChannel === 'undefined') return null
  channel ??= new BroadcastChannel('kds-relay')
  return channel
}

/** Never fails: a sale doesn't depend on its ticket. */
export function broadcastKdsTicket(ticket: KitchenTicket): void {
  if (!branchUsesKds(ticket.branchId)) return
  try {
    const relay = getKdsRelayChannel()
    if (!relay) {
      console.warn('[KDS Relay] BroadcastChannel not supported in this browser')
      return
    }
    relay.postMessage(ticket)
    console.info('[KDS Relay] Ticket broadcast:', ticket.saleId, ticket.items.length, 'items')
  } catch (error) {
    console.error('[KDS Relay] Failed to broadcast:', error)
  }
}

/** Hears the tickets of the other pages on this device. Returns what ends it. */
export function subscribeKdsRelay(listener: (ticket: KitchenTicket) => void): () => void {
  const relay = getKdsRelayChannel()
  if (!relay) {
    console.warn('[KDS Relay] BroadcastChannel not supported')
    return () => {}
  }
  const onMessage = ({ data }: MessageEvent) => {
    if (!data?.type) return
    console.info('[KDS Relay] Received ticket:', data.type, data.saleId)
    listener(data)
  }
  relay.addEventListener('message', onMessage)
  console.info('[KDS Relay] Listener registered')
  return () => relay.removeEventListener('message', onMessage)
}
