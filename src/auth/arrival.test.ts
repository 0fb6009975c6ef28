import { afterEach, expect, it, vi } from 'vitest'
import { SESSION_KEY } from '@/core/backendClient'
import { arrivingClient, letIn } from './arrival'

const HOUR_S = 3600
const now = () => Math.round(Date.now() / 1000)

/** Answers as the backend does, by a clock of its own. */
function backendWhoseClockIs(aheadS: number) {
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const renewals = vi.fn()
  vi.stubGlobal('fetch', async (input: string) => {
    const user = { id: 'lerato', email: 'lerato@example.co.za' }
    if (input.includes('/user')) return Response.json(user)
    if (input.includes('refresh_token')) renewals()
    const expires_at = now() + aheadS + HOUR_S
    return Response.json({
      access_token: `${part({ alg: 'HS256' })}.${part({ sub: user.id, exp: expires_at })}.${part({})}`,
      token_type: 'bearer',
      expires_in: HOUR_S,
      expires_at,
      refresh_token: 'next',
      user,
    })
  })
  return renewals
}

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

// Else one that is fast renews every new token at once, for ever, and a slow one goes on with a token that has run out.
it.each([
  ['right', 0, 0],
  ['two hours slow', 2 * HOUR_S, 1],
  ['two hours fast', -2 * HOUR_S, 1],
])('renews a session when it ends, on a device whose clock is %s', async (_, aheadS, expected) => {
  const renewals = backendWhoseClockIs(aheadS)
  await arrivingClient().auth.signInWithPassword({ email: 'lerato@example.co.za', password: 'x' })
  await letIn()
  const { expires_at } = JSON.parse(localStorage.getItem(SESSION_KEY)!)
  expect(Math.abs(expires_at - now() - HOUR_S)).toBeLessThan(HOUR_S / 10)
  expect(renewals).toHaveBeenCalledTimes(expected)
})
