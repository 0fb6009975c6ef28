import { isIP } from 'node:net'
import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'

const plain = (address: string) => address.replace(/^::ffff:/, '')
const isOwnMachine = (address: string) => /^127\.|^::1$/.test(address)

/**
 * The network address that a request came from. What a header claims could be anyone's, but for the last entry that the site's
 * own proxy writes, which carries its HTTPS: it runs on this machine, or is named in `TILLORA_PROXY`. By the proxy's address
 * all guests would be one, and whoever fails to sign in often enough would shut out all shops.
 */
export function addressOf(c: Context): string {
  const from = plain((c.env as Partial<HttpBindings>).incoming?.socket.remoteAddress ?? 'unknown')
  if (!isOwnMachine(from) && from !== process.env.TILLORA_PROXY) return from
  const guest = c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim() ?? ''
  return isIP(guest) ? plain(guest) : from
}
