/*
 * Scans codes with addByBarcode into a test till and checks what the cashier sees and hears: the
 * toasts, the not-sold sound and the lines in the cart. The alert sounds are mocked, so a sound
 * counts as a call. Toasts are read from the real notify, either through a spy or from its current
 * list.
 */
import { expect, it, vi } from 'vitest'
import { notify } from '@/ui/layers/toast'
import { playNotSoldSound } from '../alertSounds'
import { catalogueRow } from '../grid/testRows'
import { testTill } from '../till/testTill'
import { addByBarcode } from './addByBarcode'

vi.mock('../alertSounds')

it('calls nothing added that a charged sale does not take any more', async () => {
  const success = vi.spyOn(notify, 'success')
  const till = testTill({ catalogue: [catalogueRow('Bread', 16.99, { product: { barcode: '6001' } })] })
  await addByBarcode(till, '6001')
  expect(success).toHaveBeenCalledWith('Added: Bread', expect.anything())
  // The second scan still finds Bread, but the charged cart refuses it: one success toast in
  // total, and the quantity stays 1 instead of 2.
  till.cart.setCharged('wallet')
  await addByBarcode(till, '6001')
  expect(success).toHaveBeenCalledTimes(1)
  expect(till.cart.readCart().lines).toMatchObject([{ quantity: 1 }])
})

it('is heard when it knows no such code: the cashier looks at the goods', async () => {
  await addByBarcode(testTill(), '6009')
  expect(playNotSoldSound).toHaveBeenCalledOnce()
})

it('takes back that a code was unknown with the next that is known', async () => {
  const till = testTill({ catalogue: [catalogueRow('Bread', 16.99, { product: { barcode: '6001' } })] })
  const said = () => notify.getToasts().map((message) => 'title' in message && message.title)
  await addByBarcode(till, '9999')
  expect(said()).toContain('Product not found for barcode: 9999')
  await addByBarcode(till, '6001')
  expect(said()).not.toContain('Product not found for barcode: 9999')
})
