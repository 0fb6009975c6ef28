/*
 * Plays Cloudflare with a small HTTP server and runs the cloudflare-sync function and
 * openEndedBlocks against it. The server keeps its rules in the shared variable `rules`, which the
 * tests both fill and inspect, so a rule left by the first test is still there in the second. The
 * function finds the server through environment variables that connect() sets and that are taken
 * away after each test. A test that does not call connect() therefore sees a backend without a
 * token.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { insert } from '../../schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../testing'
import { openEndedBlocks } from './openEndedBlocks'

const backend = await startTestBackend()
const { db } = backend.context
const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))

interface Rule {
  id: string
  notes: string
  configuration: { target: string; value: string }
}

/** Keeps the rules as the provider does, two a page, and refuses addresses of private networks. */
let rules: Rule[] = []
/**
 * Counts on and is never set back, so the id of a deleted rule is not given out again.
 */
let made = 0
const provider = createServer(async (request, response) => {
  let text = ''
  for await (const part of request) text += part
  const url = new URL(request.url!, 'http://x')
  const say = (status: number, body: object) => {
    response.statusCode = status
    response.end(JSON.stringify(body))
  }
  const refuse = (status: number, message: string) =>
    say(status, { success: false, errors: [{ message }], result: null })
  if (request.headers.authorization !== 'Bearer key') return refuse(403, 'Invalid token')
  // Whole paths are compared first. What no branch takes, such as the listing of rules, falls
  // through to the pages at the end.
  if (url.pathname === '/zones/z1')
    return say(200, { success: true, errors: [], result: { name: 'tillora.test' } })
  if (url.pathname === '/graphql') {
    const sum = { requests: 10, cachedRequests: 4, threats: 1, bytes: 1536 }
    // Two equal hours, so the figures expected later are doubled: 20 requests, 8 from the cache, 2
    // threats and 3072 bytes.
    const groups = [{ sum }, { sum }]
    return say(200, { data: { viewer: { zones: [{ httpRequests1hGroups: groups }] } }, errors: null })
  }
  if (url.pathname === '/accounts/a1/challenges/widgets') {
    const result = [{ name: '', sitekey: '0x4', domains: ['tillora.test'], mode: 'managed' }]
    return say(200, { success: true, errors: [], result })
  }
  if (request.method === 'DELETE') {
    rules = rules.filter(({ id }) => !url.pathname.endsWith(`/${id}`))
    return say(200, { success: true, errors: [], result: {} })
  }
  if (request.method === 'POST') {
    const rule = JSON.parse(text)
    if (rule.configuration.value.startsWith('10.')) return refuse(400, 'private address')
    rules.push({ ...rule, id: `r${++made}` })
    return say(200, { success: true, errors: [], result: rules.at(-1) })
  }
  const page = Number(url.searchParams.get('page'))
  // With three rules, page 1 holds the first two, page 2 the third, and total_pages is 2. Somebody
  // who reads just the first page would miss a rule.
  const result = rules.slice((page - 1) * 2, page * 2)
  say(200, { success: true, errors: [], result, result_info: { total_pages: Math.ceil(rules.length / 2) } })
})
// Port 0 lets the system choose a free one, which is known only once the server listens. The
// settings below read it, so they have to come after this.
await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve))
const settings: Record<string, string> = {
  CLOUDFLARE_API_URL: `http://127.0.0.1:${(provider.address() as AddressInfo).port}`,
  CLOUDFLARE_API_TOKEN: 'key',
  CLOUDFLARE_ZONE_ID: 'z1',
  CLOUDFLARE_ACCOUNT_ID: 'a1',
}
const connect = () => {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value)
}
afterEach(() => vi.unstubAllEnvs())
afterAll(async () => {
  // Ends connections that clients still hold open, which close() could otherwise wait for.
  provider.closeAllConnections()
  provider.close()
  await backend.close()
})

const ask = async (action: string) =>
  (await operator.functions.invoke('cloudflare-sync', { body: { action } })).data
const closed = () => rules.map(({ configuration }) => configuration.value).sort()

it('closes the firewall to who is blocked, never to a shop, and opens it when a block has ended', async () => {
  connect()
  await db.exec('truncate blocked_ips')
  // A rule that somebody made himself. It has no row in blocked_ips and must outlast both the
  // syncing and the opening.
  rules = [{ id: 'own', notes: 'By hand', configuration: { target: 'ip', value: '192.0.2.1' } }]
  const block = (ip_address: string, more = {}) => insert(db, 'blocked_ips', { ip_address, ...more })
  await block('203.0.113.1')
  // An IPv4 address in its IPv6 form; the rule is expected to be for plain 203.0.113.2.
  await block('::ffff:203.0.113.2', { auto_blocked: true })
  await block('2001:db8:0::7')
  // An automatic block from 16 minutes ago has ended by now, so it counts neither as closed nor in
  // the total.
  await block('203.0.113.4', {
    auto_blocked: true,
    blocked_at: new Date(Date.now() - 16 * 60_000).toISOString(),
  })
  await block('203.0.113.5')
  await db.exec(`select internal.note_address('::ffff:203.0.113.5')`)
  // The operator himself is somebody who uses it.
  expect(await ask('verify')).toEqual({ success: true, zone_name: 'tillora.test' })
  // The operator's calls have noted his own address, and it is the one outside 203.* here.
  // Blocking it checks that he is not shut out himself.
  const { rows } = await db.query<{ address: string }>(
    `select address from internal.used_addresses where address not like '203.%'`,
  )
  await block(rows[0]!.address)

  expect(await ask('sync_blocked_ips')).toEqual({ success: true, synced: 3, total: 5, spared: 2 })
  expect(closed()).toEqual(['192.0.2.1', '2001:db8:0::7', '203.0.113.1', '203.0.113.2'])
  // A second run finds its rules in place and adds none.
  expect(await ask('sync_blocked_ips')).toMatchObject({ synced: 0 })

  // Blocks end in two ways: one is switched off by hand, and the automatic ones run out with age.
  // The IPv6 block is neither, so it stays closed below.
  await db.exec(`update blocked_ips set is_active = false where ip_address = '203.0.113.1';
    update blocked_ips set blocked_at = now() - interval '1 hour' where auto_blocked`)
  await openEndedBlocks(db, (name) => settings[name])
  expect(closed()).toEqual(['192.0.2.1', '2001:db8:0::7'])

  // The provider refuses this private address. The other one must be closed all the same, and the
  // message has to say which failed.
  await block('10.0.0.1')
  await block('203.0.113.9')
  expect(await ask('sync_blocked_ips')).toMatchObject({
    success: false,
    error: expect.stringContaining('1 addresses were closed, and 1 not. 10.0.0.1'),
  })
  expect(closed()).toContain('203.0.113.9')
})

it('tells what comes through, and says why it knows nothing', async () => {
  // connect() has not been called yet, so there is no token and the reply must name the setting.
  expect(await ask('verify')).toMatchObject({
    success: false,
    error: expect.stringContaining('CLOUDFLARE_API_TOKEN'),
  })
  connect()
  expect(await ask('get_analytics')).toMatchObject({
    analytics: {
      total_requests: 20,
      cached_requests: 8,
      threats_blocked: 2,
      bandwidth_total: 3072,
      waf_rules_count: rules.length,
    },
  })
  // Adds three checks for now and five passed ones from two days ago. The day then has 3 with 2
  // passed, and the week 8 with 7 passed.
  await db.exec(`select internal.note_bot_check(passed) from unnest(array[true, true, false]) as passed;
    insert into internal.bot_checks values (date_trunc('hour', now()) - interval '2 days', 5, 0)`)
  const checks = await ask('turnstile_analytics')
  expect(checks).toMatchObject({
    stats_24h: { total: 3, passed: 2, failed: 1 },
    stats_7d: { total: 8, passed: 7 },
    widget_count: 1,
  })
  // Checks fall on two days at most, yet the breakdown has seven entries, so days without any are
  // listed too.
  expect(checks.daily_breakdown).toHaveLength(7)
  // A token that the provider does not accept: its own message has to reach the operator instead
  // of the general one.
  vi.stubEnv('CLOUDFLARE_API_TOKEN', 'old')
  expect(await ask('verify')).toMatchObject({ success: false, error: 'Cloudflare refuses: Invalid token' })
})
