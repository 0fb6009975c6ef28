import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { countLongWindows } from '../../../backend/visitCounts'
import { saveTrackingSettings, trackingSettingsQuery } from './trackingSettings'
import { type VisitFigures, visitsQuery } from './visits'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
core.backendClient = operator
afterAll(() => backend.close())
beforeEach(() => db.exec('truncate analytics_events, internal.visit_counts'))

const seen = (visitor: string, hours: number, more: object = {}) =>
  insert(db, 'analytics_events', {
    event_name: 'pageview',
    visitor_id: visitor,
    session_id: `${visitor} ${hours}`,
    created_at: new Date(Date.now() - hours * 3_600_000).toISOString(),
    ...more,
  })

const figuresOf = async (days: number) =>
  (await operator.rpc('visit_figures', { _days: days }).throwOnError()).data as unknown as VisitFigures | null

it('counts all visits of a week, however many there were', async () => {
  await db.exec(`
    insert into analytics_events (event_name, visitor_id, session_id, path, created_at)
    select 'pageview', 'v' || number % 300, 's' || number % 500, '/p' || number % 12, now() - number * interval '25 seconds'
    from generate_series(0, 19999) number`)
  await seen('earlier', 8 * 24)
  await seen('buyer', 1, { event_name: 'Purchase', utm_source: 'Facebook', path: '/paid' })
  await seen('v1', 1, { event_name: 'page_duration', session_id: 's1', fbclid: 'x', utm_source: 'mail' })
  const week = await figuresOf(7)
  expect(week).toMatchObject({
    pageviews: 20_000,
    visitors: 301,
    sessions: 501,
    facebook_ads: 2,
    conversions: 1,
  })
  expect(week!.days.reduce((sum, { views }) => sum + views, 0)).toBe(20_000)
  expect(Math.max(...week!.days.map(({ visitors }) => visitors))).toBe(300)
  expect(week!.lists.pages).toHaveLength(10)
  expect(week!.lists.pages).not.toContainEqual(expect.objectContaining({ name: '/paid' }))
  expect(week!.lists.sources).toEqual([{ name: 'direct', value: 20_000 }])
  expect(week!.lists.campaigns).toEqual([{ name: '(none)', value: 20_002 }])
})

it.each([
  [{ utm_source: 'Facebook', fbclid: 'x' }, 'Facebook'],
  [{ utm_source: '', fbclid: 'x', gclid: 'y' }, 'facebook (ad)'],
  [{ gclid: 'y', referrer_host: 'www.google.com' }, 'google (ad)'],
  [{ referrer_host: 'www.google.co.za' }, 'google (organic)'],
  [{ referrer_host: 'l.instagram.com' }, 'facebook'],
  [{ referrer_host: 't.co' }, 'twitter/x'],
  [{ referrer_host: 'x.com' }, 'twitter/x'],
  [{ referrer_host: 'www.reddit.com' }, 'www.reddit.com'],
  [{ referrer_host: 'netflix.com' }, 'netflix.com'],
  [{ referrer_host: 'climbing.com' }, 'climbing.com'],
  [{}, 'direct'],
])('says of a visit with %o that it came from %s', async (told, source) => {
  await seen('guest', 1, told)
  expect((await figuresOf(1))!.lists.sources).toEqual([{ name: source, value: 1 }])
})

it('lists the newer of two equal names first', async () => {
  await seen('a', 3, { browser: 'Firefox' })
  await seen('a', 2, { browser: 'Chrome' })
  await seen('a', 1, {})
  expect((await figuresOf(1))!.lists.browsers?.map(({ name }) => name)).toEqual([
    '(none)',
    'Chrome',
    'Firefox',
  ])
})

it('counts long windows up to now, and those of a busy site once a night', async () => {
  await seen('a', 40 * 24)
  await countLongWindows(db)
  await seen('b', 1)
  expect((await figuresOf(30))?.visitors).toBe(1)
  expect((await figuresOf(90))?.visitors).toBe(2)

  await db.exec(`
    truncate internal.visit_counts;
    insert into analytics_events (event_name, visitor_id, created_at)
    select 'pageview', 'b', now() - interval '1 hour' from generate_series(1, 100000)`)
  expect(await figuresOf(90)).toBeNull()
  await countLongWindows(db)
  expect(await visitsQuery(90).queryFn!({} as never)).toMatchObject({ visitors: 2, nightly: true })

  await seen('c', 1)
  await countLongWindows(db)
  expect((await figuresOf(30))?.visitors).toBe(1)
  await db.exec(`
    update internal.visit_counts set figures = jsonb_set(figures, '{counted_at}', to_jsonb(now() - interval '1 day'))`)
  await countLongWindows(db)
  expect((await figuresOf(30))?.visitors).toBe(2)
})

it('keeps one row of tracking settings for the site, which operators alone write', async () => {
  await db.exec('delete from analytics_settings')
  const read = () => trackingSettingsQuery.queryFn!({} as never)
  const values = {
    meta_pixel_id: '123456789012345',
    meta_capi_enabled: false,
    ga4_measurement_id: null,
  }
  const change = { id: crypto.randomUUID(), isNew: true, changes: values, seen: {} }
  await saveTrackingSettings(change)
  await saveTrackingSettings(change)
  expect(await read()).toMatchObject({ id: change.id, tenant_id: null, ...values })
  // Made by a page that had read no row, while another operator made one.
  await expect(saveTrackingSettings({ ...change, id: crypto.randomUUID() })).rejects.toMatchObject({
    code: '23505',
  })

  core.backendClient = await clientFor(backend, (await newTenant(backend)).people.customer_admin)
  const stolen = { id: change.id, isNew: false, changes: { meta_pixel_id: '9' }, seen: {} }
  await expect(saveTrackingSettings(stolen)).rejects.toThrow()
  expect((await read())?.meta_pixel_id).toBe('123456789012345')
  core.backendClient = operator
})
