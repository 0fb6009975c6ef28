/*
 * Checks where Pay leads from a given cart: to a dialog, or to a message when something is
 * missing. Each case fills a fresh till, calls `requestPayment` once and compares the open dialogs
 * and the error texts.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { saveTerminalSettings } from '@/device/settings/terminalSettings'
import { testTill } from '../till/testTill'
import type { DialogName } from '../till/till'
import { requestPayment } from './requestPayment'

const toasts: string[] = []
vi.mock('@/ui/layers/toast', () => ({ notify: { error: (text: string) => void toasts.push(text) } }))

beforeEach(() => {
  localStorage.clear()
  toasts.length = 0
})

const PATRON = { id: 'patron', name: 'Lerato Mokoena' }
const PHONE = { productId: 'phone', name: 'Phone', price: 4999, trackingMode: 'serial' }

// Each row holds the lines, the client, whether this till demands one, the dialog expected and the
// errors expected. A tracked phone needs a client even where the till demands none, and the client
// is asked for before the unit is picked.
it.each<[string, object[], object | null, boolean, DialogName | null, string[]]>([
  ['an empty cart', [], null, false, null, ['Cart is empty']],
  ['goods', [{ productId: 'cola', name: 'Cola', price: 14.5 }], null, false, 'payment', []],
  [
    'goods without the client that this till wants',
    [{ productId: 'cola', name: 'Cola', price: 14.5 }],
    null,
    true,
    'patronLookup',
    ['Client required'],
  ],
  ['a phone without a client', [PHONE], null, false, 'patronLookup', ['Client required for tracked items']],
  [
    'a picked phone without a client',
    [{ ...PHONE, selectedUnitIds: ['unit'] }],
    null,
    false,
    'patronLookup',
    ['Client required for tracked items'],
  ],
  ['a phone that was not picked', [PHONE], PATRON, false, 'serialPicker', []],
  ['a phone that was', [{ ...PHONE, selectedUnitIds: ['unit'] }], PATRON, true, 'payment', []],
])('leads from %s to what comes next', (_, lines, patron, requireClient, dialog, said) => {
  saveTerminalSettings({ requireClient })
  const till = testTill()
  for (const line of lines) till.cart.addToCart(line as never)
  till.change('sale', { selectedPatron: patron as never })
  requestPayment(till)
  // Compares all open dialogs, so a second one beside the expected one would fail the case too.
  expect(Object.keys(till.read().dialogs)).toEqual(dialog ? [dialog] : [])
  expect(toasts).toEqual(said)
})
