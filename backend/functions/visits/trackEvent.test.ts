/*
 * Sends event reports over HTTP to a test backend and reads the stored rows back from the
 * database. All cases share one backend and one table, so they find their rows by `visitor_id`.
 * The flood has to stay last: it uses up the minute's allowance for whatever reports after it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, startTestBackend } from '../../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

/** As a page does that is being closed: without a key, and as plain text, which needs no leave from another server. */
async function report(event: object, headers: Record<string, string> = {}) {
  const response = await fetch(`${backend.url}/functions/v1/track-event`, {
    method: 'POST',
    headers: { 'content-type': 'text/plain;charset=UTF-8', ...headers },
    body: JSON.stringify(event),
  })
  // The status is not looked at, so a refusal comes back as its body too.
  return response.json()
}

const PHONE =
  'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0 Mobile Safari/537.36'
/**
 * Holds "Mac OS X" as well, so it shows that iOS is tried before macOS.
 */
const IPAD = 'Mozilla/5.0 (iPad; CPU OS 17_5 like Mac OS X) AppleWebKit/605.1 Version/17.5 Safari/604.1'
/**
 * Names Chrome and Safari too; Edge must win because its mark comes first.
 */
const EDGE =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0 Safari/537.36 Edg/126.0'

// The expected system doubles as `visitor_id`. It differs in each case, so the query finds just
// the one row.
it.each([
  [PHONE, { device_type: 'mobile', browser: 'Chrome', os: 'Android' }],
  [IPAD, { device_type: 'tablet', browser: 'Safari', os: 'iOS' }],
  [EDGE, { device_type: 'desktop', browser: 'Edge', os: 'Windows' }],
])('adds to a visit what the request tells: %s', async (agent, expected) => {
  const visit = {
    event_name: 'pageview',
    visitor_id: expected.os,
    path: '/auth?utm_source=x',
    full_url: 'https://till.example/auth?utm_source=x',
    referrer: 'https://www.google.co.za/',
    utm_source: 'x',
  }
  const place = { 'cf-ipcountry': 'ZA', 'cf-ipcity': 'Cape Town' }
  expect(await report(visit, { 'user-agent': agent, ...place })).toEqual({ ok: true })
  const { rows } = await backend.context.db.query('select * from analytics_events where visitor_id = $1', [
    expected.os,
  ])
  expect(rows).toMatchObject([
    { ...visit, ...expected, referrer_host: 'www.google.co.za', country: 'ZA', city: 'Cape Town' },
  ])
})

// 3e9 ms is capped at 2,147,483,647, and the path of 5,001 characters is cut to 2,000. Referrer
// and page share a host, and "XX" is no country, so both columns stay null.
it('takes what is too long for its column, and names no source for who comes from the site itself', async () => {
  const page = 'https://till.example/auth'
  const visit = { event_name: 'page_duration', visitor_id: 'long', full_url: page, referrer: page }
  await report({ ...visit, duration_ms: 3e9, path: `/${'x'.repeat(5_000)}` }, { 'cf-ipcountry': 'XX' })
  const { rows } = await backend.context.db.query(
    `select duration_ms, length(path) as length, referrer_host, country from analytics_events where visitor_id = 'long'`,
  )
  expect(rows).toEqual([{ duration_ms: 2 ** 31 - 1, length: 2_000, referrer_host: null, country: null }])
})

// The limit looks at the 2,500th newest event. These 2,500 rows put it within the last minute, so
// the next report is refused.
it('stops storing when events flood in', async () => {
  await backend.context.db.query(
    `insert into analytics_events (event_name) select 'flood' from generate_series(1, 2500)`,
  )
  expect(await report({ event_name: 'pageview' })).toMatchObject({ ok: false, error: 'Too many events.' })
})
