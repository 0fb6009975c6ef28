/*
 * Checks that replies which saved nothing are reported as errors, and that the countdown words its
 * label correctly. The requests run against a stubbed fetch, which is put back after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { linkCountdown, remoteCountRequest } from './remoteCount'

afterEach(() => vi.unstubAllGlobals())

const json = (body: object, status = 200) => new Response(JSON.stringify(body), { status })

// Answers are functions, so a Response is made when fetch is called, and one case can throw
// instead.
it.each([
  // A refusal, and the sign-in page of a guest network: neither has saved anything.
  ['a refusal with status 200', () => json({ ok: false, error: 'This PIN is not right.' }), /PIN/],
  ['the page of a guest network', () => new Response('<h1>Welcome</h1>'), /No connection/],
  ['a refusal', () => json({ ok: false, error: 'This count is closed.' }, 409), /closed/],
  ['a server in trouble', () => new Response('<h1>Bad gateway</h1>', { status: 502 }), /502/],
  [
    'no network',
    () => {
      throw new TypeError('Failed to fetch')
    },
    /No connection/,
  ],
])('takes %s for no success', async (_, answer, words) => {
  // Being async, the stub turns a throw into a rejected promise, as the real fetch does.
  vi.stubGlobal('fetch', async () => answer())
  await expect(remoteCountRequest({ action: 'save' })).rejects.toThrow(words)
})

it('says how long a link still works', () => {
  // With now at 0, the number is simply the minutes left.
  const minutes = (number: number) => linkCountdown(new Date(number * 60_000).toISOString(), 0)
  expect([undefined, 'soon'].map((text) => linkCountdown(text, 0))).toEqual([null, null])
  // 3070 minutes are two days and 190 minutes; the odd ten are dropped.
  expect(minutes(2 * 1440 + 190)).toMatchObject({ label: '2d 3h left', isUrgent: false })
  expect(minutes(90)).toMatchObject({ label: '1h 30m left', isUrgent: false })
  // 59.1 minutes are 3546 seconds, just below the hour where urgency begins.
  expect(minutes(59.1)).toMatchObject({ label: '59m 06s left', isUrgent: true, isExpired: false })
  expect(minutes(0)).toMatchObject({ label: 'Link expired', isExpired: true })
})
