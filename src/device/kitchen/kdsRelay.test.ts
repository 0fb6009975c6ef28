// @vitest-environment node
import { afterAll, expect, it, vi } from 'vitest'
import type { KitchenTicket } from '@/sale/kitchenTicket'
import { broadcastKdsTicket, getKdsRelayChannel, subscribeKdsRelay } from './kdsRelay'
import { setBranchUsesKds } from './kdsUsage'

// Who uses a kitchen screen is told here, not read.
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))

/**
 * Plays the other page: a message reaches the channels of the same name, except the one that
 * posted it.
 */
const otherPage = new BroadcastChannel('kds-relay')
vi.spyOn(console, 'info').mockImplementation(() => {})

// Node keeps a process alive for an open channel.
afterAll(() => {
  otherPage.close()
  getKdsRelayChannel()?.close()
})

const ticket = (branchId: string, orderNumber: string): KitchenTicket => ({
  type: 'new_order',
  branchId,
  saleId: orderNumber,
  orderNumber,
  orderType: 'dine-in',
  sentAt: '2027-01-01T10:00:00.000Z',
  items: [],
})

it('reaches the other pages of the device, but not itself and not where no kitchen display is used', async () => {
  const heard: string[] = []
  const heardItself = vi.fn()
  otherPage.onmessage = ({ data }: { data: KitchenTicket }) => heard.push(data.orderNumber)
  subscribeKdsRelay(heardItself)
  setBranchUsesKds('without', false)
  // Has no effect, as an empty id is not noted. So A-3 goes out like the ticket of a branch never
  // asked about.
  setBranchUsesKds('', false)

  broadcastKdsTicket(ticket('without', 'A-1'))
  broadcastKdsTicket(ticket('never asked', 'A-2'))
  broadcastKdsTicket(ticket('', 'A-3'))
  // Messages arrive later, but in the order of posting: a wrongly sent A-1 would stand first.
  await vi.waitFor(() => expect(heard).toEqual(['A-2', 'A-3']))
  expect(heardItself).not.toHaveBeenCalled()
})

it('never fails a sale, whatever its ticket holds', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  // A function can't be cloned, so postMessage throws; the relay logs that and returns normally.
  broadcastKdsTicket({ ...ticket('b', 'A-4'), items: [() => {}] as never })
  expect(error).toHaveBeenCalledWith('[KDS Relay] Failed to broadcast:', expect.anything())
})
