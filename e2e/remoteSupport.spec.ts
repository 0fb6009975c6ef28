/*
 * Plays a support agent over realtime channels against a kiosk and a till in the browser. The
 * agent stores a session row, joins the session's channel and then sends a request to the device's
 * own channel; the device answers with page events, verdicts on input or connection signals. That
 * order matters, because a broadcast reaches only those already subscribed. Both tests share one
 * agent and one client, while each session has its own row, whose status and reason tell how it
 * ended.
 */
import { expect, type Locator, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { SEEDED_TERMINALS } from '../backend/seed/terminals'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  type Person,
  startTestBackend,
} from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { readEvents } from '../src/core/support/pageEvents'
import {
  mirrorChannel,
  mirrorRequestChannel,
  type RemoteInputAck,
  SUPPORT_PRESENCE_CHANNEL,
  type SupportSignal,
  screenChannel,
  screenRequestChannel,
  sessionChannelConfig,
} from '../src/core/support/remoteSupport'
import { openTerminal, openTill, RESTAURANT, SHOP } from './support/cashier'

// A screen that nobody has to pick.
const FAKE_SCREEN = [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  '--auto-select-desktop-capture-source=Entire screen',
]
// Capture permissions and the choice of screen are settled by these flags when the browser starts,
// so no native dialog blocks the test.
test.use({ launchOptions: { executablePath: findBrowser(), args: FAKE_SCREEN } })

let backend: Backend
let agent: Person
let client: Client
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
  agent = await newPerson(backend, 'global_admin')
  client = await clientFor(backend, agent)
})
// The client outlives a single test, so its channels are dropped before the next one joins its
// own.
test.afterEach(() => client.removeAllChannels())
test.afterAll(() => backend.close())

const terminalOf = (name: string) => SEEDED_TERMINALS.find(({ username }) => username === name)!

/**
 * Joins a channel and resolves with a function that sends on it. Every broadcast goes to hear,
 * which is attached before subscribing so that nothing early is missed. The promise settles on the
 * first status: SUBSCRIBED lets the caller go on, and anything else fails the test. Tracking an
 * empty object then announces the agent's presence.
 */
async function join(topic: string, hear: (event: string, payload: unknown) => void = () => {}) {
  const channel = client.channel(topic, { config: sessionChannelConfig('agent') })
  channel.on('broadcast', { event: '*' }, ({ event, payload }) => hear(event, payload))
  await new Promise<void>((done, fail) => {
    channel.subscribe((status, error) => (status === 'SUBSCRIBED' ? done() : fail(error)))
  })
  await channel.track({})
  return (event: string, payload: object) => channel.send({ type: 'broadcast', event, payload })
}

/**
 * A request sent before the device listens would be lost, so callers wait here until its key
 * stands among those present.
 */
async function waitUntilListed(deviceKey: string) {
  const presence = client.channel(SUPPORT_PRESENCE_CHANNEL, {
    config: { private: true, presence: { key: 'agent-viewer', enabled: true } },
  })
  presence.subscribe()
  await expect.poll(() => Object.keys(presence.presenceState())).toContain(deviceKey)
}

/**
 * Creates the row that a request refers to by id, so it has to come before the request. Fields in
 * more are spread last and win over the defaults.
 */
async function newSession(device_key: string, more: object = {}): Promise<string> {
  const { data, error } = await client
    .from('support_screen_sessions')
    .insert({ device_key, agent_user_id: agent.id, ...more })
    .select('id')
    .single()
  // The client hands errors back instead of throwing them, and without this the test would fail
  // later and less clearly.
  if (error) throw error
  return data.id
}

/**
 * Gives status and reason as a pair. Both are undefined when no row can be read, so a poll simply
 * tries again.
 */
async function endOf(sessionId: string) {
  const { data } = await client
    .from('support_screen_sessions')
    .select('status, decline_reason')
    .eq('id', sessionId)
    .single()
  return [data?.status, data?.decline_reason]
}

test('an agent helps at a kiosk, and touches neither cards nor the door for staff', async ({ page }) => {
  const { id, username, branchId } = SEEDED_TERMINALS.find(({ kind }) => kind === 'kiosk')!
  // Only there a kiosk takes cards.
  await backend.context.db.query('update branches set is_demo = true where id = $1', [branchId])
  const key = `kiosk:${id}`
  await openTerminal(page, backend.url, username, RESTAURANT)
  await page.getByText('TOUCH TO START').waitFor()

  await waitUntilListed(key)
  const sessionId = await newSession(key, { mode: 'mirror', remote_control_enabled: true })
  const seen: { type: number }[] = []
  const verdicts: RemoteInputAck[] = []
  const read = readEvents((batch) => seen.push(...(batch as typeof seen)))
  // Page events go through one reader kept for the whole session, and verdicts are collected in
  // order of arrival.
  const send = await join(mirrorChannel(sessionId), (event, payload) => {
    if (event === 'events') read(payload)
    if (event === 'input_ack') verdicts.push(payload as RemoteInputAck)
  })
  // Counts the events of type 2, which stand here for complete copies of the page as against
  // changes to it.
  const wholePages = () => seen.filter(({ type }) => type === 2).length
  const request = await join(mirrorRequestChannel(key))
  // The request claims another name, but the banner must show the agent's own, so the name in the
  // message isn't what the kiosk displays.
  await request('request', { sessionId, agentName: 'Somebody else', remoteControl: true })
  await expect(page.getByText(`${agent.fullName} is controlling this screen`)).toBeVisible()
  await expect.poll(wholePages).toBe(1)

  // Clicks as the agent would, by sending a selector instead of touching the page. The path climbs
  // from the element to the root and counts from 1, so a button directly in the body could be
  // ":root>:nth-child(2)>:nth-child(1)". It returns the reason for a refusal, or undefined when
  // the kiosk gives none.
  async function press(target: Locator): Promise<string | undefined> {
    const selector = await target.evaluate((element: Element) => {
      const path: string[] = []
      for (let at: Element | null = element; at?.parentElement; at = at.parentElement) {
        path.unshift(`:nth-child(${[...at.parentElement.children].indexOf(at) + 1})`)
      }
      return `:root>${path.join('>')}`
    })
    // Counted before sending, so that the answer to this click can be told from earlier ones.
    const before = verdicts.length
    await send('input', { kind: 'click', selector, ts: Date.now() })
    await expect.poll(() => verdicts.length).toBe(before + 1)
    return verdicts.at(-1)!.reason
  }
  const button = (name: string | RegExp) => page.getByRole('button', { name }).first()
  for (const name of [/TOUCH TO START/, 'Take Away', /^Continue as Guest/, 'Barista', /^Rooibos tea/]) {
    expect(await press(button(name))).toBeUndefined()
  }
  await press(button(/^Review Order · 1 item/))
  await press(button(/^Continue to Payment/))
  await press(button(/^No thanks/))
  // The agent may lead the order up to payment, but the card button is refused, and the reason
  // names the rule that matched.
  expect(await press(button(/^Pay by Card/))).toBe('selector_blocked:[data-payment-confirm]')
  expect(await press(button('For staff'))).toBe('selector_blocked:[data-remote-block]')
  expect(await press(button('End'))).toBe('selector_blocked:[data-remote-block]')

  // Five taps in the corner, made on the device itself, bring up the PIN pad.
  for (let tap = 0; tap < 5; tap++) await page.mouse.click(10, 10)
  const pad = page.getByRole('dialog')
  await pad.getByLabel('Manager PIN').waitFor()
  // Events from the pad's opening need time to arrive, or they would be counted against the digits
  // below.
  await page.waitForTimeout(500)
  const atPad = seen.length
  for (const digit of '27') await pad.getByRole('button', { name: digit, exact: true }).click()
  await page.waitForTimeout(1000)
  // Not one event may leave while digits are pressed, since even a highlighted key would tell the
  // agent the PIN.
  expect(seen).toHaveLength(atPad)
  await pad.getByRole('button', { name: 'Cancel' }).click()
  // Once the pad is closed a second full copy is sent, which brings the agent's view up to date
  // after the pause.
  await expect.poll(wholePages).toBe(2)

  // His line was gone for a moment: what was said meanwhile is lost.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect.poll(wholePages).toBe(3)

  await page.getByRole('button', { name: 'End' }).click()
  await expect.poll(() => endOf(sessionId)).toEqual(['ended', 'device_ended'])
  // A session that has ended can't be opened again by repeating its request. Absence can't be
  // polled for, hence the fixed wait.
  await request('request', { sessionId, remoteControl: true })
  await page.waitForTimeout(500)
  await expect(page.getByText(agent.fullName)).toBeHidden()
})

test('a cashier decides who sees his till', async ({ page }) => {
  const key = `pos:${terminalOf('pta-t1').id}`
  await openTill(page, backend.url, 'pta-t1', SHOP)
  await waitUntilListed(key)
  const request = await join(screenRequestChannel(key))
  const asks = page.getByText(`${agent.fullName} is requesting to view this screen.`)

  const declined = await newSession(key)
  await request('request', { sessionId: declined })
  await expect(asks).toBeVisible()
  await page.getByRole('button', { name: 'Decline' }).click()
  await expect.poll(() => endOf(declined)).toEqual(['declined', 'user_declined'])
  await expect(page.getByText('Screen share declined.')).toBeVisible()
  // The notice has to go away without a click.
  await expect(page.getByText('Screen share declined.')).toBeHidden()

  // A declined session stays declined, so asking again takes a new row.
  const allowed = await newSession(key)
  const signals: SupportSignal[] = []
  // Joined before the request goes out, because the device's offer may follow at once when the
  // cashier allows it.
  const signal = await join(screenChannel(allowed), (_, payload) => signals.push(payload as SupportSignal))
  await request('request', { sessionId: allowed })
  await page.getByRole('button', { name: 'Allow now' }).click()
  await expect(page.getByText(`${agent.fullName} is viewing this screen`)).toBeVisible()
  // The device opens the connection: the first signal on the channel has to be its offer.
  await expect.poll(() => signals[0]).toMatchObject({ kind: 'offer', from: 'device' })
  await signal('signal', { kind: 'bye', from: 'agent' })
  await expect(page.getByText('Screen share ended.')).toBeVisible()
  // The reason tells who hung up: agent_ended here after the agent's bye, against device_ended for
  // the kiosk's End button.
  await expect.poll(() => endOf(allowed)).toEqual(['ended', 'agent_ended'])
})
