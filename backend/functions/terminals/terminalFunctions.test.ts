/*
 * Follows a terminal through its life against one running backend: signing in and trusting the
 * device, loading its start-up data, sending heartbeats, raising alerts, writing its audit log and
 * calling for help. Each test starts with a new tenant, a new device id and a client that nobody
 * is signed in to. Most tests call register first, because the functions refuse a device that
 * isn't trusted yet. Results are checked in the replies and, where these say too little, in the
 * tables and messages.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newTenant,
  startTestBackend,
  TEST_PASSWORD,
  type Tenant,
  terminalLogin,
} from '../../testing'

/**
 * Shared by the helpers below, which read them at the moment of the call. A test can therefore
 * become another device or terminal name by assigning to device or username.
 */
let backend: Backend
let tenant: Tenant
let username: string
let device: string
let till: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

/**
 * Goes straight to the database, to arrange or read what a test can't through the client.
 */
const query = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeEach(async () => {
  tenant = await newTenant(backend)
  username = (await terminalLogin(backend, tenant)).username
  device = randomUUID()
  till = await clientFor(backend)
  // The backend outlives the test, so failures counted in one could otherwise hold up sign-ins in
  // the next.
  await query('delete from internal.failed_attempts')
})

/**
 * Only a failure carries a status, taken from the HTTP response; a success is the bare reply.
 * Checks for 403 rest on that.
 */
async function ask(name: string, body: object, client = till) {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}
const signIn = (password = TEST_PASSWORD, client = till) =>
  ask('authenticate-terminal', { username, password, device_id: device }, client)
/** As a manager does once, on a new device. */
const register = async () => signIn(TEST_PASSWORD, await clientFor(backend, tenant.people.branch_manager))
/**
 * What is passed in more is spread last, so it adds to the identity or replaces parts of it.
 */
const bootstrap = (more = {}) =>
  ask('terminal-bootstrap-data', {
    terminalId: tenant.terminalId,
    branchId: tenant.branchId,
    customerId: tenant.id,
    deviceId: device,
    ...more,
  })

describe('signing a terminal in', () => {
  // The same request is refused before the registration and answered after it. The last sign-in
  // has no manager present, which is enough once the device is known.
  it('trusts the device, which is a stranger before', async () => {
    expect(await bootstrap()).toMatchObject({ status: 403, error: expect.stringMatching(/not trusted/) })
    expect(await register()).toEqual({
      success: true,
      device_id: device,
      terminal: {
        id: tenant.terminalId,
        terminal_code: expect.any(String),
        branch_id: tenant.branchId,
        customer_id: tenant.id,
        kind: 'pos',
      },
    })
    expect(await bootstrap()).toMatchObject({ ok: true })
    expect(await signIn()).toMatchObject({ success: true })
  })

  it('takes a new or a blocked device only in the presence of a manager of the branch', async () => {
    const { people } = tenant
    const stranger = (await newTenant(backend)).people.branch_manager
    // Uses the right password each time, so that only the person present can be the reason for the
    // refusal. The stranger is a manager too, but of another company.
    const refuses = async (code: string) => {
      for (const person of [undefined, people.waiter, people.cashier, stranger]) {
        const reply = await signIn(TEST_PASSWORD, await clientFor(backend, person))
        expect(reply).toMatchObject({ success: false, code })
      }
      // None of the refused sign-ins may have registered the device on the way.
      expect(await bootstrap()).toMatchObject({ status: 403 })
    }
    await refuses('DEVICE_UNKNOWN')
    expect(await register()).toMatchObject({ success: true })
    // Names the waiter as the one who blocks the device, though the administrator sends the
    // update. The stored row must name the administrator.
    const blocked = { revoked_at: new Date().toISOString(), revoked_by: people.waiter.id }
    const { data } = await (await clientFor(backend, people.customer_admin))
      .from('terminal_trusted_devices')
      .update(blocked)
      .eq('device_id', device)
      .select('revoked_by')
    // Whoever does it can't blame somebody else.
    expect(data).toEqual([{ revoked_by: people.customer_admin.id }])
    // A blocked device gets a code of its own, and a manager's presence lifts the block as it
    // registered the device before.
    await refuses('DEVICE_REVOKED')
    expect(await register()).toMatchObject({ success: true })
    expect(await bootstrap()).toMatchObject({ ok: true })
  })

  it('slows down guessing, also of many at once, and names no terminal', async () => {
    // Nine run at once. Six are judged and the other three are held back, so the count must hold
    // also when the requests overlap.
    const guesses = await Promise.all(Array.from({ length: 9 }, (_, at) => signIn(`guess-${at}`)))
    const codes = guesses.map(({ code }) => code)
    expect(codes.filter((code) => code === 'WRONG_CREDENTIALS')).toHaveLength(6)
    expect(codes.filter((code) => code === 'TOO_MANY_ATTEMPTS')).toHaveLength(3)
    // The right one waits like every other: a guesser must not learn that it was right.
    expect(await signIn()).toMatchObject({ success: false, code: 'TOO_MANY_ATTEMPTS' })
    // A name that doesn't exist gets the same code as a wrong password. It also shows that the
    // failures above don't count against another name from the same device.
    username = 'nobody-at-all'
    expect(await signIn()).toMatchObject({ code: 'WRONG_CREDENTIALS' })
  })

  it("keeps no till out for a stranger's failures, though it counts its own", async () => {
    await register()
    // Hides the client of the same name within this test only. The helpers were defined outside
    // and go on using the client.
    const till = device
    device = 'stranger'
    // Six failures use up what is allowed, so the right password is refused on the seventh try.
    for (let guess = 0; guess < 6; guess++) await signIn('wrong-password')
    expect(await signIn()).toMatchObject({ code: 'TOO_MANY_ATTEMPTS' })
    device = till
    // Same terminal name, but the registered device: the six failures of the other one don't count
    // here. Its own six do, as the next lines show.
    expect(await signIn()).toMatchObject({ success: true })
    for (let guess = 0; guess < 6; guess++) await signIn('wrong-password')
    expect(await signIn()).toMatchObject({ code: 'TOO_MANY_ATTEMPTS' })
  })

  it('keeps a terminal out that was switched off, and everything it asks for', async () => {
    await register()
    await query('update terminals set is_active = false where id = $1', [tenant.terminalId])
    // Only the right password reveals that the terminal is switched off; a wrong one gets the
    // usual answer.
    expect(await signIn()).toMatchObject({ success: false, code: 'TERMINAL_BLOCKED' })
    expect(await signIn('wrong-password')).toMatchObject({ code: 'WRONG_CREDENTIALS' })
    // The device is still registered, so this refusal comes from the terminal's state.
    expect(await bootstrap()).toMatchObject({ status: 403 })
  })
})

it('tells a till what the office has made of it', async () => {
  await register()
  // There is no settings row yet, so scan-only falls back to false.
  expect((await bootstrap()).terminal).toEqual({ kind: 'pos', isScanOnly: false })
  // The two settings are independent: the first changes the kind that is reported, the second sets
  // the scan-only flag.
  const settings = { terminal_mode: { mode: 'lookup' }, setup_options: { scan_only_mode: true } }
  await query('insert into terminal_settings (terminal_id, settings) values ($1, $2)', [
    tenant.terminalId,
    JSON.stringify(settings),
  ])
  expect((await bootstrap()).terminal).toEqual({ kind: 'lookup', isScanOnly: true })
  await query('delete from terminal_settings where terminal_id = $1', [tenant.terminalId])
})

it('gives a till its branch, the nearest receipt template, its slip printers and its modifiers', async () => {
  await register()
  // A template with null for the branch belongs to the whole company.
  const template = (name: string, branchId: string | null, isDefault: boolean) =>
    query(
      `insert into receipt_templates (customer_id, branch_id, template_name, business_name, is_default)
       values ($1, $2, $3, 'Test', $4)`,
      [tenant.id, branchId, name, isDefault],
    )
  const chosen = async () => (await bootstrap()).receiptTemplate?.template_name
  // Starts from no templates at all, so that the first answer is null and each insert below can be
  // seen to change the choice or not.
  await query('delete from receipt_templates where customer_id = $1', [tenant.id])
  await query(`update branches set address = 'Hatfield' where id = $1`, [tenant.branchId])
  const branch = { address: 'Hatfield' }
  const customerDisplayCode = expect.stringMatching(/^\w{10}$/)
  expect(await bootstrap()).toMatchObject({
    receiptTemplate: null,
    receiptPrinters: [],
    branch,
    customerDisplayCode,
  })
  await template('company', null, false)
  expect(await chosen()).toBe('company')
  await template('company default', null, true)
  expect(await chosen()).toBe('company default')
  // The branch's plain template wins over the company's default: nearness counts before the
  // default flag.
  await template('branch', tenant.branchId, false)
  expect(await chosen()).toBe('branch')
  await template('branch default', tenant.branchId, true)
  // Added last but not a default, so it must not displace the branch's default.
  await template('branch, newer', tenant.branchId, false)
  expect(await chosen()).toBe('branch default')

  // Only the first fits: the second is of the wrong type for slips and the third is inactive.
  await query(
    `insert into branch_printers (branch_id, name, printer_type, is_active) values
       ($1, 'Slips', 'thermal_slip', true), ($1, 'Grill', 'kitchen', true), ($1, 'Old', 'thermal_slip', false)`,
    [tenant.branchId],
  )
  expect((await bootstrap()).receiptPrinters).toMatchObject([{ name: 'Slips' }])

  const newProduct = async (tenantId: string) =>
    (
      await query<{ id: string }>(
        `insert into products (customer_id, name, sku) values ($1, 'Burger', $2) returning id`,
        [tenantId, randomUUID()],
      )
    )[0]!.id
  const burger = await newProduct(tenant.id)
  // Belongs to another company, yet is linked to the same modifier group below and asked for by
  // id.
  const foreign = await newProduct((await newTenant(backend)).id)
  // Creates the group, two items and the links in one statement. PostgreSQL runs the insert named
  // i although nothing reads from it. The comparison with the name makes 'Old sauce' the inactive
  // item.
  await query(
    `with g as (insert into modifier_groups (tenant_id, name) values ($1, 'Sauce') returning id),
       i as (insert into modifier_items (group_id, name, is_active)
         select g.id, name, name <> 'Old sauce' from g, unnest(array['Chilli', 'Old sauce']) name)
     insert into product_modifier_groups (product_id, modifier_group_id)
     select product, g.id from g, unnest($2::uuid[]) product`,
    [tenant.id, [burger, foreign]],
  )
  const { modifierCatalog } = await bootstrap({ includeModifiers: true, productIds: [burger, foreign] })
  // Arrays must match in length here, so the foreign product, its link and the inactive item are
  // shown to be missing.
  expect(modifierCatalog).toMatchObject({
    products: [{ id: burger }],
    productModifierGroups: [{ product_id: burger }],
    modifierGroups: [{ name: 'Sauce' }],
    modifierItems: [{ name: 'Chilli' }],
    branchModifierGroups: [],
  })
})

it('keeps one heartbeat a terminal, from that terminal alone', async () => {
  // The extra values go into the metrics, not beside them.
  const beat = (status: string, device_id = device, more = {}) =>
    ask('terminal-heartbeat', {
      terminal_id: tenant.terminalId,
      branch_id: tenant.branchId,
      device_id,
      app_version: '1.0.146',
      metrics: { status, network_latency: 80, ...more },
    })
  const stored = (columns = 'status, customer_id, is_online') =>
    query(`select ${columns} from terminal_heartbeats where terminal_id = $1`, [tenant.terminalId])
  expect(await beat('healthy')).toMatchObject({ status: 403 })
  await register()
  await beat('healthy')
  expect(await beat('warning')).toEqual({ ok: true, catalogueVersion: expect.any(Number) })
  expect(await beat('critical', 'another-device')).toMatchObject({ status: 403 })
  // Two accepted beats left one row, and the refused 'critical' didn't touch it.
  expect(await stored()).toEqual([{ status: 'warning', customer_id: tenant.id, is_online: true }])
  await beat('healthy', device, { queue_depth: 7, last_sync_at: '2027-01-02T09:00:00.000Z' })
  // A page that was loaded anew has synced nothing yet, and an odd figure is no reason to take a till for dead.
  await beat('healthy', device, { queue_depth: -1, last_sync_at: null })
  // The depth of -1 is below the minimum, is read as null and replaces the 7. The missing sync
  // time is treated otherwise: the earlier one stays.
  expect(await stored('queue_depth, last_sync_at')).toEqual([
    { queue_depth: null, last_sync_at: expect.stringMatching(/^2027-01-02 /) },
  ])
  // The probe for a line sends nothing and must not be taken for a failure.
  expect((await fetch(`${backend.url}/functions/v1/terminal-heartbeat`)).status).toBe(200)
})

it('gathers the alerts of a terminal in one ticket until support has closed it', async () => {
  await register()
  const identity = { terminalAuth: { terminalId: tenant.terminalId, deviceId: device } }
  // By default the till speaks for itself with its device; the other arguments change the sender
  // or the subject. The ticket number also goes into the description, which shows later whose text
  // was kept.
  const alert = (
    ticketNumber: string,
    from: object = identity,
    client = till,
    subject = 'Terminal Alert: T1',
  ) =>
    ask(
      'sync-terminal-data',
      {
        action: 'raise_alert_ticket',
        ...from,
        ticketNumber,
        subject,
        description: `Measured for ${ticketNumber}\n\nUptime: 5 minutes`,
        priority: 'critical',
      },
      client,
    )
  expect(await alert('AUTO-1')).toMatchObject({ ok: true, ticketNumber: 'AUTO-1', repeated: false })
  // Run by a manager on a device of his own.
  const manager = await clientFor(backend, tenant.people.branch_manager)
  const { terminalId, branchId } = tenant
  // There is no terminalAuth in this one, so it rests on the manager's own session. It still joins
  // the ticket that the till opened.
  expect(await alert('AUTO-2', { terminalId, branchId }, manager)).toMatchObject({ repeated: true })
  expect(await alert('AUTO-3')).toMatchObject({ ticketNumber: 'AUTO-1', repeated: true })
  // The underscore stands for exactly one character in LIKE, so AUTO-1 is found and the FLOOD
  // tickets are not.
  const tickets = () =>
    query<{ description: string }>(
      `select description from support_tickets where ticket_number like 'AUTO-_' order by ticket_number`,
    )
  // The first description stays and only the latest repeat follows it: AUTO-2 raised the count,
  // but its text gave way to that of AUTO-3.
  expect((await tickets()).map(({ description }) => description)).toEqual([
    expect.stringMatching(
      /^Measured for AUTO-1\n\nUptime: 5 minutes\nClient: .+\n\nRepeated 2 times. The latest:\nMeasured for AUTO-3\n\nUptime: 5 minutes$/,
    ),
  ])
  await query(`update support_tickets set status = 'resolved'`)
  // The subject is the same, but its ticket is resolved, so a second one is opened.
  expect(await alert('AUTO-4')).toMatchObject({ repeated: false })
  expect(await tickets()).toHaveLength(2)

  // Each has a subject of its own, so none can join another's ticket. After these nineteen the
  // next new subject is refused.
  for (let other = 1; other < 20; other++) await alert(`FLOOD-${other}`, identity, till, `Help ${other}`)
  expect(await alert('FLOOD-20', identity, till, 'Help 20')).toMatchObject({ code: 'BUSY' })
  // A repeat of AUTO-4's subject needs no new ticket and is taken even now.
  expect(await alert('AUTO-5')).toMatchObject({ repeated: true })
})

it('writes down what a till without a back-office user did, under its own name', async () => {
  await register()
  const manager = tenant.people.branch_manager.id
  const stranger = (await newTenant(backend)).people.cashier.id
  // Both send the same entry; only the first person belongs to the tenant.
  for (const staffId of [tenant.people.cashier.id, stranger]) {
    await ask('sync-terminal-data', {
      action: 'write_till_audit',
      terminalAuth: { terminalId: tenant.terminalId, deviceId: device },
      actionType: 'till_opened',
      staffId,
      details: { authorized_by_id: manager, terminal_id: 'another' },
    })
  }
  // Nulls come last, which fixes the order for the comparison below.
  const rows = await query(
    `select user_id, branch_id, new_data from audit_logs where action_type = 'till_opened' and customer_id = $1
     order by user_id nulls last`,
    [tenant.id],
  )
  // The terminal_id that was sent is replaced by that of the authenticated terminal, while the
  // other detail is kept.
  const row = {
    branch_id: tenant.branchId,
    new_data: { authorized_by_id: manager, terminal_id: tenant.terminalId },
  }
  // The stranger's entry is written all the same, but without a user.
  expect(rows).toEqual([
    { ...row, user_id: tenant.people.cashier.id },
    { ...row, user_id: null },
  ])
})

it('messages the administrators for a registered device, and not without end', async () => {
  const phone = '+27825550177'
  // Stored in the national form, 0825550177. The messages are looked up under +27825550177, so the
  // function must have converted it.
  await query('update profiles set phone = $2 where id = $1', [
    tenant.people.customer_admin.id,
    phone.replace('+27', '0'),
  ])
  const [terminal] = await query<{ terminal_code: string }>(
    'select terminal_code from terminals where id = $1',
    [tenant.terminalId],
  )
  const contact = () =>
    ask('terminal-contact-manager', {
      device_id: device,
      customer_id: tenant.id,
      branch_id: tenant.branchId,
      terminal_code: terminal!.terminal_code,
      note: 'forgot terminal password',
    })
  // Refused for want of a registration, and not counted: three more requests get through after it.
  expect(await contact()).toMatchObject({ success: false })
  await register()
  expect(await contact()).toEqual({ success: true, notified: 1 })
  await contact()
  await contact()
  expect(await contact()).toMatchObject({ success: false, error: expect.stringContaining('several times') })
  const messages = await messagesTo(backend, phone)
  // Three requests passed and the fourth sent nothing.
  expect(messages).toHaveLength(3)
  expect(messages[0]!.body).toContain('forgot terminal password')
})
