import type { Context } from 'hono'
import { afterEach, expect, it, vi } from 'vitest'
import { addressOf } from './address'

afterEach(() => vi.unstubAllEnvs())

it.each([
  ['a guest behind the proxy of this machine', '::ffff:127.0.0.1', '102.65.1.9', '102.65.1.9'],
  ['what a guest claims before the proxy adds the truth', '127.0.0.1', '10.0.0.1, 102.65.1.9', '102.65.1.9'],
  ['a stranger who claims to be somebody else', '102.65.1.9', '41.0.0.1', '102.65.1.9'],
  ['a guest behind the proxy that is named', '10.0.0.2', '102.65.1.9', '102.65.1.9'],
  ['no address', '::1', 'unknown', '::1'],
  ['a till without a proxy', '192.168.1.20', undefined, '192.168.1.20'],
])('knows %s', (_, remoteAddress, forwarded, address) => {
  vi.stubEnv('TILLORA_PROXY', '10.0.0.2')
  const request = { env: { incoming: { socket: { remoteAddress } } }, req: { header: () => forwarded } }
  expect(addressOf(request as unknown as Context)).toBe(address)
})
