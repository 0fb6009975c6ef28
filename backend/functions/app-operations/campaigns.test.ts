/*
 * Runs campaigns and community posts through the backend as an owner would, against a real
 * database. One backend serves the whole file, while each test gets its own tenant with marketing
 * messages switched on. Time is not waited for: a campaign is saved for the near future, moved
 * into the past by SQL and then sent by calling the database function that the timed job names.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../../testing'
import { TIMED_JOBS } from '../../timedJobs'

let backend: Backend
let tenant: Tenant
let owner: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  owner = await clientFor(backend, tenant.people.customer_admin)
  await switchPush(true)
})

/**
 * Goes to the database directly, for what the tests must set up or look at without passing through
 * an action.
 */
const rows = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows

/**
 * An upsert, because a new tenant may have no settings row yet and the tests switch the same
 * tenant off and on again.
 */
const switchPush = (isOn: boolean) =>
  rows(
    `insert into customer_app_settings (customer_id, marketing_push_enabled) values ($1, $2)
     on conflict (customer_id) do update set marketing_push_enabled = excluded.marketing_push_enabled`,
    tenant.id,
    isOn,
  )

/**
 * Hands back the answer's data even for a refusal, which the tests recognise by `ok: false`.
 */
const ask = async (action: string, fields: object) => {
  const body = { action, customerId: tenant.id, ...fields }
  return (await owner.functions.invoke('app-operations', { body })).data
}

/**
 * Adds a consent row instead of changing an earlier one, so a member who withdraws has two, and
 * the tests count on the later one to hold.
 */
const say = (patron: string, isGiven: boolean) =>
  rows(
    `insert into internal.member_consents (patron_id, kind, is_given, version, source)
     values ($1, 'marketing', $2, '1', 'app')`,
    patron,
    isGiven,
  )

/** A member with his app on one phone, who has agreed to hear of offers. */
async function newMember(token: string): Promise<string> {
  // One statement makes the member, his app profile and his device, each step taking the id that
  // the one before returned. The token also serves as his name and phone number, so it must differ
  // between members.
  const [member] = await rows(
    `with member as (insert into patrons (customer_id, name, phone_number) values ($1, $2, $2) returning id),
       profile as (insert into patron_app_profiles (customer_id, patron_id) select $1, id from member returning id),
       device as (insert into internal.app_devices (profile_id, token) select id, $2 from profile)
     select id from member`,
    tenant.id,
    token,
  )
  await say(member!.id as string, true)
  return member!.id as string
}

/**
 * The time lies a minute ahead because saving refuses one that has passed. Each call makes a new
 * id, so a test that repeats a save has to keep the object.
 */
const newCampaign = () => ({
  id: randomUUID(),
  ...{ title: 'Friday', body: 'Two for one', cohort: 'all', tiers: [], postId: null },
  scheduledAt: new Date(Date.now() + 60_000).toISOString(),
})
/**
 * Moves the time back behind the action's check, so that the campaign is due at once.
 */
const isDue = (id: string) =>
  rows(`update internal.push_campaigns set scheduled_at = now() - interval '1 minute' where id = $1`, id)
const send = () => rows('select internal.send_due_campaign() as done')
/**
 * Asks for given tokens alone, since the outbox also holds what other tests in this file have
 * sent. The tokens carry the tenant's id for the same reason.
 */
const messagesTo = async (...tokens: string[]) =>
  (
    await rows(`select recipient from internal.outbox where kind = 'push' and recipient = any ($1)`, tokens)
  ).map(({ recipient }) => recipient)

// Both members agree when the campaign is saved, so the audience is 2. Ben withdraws before it is
// sent, which leaves Anna: the audience is worked out again at sending, and `targeted_count` is 1.
it('writes once to who agrees at the moment of sending', async () => {
  const [anna, ben] = [`anna-${tenant.id}`, `ben-${tenant.id}`]
  await newMember(anna)
  const fickle = await newMember(ben)
  const campaign = newCampaign()
  expect(await ask('campaign_save', { campaign })).toMatchObject({
    audience: { patrons: 2, devices: 2, suppressed: 0 },
  })
  // Pressed again after a lost answer.
  await ask('campaign_save', { campaign })
  await say(fickle, false)
  await isDue(campaign.id)
  await send()
  // The second run must find nothing left to do; otherwise Anna would stand in the outbox twice.
  await send()
  expect(await messagesTo(anna, ben)).toEqual([anna])
  expect(await ask('campaign_list', {})).toMatchObject({
    campaigns: [{ status: 'sent', targeted_count: 1, sent_count: 1 }],
  })
  // A sent campaign can no longer be cancelled. The line after it checks that the function called
  // here by hand is also on the timetable, once a minute.
  expect(await ask('campaign_cancel', { campaignId: campaign.id })).toMatchObject({ ok: false })
  expect(TIMED_JOBS).toContainEqual({ procedure: 'internal.send_due_campaign', everyMinutes: 1 })
})

// In the first case the sender runs while messages are off; in the second it first runs after they
// are on again. Either way the campaign must end as missed and not go out late.
it.each(['when it was due', 'before the backend looked again'])(
  'sends nothing that was due while messages were off, though they are on %s later',
  async (when) => {
    const token = `${when}-${tenant.id}`
    await newMember(token)
    await switchPush(false)
    const campaign = newCampaign()
    await ask('campaign_save', { campaign })
    await isDue(campaign.id)
    if (when === 'when it was due') await send()
    await switchPush(true)
    await send()
    expect(await messagesTo(token)).toEqual([])
    expect(await ask('campaign_list', {})).toMatchObject({ campaigns: [{ status: 'missed' }] })
  },
)

it('shows members a post in its time alone, while their feed is on', async () => {
  const post = { id: randomUUID(), title: 'New store', body: 'Come and see', status: 'published' }
  const none = { imageUrl: null, ctaLabel: null, ctaUrl: null, publishAt: null, expiresAt: null }
  // Saves the same post id each time, so the list holds one post and `posts[0]` is the one just
  // changed.
  const isLive = async (more: object) => {
    expect(await ask('community_save', { post: { ...post, ...none, ...more } })).toMatchObject({ ok: true })
    return (await ask('community_list', {})).posts[0].isLive
  }
  // Published but not live, because the tenant's feed has not been switched on yet.
  expect(await isLive({})).toBe(false)
  await ask('save_wallet_capabilities', { patch: { community_enabled: true } })
  expect(await isLive({})).toBe(true)
  // A scheduled post goes live by its time alone; no job has to change its status first. A
  // published one with a time in 2099 waits just the same.
  expect(await isLive({ status: 'scheduled', publishAt: '2020-01-01T08:00:00Z' })).toBe(true)
  expect(await isLive({ status: 'scheduled', publishAt: '2099-01-01T08:00:00Z' })).toBe(false)
  expect(await isLive({ publishAt: '2099-01-01T08:00:00Z' })).toBe(false)
  expect(await isLive({ expiresAt: '2020-01-01T08:00:00Z' })).toBe(false)
  expect(await isLive({ status: 'draft' })).toBe(false)
  // A link that is not https and a scheduled post without a time are both turned down.
  for (const wrong of [{ ctaUrl: 'javascript:alert(1)' }, { status: 'scheduled' }]) {
    expect(await ask('community_save', { post: { ...post, ...none, ...wrong } })).toMatchObject({ ok: false })
  }
})
