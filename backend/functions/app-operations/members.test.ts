/*
 * Runs the actions of the members' app against a real test backend, from the request down to the
 * rows, messages and audit entries they leave. One backend serves the whole run, while each test
 * gets a new shop, owner, member and phone number. Helpers read the database directly or go
 * through the function as a client, so that a test can compare what is answered with what is
 * stored. Since messages are looked up by recipient, tests stay apart only as long as their
 * numbers and addresses differ.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, type Client, clientFor, messagesTo, newPerson, startTestBackend } from '../../testing'
import { runTimedJob } from '../../timedJobs'
import { digestOf } from '../codes/secrets'
import { newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

/**
 * Started once and shared; the variables below are set anew before each test, and the helpers read
 * them.
 */
let backend: Backend
let shop: Shop
let owner: Client
let member: string
let phone: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows
/**
 * Gives the first column of the first row, and throws when there is no row. The type is only
 * asserted, not checked.
 */
const value = async <Value = string>(text: string, ...params: unknown[]) =>
  Object.values((await rows(text, ...params))[0]!)[0] as Value

/**
 * Throws when the call itself fails. A refusal comes back as data with ok: false and can be
 * compared like any answer.
 */
async function ask(action: string, fields: object = {}, client = owner) {
  const body = { action, customerId: shop.tenant.id, ...fields }
  const { data, error } = await client.functions.invoke('app-operations', { body })
  if (error) throw error
  // biome-ignore lint/suspicious/noExplicitAny: each action answers in its own way
  return data as any
}

/**
 * Everyone gets the same mail address; only name and number tell members apart.
 */
const addMember = (name: string, number: string) =>
  value(
    `insert into patrons (customer_id, name, phone_number, email) values ($1, $2, $3, 'thandi@example.com') returning id`,
    shop.tenant.id,
    name,
    number,
  )

/**
 * Counts on across tests, so the first gets +27825550001 and the next +27825550002. Starting over
 * would let newestLink find messages of an earlier test.
 */
let numbers = 0
beforeEach(async () => {
  shop = await openShop(backend)
  owner = await clientFor(backend, shop.tenant.people.customer_admin)
  // Creates the shop's books, ties the branch to them and seeds the accounts in one statement.
  // PostgreSQL carries out the update in kept although nothing reads from it.
  await rows(
    `with book as (insert into accounting_books (customer_id, name) values ($1, 'Books') returning id),
       kept as (update branches set book_id = book.id from book where branches.id = $2)
     select seed_default_coa(id) from book`,
    shop.tenant.id,
    shop.tenant.branchId,
  )
  phone = `+2782555${String(++numbers).padStart(4, '0')}`
  member = await addMember('Thandi Dlamini', phone)
})

/**
 * Gives the member a profile and loads the amount through the same procedure that the owner calls,
 * which also leaves a wallet.credited entry in the audit.
 */
async function openWallet(amount: number): Promise<string> {
  const profile = await value(
    `insert into patron_app_profiles (customer_id, patron_id, full_name, member_code, phone)
     values ($1, $2, 'Thandi Dlamini', 'PAT-THANDI', $3) returning id`,
    shop.tenant.id,
    member,
    phone,
  )
  const loaded = await owner.rpc('admin_load_patron_wallet_credit', {
    ...{ _customer_id: shop.tenant.id, _profile_id: profile, _amount: amount, _reason: 'Opening' },
    _idempotency_key: 'first',
  })
  expect(loaded.error).toBeNull()
  // The patron_id of a wallet holds the id of the profile, not that of the member.
  return value('select id from patron_wallets where patron_id = $1', profile)
}
const askedToBeForgotten = () =>
  value(
    `insert into patron_deletion_requests (customer_id, patron_id, member_code, estimated_completion_at)
     values ($1, $2, 'PAT-THANDI', now()) returning id`,
    shop.tenant.id,
    member,
  )
/**
 * Runs the job once, now, instead of waiting for its hour.
 */
const forget = () =>
  runTimedJob(backend.context.db, { procedure: 'internal.forget_member', everyMinutes: 60 })
const balance = (wallet: string) => value<number>('select internal.wallet_balance($1)', wallet)
/**
 * Takes the first message as the newest and returns the secret at the end of its link.
 */
const newestLink = async () => /join\/v\/(\w+)/.exec((await messagesTo(backend, phone))[0]!.body)![1]!
/**
 * The table of links keeps a digest, so the secret has to be hashed before its voucher can be
 * found.
 */
const codeBehind = async (secret: string) =>
  value(
    `select voucher_code from refund_vouchers join internal.voucher_links on voucher_id = refund_vouchers.id
     where digest = $1`,
    await digestOf(secret),
  )

// Follows one wallet from the request to be forgotten through issue, reissue and redemption to a
// late refund. The steps build on each other, so their order matters.
it('settles a wallet in one voucher, whoever presses when, and forgets the member after that', async () => {
  const wallet = await openWallet(45.99)
  const item = newSale(shop, { patron_id: member, customer_name: 'Thandi Dlamini' } as never)
  await shop.ask('sync_sale', { item })
  // The number is written with a leading 0 here, to see that the other spelling is forgotten too.
  await rows(
    `insert into reservations (tenant_id, branch_id, customer_name, customer_phone, reservation_date, reservation_time)
     values ($1, $2, 'Thandi', $3, current_date, '19:00')`,
    shop.tenant.id,
    shop.tenant.branchId,
    phone.replace('+27', '0'),
  )
  const orderId = await value(
    `insert into external_orders (customer_id, branch_id, patron_id, source, order_number, customer_display_name)
     values ($1, $2, $3, 'customer_app', 'APP-1', 'Thandi Dlamini') returning id`,
    shop.tenant.id,
    shop.tenant.branchId,
    member,
  )
  const decline = { orderId, action: 'decline', branchId: shop.tenant.branchId }
  expect((await owner.functions.invoke('external-order-action', { body: decline })).data.ok).toBe(true)
  const deletionRequestId = await askedToBeForgotten()
  // Changes nothing yet: there are still 45.99 in the wallet, so his name has to survive this run.
  await forget()
  expect(await value('select name from patrons where id = $1', member)).toBe('Thandi Dlamini')

  const issue = () => ask('issue_wallet_settlement_voucher', { deletionRequestId })
  // Pressed twice at once, in whichever order they finish: sorting puts false before true, so
  // exactly one made the voucher and the other got the same one back.
  const presses = await Promise.all([issue(), issue()])
  expect(presses.map(({ reused }) => reused).sort()).toEqual([false, true])
  expect(presses[0].delivery).toEqual({ status: 'sent' })
  expect(await balance(wallet)).toBe(0)
  const list = async () => (await ask('wallet_settlement_vouchers', { deletionRequestId })).vouchers
  expect(await list()).toMatchObject([{ status: 'issued', amount_cents: 4599, reissue_count: 0 }])
  // The three balances add up to nothing: -45.99, 0 and 45.99. Account 1160 is the one that the
  // settlement names.
  const held = await rows(
    `select account_code as code, balance from accounts join accounting_books as book on book.id = book_id
     where customer_id = $1 and account_code in ('1160', '2320', '6600') order by 1`,
    shop.tenant.id,
  )
  expect(held.map(({ code, balance }) => [code, balance])).toEqual([
    ['1160', -45.99],
    ['2320', 0],
    ['6600', 45.99],
  ])

  // With the wallet empty, the same job now goes through.
  await forget()
  // A till that was offline still knows him.
  const late = newSale(shop, { patron_id: member, customer_name: 'Thandi Dlamini' } as never)
  expect(await shop.ask('sync_sale', { item: late })).toMatchObject({ ok: true })
  // Each row is searched as text, so a trace in any column counts. Without its first three
  // characters the number matches both the +27 and the 0 form.
  for (const table of ['patrons', 'patron_app_profiles', 'sales', 'reservations', 'audit_logs']) {
    expect(await rows(`select from ${table} as r where r::text ~ 'Thandi|${phone.slice(3)}'`), table).toEqual(
      [],
    )
  }
  // The member code outlives the name and number, and is found in lower case too.
  expect(await ask('patrons', { search: 'pat-thandi' })).toMatchObject({
    patrons: [{ name: 'Deleted member', phone_number: null, memberCode: 'PAT-THANDI' }],
  })

  // Managers of stores get hold of neither his voucher nor its link, and don't take his request away.
  const manager = await clientFor(backend, shop.tenant.people.branch_manager)
  // He gets an empty list and not an error. The code 23503 below is PostgreSQL's for a violated
  // foreign key.
  expect((await manager.from('refund_vouchers').select('voucher_code')).data).toEqual([])
  expect((await manager.from('patrons').delete().eq('id', member)).error?.code).toBe('23503')
  const renumbered = manager.from('patrons').update({ phone_number: '+27825559999' }).eq('id', member)
  expect((await renumbered.select('id')).data).toHaveLength(1)

  // His number went along with the voucher: he has lost the link.
  const lost = await codeBehind(await newestLink())
  const [{ id: settlementVoucherId }] = await list()
  expect(await ask('reissue_wallet_settlement_voucher', { settlementVoucherId })).toMatchObject({
    delivery: { status: 'sent' },
  })
  // Pressed again right away it is refused, and the list still shows a single reissue.
  expect(await ask('reissue_wallet_settlement_voucher', { settlementVoucherId })).toMatchObject({ ok: false })
  expect(await list()).toMatchObject([{ status: 'reissued', reissue_count: 1 }, { status: 'superseded' }])
  const lookUp = (code: string) => shop.ask('lookup_refund_voucher', { code })
  expect(await lookUp(lost)).toMatchObject({ ok: false })
  const { voucher } = await lookUp(await codeBehind(await newestLink()))
  // Spends 40 of the 45.99 and asks for the remainder, which leaves 5.99.
  const redemption = {
    voucherId: voucher!.id,
    redemptionId: randomUUID(),
    amountToApply: 40,
    createRemainder: true,
  }
  expect(await shop.ask('redeem_refund_voucher', redemption)).toMatchObject({
    ok: true,
    remainingAfter: 5.99,
  })

  // A refund of what he had paid with the app.
  await rows(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, 12.5, 'refund')`,
    wallet,
  )
  // The refund put 12.50 into the emptied wallet, so a new voucher of 1250 cents is made instead
  // of an old one being reused. The empty object stands for the superseded voucher, whose fields
  // don't matter here.
  expect(await issue()).toMatchObject({ reused: false, delivery: { status: 'sent' } })
  expect(await list()).toMatchObject([{ status: 'issued', amount_cents: 1250 }, { status: 'redeemed' }, {}])
})

// The two adjustments lie on either side of midnight in the statement's time: 21:59 UTC is 23:59
// on 31 March, 22:01 UTC is already 1 April. With 31 March as the last day, only the first may be
// in the mail.
it('mails a member what the filters leave, and only an administrator to another address', async () => {
  await openWallet(45.99)
  await rows(
    `insert into loyalty_transactions (patron_id, transaction_type, points_change, description, created_at)
     values ($1, 'adjust', 20, 'Sorry <b>', '2026-03-31T21:59:00Z'), ($1, 'adjust', 30, 'Too late', '2026-03-31T22:01:00Z')`,
    member,
  )
  const brand = await newPerson(backend, 'brand_manager', { tenantId: shop.tenant.id })
  await rows(
    `insert into user_permissions (user_id, permission, customer_id) values ($1, 'manage_patron_app_global', $2)`,
    brand.id,
    shop.tenant.id,
  )
  const colleague = await clientFor(backend, brand)
  const send = (recipient: string, client: Client) =>
    ask('email_patron_statement', { patronId: member, recipient, to: '2026-03-31' }, client)

  // Made from the tenant's id, so no other test writes to this address.
  const elsewhere = `${shop.tenant.id}@example.com`
  expect(await send(elsewhere, colleague)).toMatchObject({ ok: false, code: 'FORBIDDEN' })
  // Capitals make no difference: this is still the member's own address.
  expect(await send('THANDI@example.com', colleague)).toMatchObject({ ok: true })
  expect(await send(elsewhere, owner)).toMatchObject({ ok: true })
  const [mail] = await messagesTo(backend, elsewhere)
  // The description is escaped in the HTML and left as typed in the plain text.
  expect(mail).toMatchObject({ html: expect.stringContaining('Sorry &lt;b&gt;') })
  expect(mail!.body).toContain('2026/03/31, 23:59  +20 points — Sorry <b>')
  expect(mail!.body).not.toContain('Too late')
  // Newest first. The refused attempt left no entry, or there would be four.
  expect((await ask('audit', {}, colleague)).entries).toMatchObject([
    { action_type: 'patron.statement_emailed', metadata: { to: elsewhere, events: 1 } },
    { action_type: 'patron.statement_emailed', metadata: { to: 'own address' } },
    { action_type: 'wallet.credited' },
  ])
})

it('finds members in every form of their number, and counts an order from the app once', async () => {
  const found = async (search: string) =>
    (await ask('patrons', { search })).patrons.map(({ name }: { name: string }) => name)
  await addMember('Ben 100%', '+27715550000')
  for (const search of [
    'thandi d',
    phone,
    phone.replace('+27', '0'),
    `0${phone.slice(3, 5)} ${phone.slice(5)}`,
  ]) {
    expect(await found(search), search).toEqual(['Thandi Dlamini'])
  }
  expect(await found('100%')).toEqual(['Ben 100%'])
  // A percent sign is searched for as a character. As a wildcard it would find both members.
  expect(await found('%')).toEqual(['Ben 100%'])
  expect(await ask('patrons', { limit: 1 })).toMatchObject({ patrons: [{}], total: 2 })

  // The first sale belongs to APP-1 and the second was made at the till. Together that is two
  // purchases of 38.00, so 7600 cents and 3800 on average; the cancelled 500 isn't counted.
  const { saleId } = await shop.ask('sync_sale', { item: newSale(shop, { patron_id: member } as never) })
  const atTill = await shop.ask('sync_sale', { item: newSale(shop, { patron_id: member } as never) })
  await rows(
    `insert into external_orders (customer_id, branch_id, patron_id, source, order_number, state, total, tillora_sale_id)
     values ($1, $2, $3, 'customer_app', 'APP-1', 'collected', 38, $4),
       ($1, $2, $3, 'customer_app', 'APP-2', 'cancelled', 500, null)`,
    shop.tenant.id,
    shop.tenant.branchId,
    member,
    saleId,
  )
  const record = await ask('patron_360', { patronId: member })
  expect(record.purchases.summary).toMatchObject({
    ...{ totalOrders: 2, appOrders: 1, inStoreSales: 1, totalSpendCents: 7600, averageOrderCents: 3800 },
  })
  expect(record.orders.inStore).toHaveLength(1)
  expect(record.purchases.topItems).toHaveLength(2)
  // Adds each line of the till sale again with a negative subtotal but a positive quantity. The
  // record has to read these as returns, which leaves 0 items and no top item.
  await rows(
    `insert into sale_items (sale_id, product_name, quantity, unit_price, subtotal)
     select sale_id, product_name, quantity, -unit_price, -subtotal from sale_items where sale_id = $1`,
    atTill.saleId,
  )
  expect((await ask('patron_360', { patronId: member })).purchases).toMatchObject({
    summary: { totalItemsBought: 0 },
    topItems: [],
  })
  expect(await ask('reports', { days: 30 })).toMatchObject({
    summary: { patrons: 2, activePatrons: 1, orders: 2, revenueCents: 3800, averageBasketCents: 3800 },
    branches: [{ orders: 2, revenueCents: 3800 }],
    cohorts: [{ name: 'new_customers', count: 1 }],
    dataQuality: { reliable: true, ordersLinkedPct: 100 },
  })
})

// 600 members and the one from the setup make 601, and all of them have to come in one answer.
it('gives all members out to whoever says why, and puts it on record', async () => {
  await rows(
    `insert into patrons (customer_id, name, phone_number)
     select $1, 'Member ' || n, '+2771' || lpad(n::text, 7, '0') from generate_series(1, 600) as n`,
    shop.tenant.id,
  )
  // A reason of nothing but spaces counts as none.
  expect(await ask('patron_export', { reason: '  ' })).toMatchObject({ ok: false })
  const { rows: exported } = await ask('patron_export', { reason: 'Information request 12' })
  expect(exported).toHaveLength(601)
  const manager = await clientFor(backend, shop.tenant.people.branch_manager)
  expect(await ask('patron_export', { reason: 'Curious' }, manager)).toMatchObject({ ok: false })
  expect(await ask('audit', { search: 'REQUEST 12' })).toMatchObject({
    entries: [{ action_type: 'patron.export', metadata: { reason: 'Information request 12', members: 601 } }],
    total: 1,
  })
})
