import { BACKEND_ANON_KEY, BACKEND_URL } from '@/core/backendAddress'

/** Visitors wait for whatever their page loads, so it asks without the client library. They have no account here. */
async function ask<Reply>(path: string, options: RequestInit = {}): Promise<Reply> {
  const response = await fetch(BACKEND_URL + path, {
    ...options,
    headers: {
      apikey: BACKEND_ANON_KEY,
      Authorization: `Bearer ${BACKEND_ANON_KEY}`,
      'Content-Type': 'application/json',
    },
  })
  if (!response.ok) throw new Error(`${path} answered with ${response.status}`)
  return response.json()
}

/** Rows that anybody may read: `readPublicRows('subscription_plans', 'is_active=eq.true&order=sort_order')`. */
export const readPublicRows = <Row>(table: string, query: string): Promise<Row[]> =>
  ask(`/rest/v1/${table}?${query}`)

/** The server understood, and doesn't do it. Its message is written for people. */
export class PublicRefusal extends Error {}

export async function callPublicFunction<Reply>(name: string, body: object): Promise<Reply> {
  const reply = await ask<Reply & { ok?: boolean; error?: string }>(`/functions/v1/${name}`, {
    method: 'POST',
    body: JSON.stringify(body),
  })
  // It says no with status 200.
  if (reply.ok === false) throw new PublicRefusal(reply.error)
  return reply
}
