import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'

/** The network address that a request came from; what a header claims could be anyone's. */
export function addressOf(c: Context): string {
  return (c.env as Partial<HttpBindings>).incoming?.socket.remoteAddress ?? 'unknown'
}
