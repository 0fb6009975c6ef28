import { afterEach, expect, test, vi } from 'vitest'
import { askShop, type ShopCall, shopAddress, shopWith } from './shop'

const found = vi.hoisted(() => ({ address: '', family: 4 }))
vi.mock('node:dns/promises', () => ({ lookup: async () => [found] }))
afterEach(() => vi.unstubAllGlobals())

const noSetting = () => undefined

test.each([
  ['https://shop.example.co.za/', 'https://shop.example.co.za'],
  [' https://example.co.za/winkel/?utm=1 ', 'https://example.co.za/winkel'],
  ['http://shop.example.co.za', null],
  ['https://key:secret@shop.example.co.za', null],
  ['https://192.168.1.20', null],
  ['https://2130706433', null],
  ['https://[::1]', null],
  ['shop.example.co.za', null],
])('sends keys to a public address alone: %s', (typed, address) => {
  const read = () => shopAddress(typed, noSetting)
  if (address) expect(read()).toBe(address)
  else expect(read).toThrow(/store URL/i)
})

test.each([
  ['10.0.0.7', 4, true],
  ['fd12::7', 6, true],
  ['102.65.1.9', 4, false],
])('asks no public name that leads to %s', async (address, family, isInside) => {
  Object.assign(found, { address, family })
  const fetched = vi.fn(async () => Response.json([]))
  vi.stubGlobal('fetch', fetched)
  const shop = shopWith('https://shop.example.co.za', { consumerKey: 'k', consumerSecret: 's' }, noSetting)
  const calls: ShopCall[] = []
  const asked = askShop(shop, calls, 'orders.list', 'orders')
  if (isInside) await expect(asked).rejects.toThrow('private address')
  else await asked
  expect(fetched).toHaveBeenCalledTimes(isInside ? 0 : 1)
  expect(calls).toHaveLength(1)
})
