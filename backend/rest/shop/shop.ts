import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import ws from 'ws'
import { type RestServer, serveSchema } from '../serve'

// The client's types come from a generated schema, which the shop doesn't have.
// biome-ignore lint/suspicious/noExplicitAny: see above
export type Client = SupabaseClient<any>

export interface Shop {
  server: RestServer
  /** Passes every row rule. */
  all: Client
  /** Thandi, signed in. */
  person: Client
  stranger: Client
  clientWith(token: string): Client
}

/** The shop of this folder behind the real client library; for the tests of one file. */
export function openShop(): Shop {
  const shop = {} as Shop
  beforeAll(async () => {
    const server = await serveSchema(import.meta.dirname, 0)
    const clientWith = (token: string): Client =>
      createClient(server.url, token, {
        auth: { persistSession: false, autoRefreshToken: false },
        realtime: { transport: ws as never },
      })
    const clientFor = async (claims: Record<string, unknown>) => clientWith(await server.token(claims))
    Object.assign(shop, {
      server,
      clientWith,
      all: await clientFor({ role: 'service_role' }),
      person: await clientFor({ role: 'authenticated', person: 1 }),
      stranger: await clientFor({ role: 'anon' }),
    })
  })
  afterAll(() => shop.server?.close())
  return shop
}

type Reply = PromiseLike<{ data: unknown; error: unknown; status: number; count?: number | null }>

/** What a case shows, its request, and the data that must come back. */
export type Answered = [name: string, ask: () => Reply, data: unknown]

export function answers(cases: Answered[]): void {
  it.each(cases)('%s', async (_, ask, expected) => {
    const { data, error } = await ask()
    expect(error).toBeNull()
    expect(data).toEqual(expected)
  })
}

/** What a case shows, its request, the status, and fields of the error. */
export type Refused = [name: string, ask: () => Reply, status: number, error: Record<string, unknown>]

export function refuses(cases: Refused[]): void {
  it.each(cases)('%s', async (_, ask, expectedStatus, expected) => {
    const { error, status } = await ask()
    expect(error).toMatchObject(expected)
    expect(status).toBe(expectedStatus)
  })
}
