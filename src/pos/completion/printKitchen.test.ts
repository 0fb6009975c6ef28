/*
 * Checks when a kitchen print that went wrong is named to the cashier, with the routing replaced
 * by a result that each case sets.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { kitchenTicket } from '@/sale/kitchenTicket'
import { printKitchenAfterPayment } from './printKitchen'

const route = vi.hoisted(() => ({ result: { printed: 0, skipped: 0, errors: [] as string[] } }))
/**
 * One spy stands for both ways of reporting, so the count holds whichever of them is used.
 */
const reported = vi.hoisted(() => vi.fn())
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({ routeKitchenTicket: async () => route.result }))
vi.mock('@/printing/kitchen/reportPrintIssue', () => ({
  reportPrintIssue: reported,
  reportSlips: reported,
}))
afterEach(() => reported.mockClear())

const ticket = kitchenTicket(
  {
    branchId: 'branch',
    saleId: 'sale',
    orderNumber: 'CPT-OFF-T1001',
    orderType: 'dine-in',
    sentAt: new Date(),
  },
  [{ key: 'pie', productId: 'pie', name: 'Pie', price: 60, basePrice: 60, quantity: 1 }],
)

// The ticket has one item. With `skipped` at 1 no item had a printer, and only being cut off calls
// for a message; with 0 a printer was tried and failed, which is reported even with a line.
it.each([
  ['has no printer, and its screens show the order', false, 1, 0],
  ['has no printer, and its screens are out of reach', true, 1, 1],
  ['has a printer that is broken', false, 0, 1],
])('names an order to the cashier that the kitchen misses: it %s', async (_, isCutOff, skipped, times) => {
  route.result = { printed: 0, skipped, errors: ['Grill: no paper'] }
  await printKitchenAfterPayment(ticket, { offline: true, isCutOff })
  expect(reported).toHaveBeenCalledTimes(times)
})
