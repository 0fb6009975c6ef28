/*
 * Checks what staff, managers, franchisees and owners may change or read of sales, loyalty, till
 * records, profiles and sign-in credentials, and what the database records by itself. The backend
 * starts once, but each test opens a new shop with its own cashier and manager clients. Rows are
 * prepared through `insert` and `query`, which use the database handle directly; `does` then tries
 * a change as a person and turns the answer into true or false. Many tests are tables of such
 * tries, run one after another on the same rows, so an allowed change is still in effect for the
 * tries after it.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { asker, newSale, openShop, type Shop } from '../functions/sync-terminal-data/fixtures'
import { type Backend, type Client, clientFor, newPerson, startTestBackend } from '../testing'

let backend: Backend
let shop: Shop
let cashier: Client
let manager: Client
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// Tests change, void and delete what they find, so each gets its own shop. Rows of earlier shops
// stay in the shared database, which is why checks filter by an id of the current shop or read
// through one of its people.
beforeEach(async () => {
  shop = await openShop(backend)
  cashier = await clientFor(backend, shop.tenant.people.cashier)
  manager = await clientFor(backend, shop.tenant.people.branch_manager)
})

/**
 * Values come back as `unknown`, so callers cast or convert whatever they go on to use, as
 * `points` does with `Number`.
 */
const query = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows

/**
 * Table and column names go into the text as they stand, and only values are passed as parameters:
 * a row with two keys ends in `values ($1,$2)`, the arrays being joined with commas by the
 * template. The row needs at least one key and the table an `id` column. A database error is
 * thrown, so a test cannot go on with half of its data.
 */
async function insert(table: string, row: object): Promise<string> {
  const columns = Object.keys(row)
  const rows = await query(
    `insert into ${table} (${columns}) values (${columns.map((_, at) => `$${at + 1}`)}) returning id`,
    ...Object.values(row),
  )
  return rows[0]!.id as string
}

type Change = 'insert' | 'update' | 'delete'

/** Whether the request changed a row. Row rules answer an update that they refuse with no rows and no error. */
async function does(person: Client, change: Change, table: string, row: object, id?: string) {
  const at = person.from(table as never)
  if (change === 'insert') {
    // Nobody reads all that he may write.
    const { error } = await at.insert(row as never)
    // Only 42501 counts as a no. Any other error, say a missing required column, is thrown, so
    // that a badly built row cannot pass for a refusal.
    if (error && error.code !== '42501') throw error
    return !error
  }
  const request = change === 'update' ? at.update(row as never) : at.delete()
  // Asking for the ids back is what tells a change from a silent refusal. It also means that the
  // person must be able to read the row for the answer to be true, and that updates and deletes
  // need an `id`.
  const { data, error } = await request.eq('id' as never, id as never).select('id')
  if (error && error.code !== '42501') throw error
  return Boolean(data?.length)
}

describe('a sale', () => {
  // Puts an unpaid sale straight into the tables, without a till: one line of 2 at 10, which makes
  // the total of 20.
  const openTab = async () => {
    const sale = await insert('sales', {
      branch_id: shop.tenant.branchId,
      order_status: 'pending',
      payment_status: 'pending',
      total_amount: 20,
    })
    const line = { sale_id: sale, product_id: shop.cola, quantity: 2, unit_price: 10, subtotal: 20 }
    return { sale, line: await insert('sale_items', line) }
  }
  /** Every way to rewrite what was sold, on the sale's own rows. */
  const rewrites = (sale: string, line: string): [Change, string, object, string?][] => [
    ['insert', 'sale_items', { sale_id: sale, quantity: 1, unit_price: -5, subtotal: -5 }],
    ['update', 'sale_items', { quantity: 1 }, line],
    ['insert', 'sale_modifiers', { sale_item_id: line, name: 'Free', price_adjustment: -5 }],
    ['insert', 'pos_payments', { sale_id: sale, amount: -20, payment_method: 'cash' }],
    ['insert', 'order_discounts', { sale_id: sale, discount_value: 10 }],
    ['delete', 'sale_items', {}, line],
    ['update', 'sales', { total_amount: 1 }, sale],
  ]

  it('is rewritten by managers alone, also while it is open: cashiers work on tills', async () => {
    const tab = await openTab()
    const { saleId } = await shop.ask('sync_sale', { item: newSale(shop) })
    // Sorting by subtotal fixes the pick to the cheapest line, whatever order the database would
    // return.
    const [sold] = await query('select id from sale_items where sale_id = $1 order by subtotal', saleId)
    const invented = { branch_id: shop.tenant.branchId, total_amount: -500 }
    for (const [sale, line] of [
      [tab.sale, tab.line],
      [saleId, sold!.id as string],
    ] as const) {
      // The cashier has to go first. The manager's tries succeed and one of them deletes the line,
      // after which a cashier's update of it would find nothing and look refused for the wrong
      // reason. Within `rewrites` the deletion likewise comes after the entries that need the
      // line.
      for (const [person, may] of [[cashier, false] as const, [manager, true] as const])
        for (const [change, table, row, id] of [
          ['insert', 'sales', invented] as [Change, string, object, string?],
          ...rewrites(sale, line),
        ])
          expect(await does(person, change, table, row, id), `${change} ${table}`).toBe(may)
    }
  })

  it('is cooked by the staff of the kitchen, who change nothing else of it', async () => {
    const { sale } = await openTab()
    const order = await insert('order_items', { sale_id: sale, product_id: shop.cola, quantity: 2 })
    expect(await does(cashier, 'update', 'order_items', { status: 'preparing' }, order)).toBe(true)
    // Same person, same row, another column: the right to update covers the status but not the
    // quantity.
    expect(await does(cashier, 'update', 'order_items', { quantity: 0 }, order)).toBe(false)
    // The request claims a date in 2020 and names nobody. The query below expects the cashier's id
    // and a time within the last day, so the values sent must not be the ones stored.
    const served = { status: 'completed', prepared_at: '2020-01-01', prepared_by: null }
    expect(await does(cashier, 'update', 'order_items', served, order)).toBe(true)
    expect(
      await query(
        "select prepared_by, prepared_at > now() - interval '1 day' as today from order_items where id = $1",
        order,
      ),
    ).toEqual([{ prepared_by: shop.tenant.people.cashier.id, today: true }])
  })

  it('is voided, and removed while nothing was paid on it, by whoever may void', async () => {
    const { people, id: customer_id } = shop.tenant
    const supervisor = await clientFor(backend, people.waiter)
    // This grant is what makes a waiter the supervisor of this test. The cashier gets none, so the
    // loop expects each of his tries to fail.
    await insert('user_permissions', {
      user_id: people.waiter.id,
      customer_id,
      permission: 'void_transactions',
    })
    const { saleId } = await shop.ask('sync_sale', { item: newSale(shop) })
    const halfPaid = (await openTab()).sale
    // Pays 10 of the 20, which gives the state between an untouched tab and a finished sale: it
    // may still be voided but no longer deleted.
    await insert('pos_payments', { sale_id: halfPaid, payment_method: 'cash', amount: 10 })
    const tab = (await openTab()).sale
    // Order matters here. The half-paid sale is already voided when its deletion is tried, and its
    // payment must still protect it. The tab is deleted last because the two refused updates
    // before that need it to exist.
    const tries: [boolean, Change, object, string][] = [
      [true, 'update', { payment_status: 'voided' }, halfPaid],
      [false, 'update', { payment_status: 'completed' }, tab],
      [false, 'update', { total_amount: 1 }, tab],
      [false, 'update', { payment_status: 'voided' }, saleId],
      [false, 'delete', {}, saleId],
      [false, 'delete', {}, halfPaid],
      [true, 'delete', {}, tab],
    ]
    // The cashier tries before the supervisor, so his refusals are tested on rows that the
    // supervisor's next change has not yet touched.
    for (const [may, change, row, id] of tries) {
      const what = `${change} ${JSON.stringify(row)}`
      expect(await does(cashier, change, 'sales', row, id), `${what} by a cashier`).toBe(false)
      expect(await does(supervisor, change, 'sales', row, id), what).toBe(may)
    }
  })
})

it('leaves vouchers, points and what somebody owes to the server', async () => {
  const tenant = shop.tenant
  const patron_id = await insert('patrons', { customer_id: tenant.id, phone_number: '+27820000001' })
  const owed = { customer_id: tenant.id, patron_id, balance: 500 }
  const account_id = await insert('patron_accounts', owed)
  const voucher = { tenant_id: tenant.id, voucher_code: 'VCH-1', original_amount: 50, remaining_balance: 50 }
  const refund_voucher_id = await insert('refund_vouchers', voucher)
  const card = await insert('loyalty_stamp_cards', { customer_id: tenant.id, patron_id })
  const price_level_id = await insert('price_levels', { tenant_id: tenant.id, name: 'Staff' })
  const charge = { account_id, transaction_type: 'charge', amount: 20 }
  // The single allowed entry is a plain patron. It proves that the cashier may insert into that
  // table at all, so the refusals of the two patrons after it come from the points and the price
  // level that they bring along. For the account, even the ordinary charge is refused, not just
  // the negative or borrowed ones.
  const tries: [boolean, Change, string, object, string?][] = [
    [false, 'insert', 'patron_account_transactions', charge],
    [false, 'insert', 'patron_account_transactions', { ...charge, amount: -500 }],
    [
      false,
      'insert',
      'patron_account_transactions',
      { ...charge, transaction_type: 'payment', amount: -500 },
    ],
    [false, 'insert', 'patron_account_transactions', { ...charge, created_by: tenant.people.waiter.id }],
    [false, 'update', 'patron_accounts', { balance: 0 }, account_id],
    [true, 'insert', 'patrons', { customer_id: tenant.id, phone_number: '+27820000002' }],
    [
      false,
      'insert',
      'patrons',
      { customer_id: tenant.id, phone_number: '+27820000003', loyalty_points: 50_000 },
    ],
    [false, 'insert', 'patrons', { customer_id: tenant.id, phone_number: '+27820000004', price_level_id }],
    [false, 'update', 'patrons', { cumulative_spend: 50_000 }, patron_id],
    [false, 'insert', 'refund_vouchers', { ...voucher, voucher_code: 'MINE' }],
    [false, 'update', 'refund_vouchers', { remaining_balance: 5000 }, refund_voucher_id],
    [
      false,
      'insert',
      'voucher_redemptions',
      { tenant_id: tenant.id, refund_voucher_id, discount_amount: -900 },
    ],
    [false, 'insert', 'loyalty_transactions', { patron_id, transaction_type: 'earn', points_change: 900 }],
    [false, 'update', 'loyalty_stamp_cards', { stamps_collected: 10 }, card],
  ]
  for (const [may, change, table, row, id] of tries)
    expect(await does(cashier, change, table, row, id), `${change} ${table} ${JSON.stringify(row)}`).toBe(may)

  // Its code is all that a voucher is spent with.
  expect((await cashier.from('refund_vouchers').select('voucher_code')).data).toEqual([])

  const gift = {
    p_patron_id: patron_id,
    p_points: 50_000,
    p_transaction_type: 'adjust',
    p_description: 'Sorry',
  }
  // A function call answers with an error or a value instead of changed rows, so `does` is of no
  // use here. Both calls pass the same arguments, which leaves the person as the only difference.
  expect((await cashier.rpc('add_loyalty_points', gift)).error).toMatchObject({ code: '42501' })
  expect((await manager.rpc('add_loyalty_points', gift)).data).toBe(50_000)
})

it('gives no more points for a sale than the programme does, or did when the till last read it', async () => {
  const patron_id = await insert('patrons', { customer_id: shop.tenant.id, phone_number: '+27820000001' })
  const settings = await insert('loyalty_settings', { customer_id: shop.tenant.id, points_per_dollar: 2 })
  // Returns what this one sale added, not the balance, because all three sales go to the same
  // patron. The till states the points itself in `points_to_award`, and the test is about how far
  // that claim is believed.
  const sell = async (points_to_award: number) => {
    const before = await points()
    const loyalty = { patron_id, program_type: 'points_per_rand', points_to_award } as never
    await shop.ask('sync_sale', { item: { ...newSale(shop, { patron_id }), loyalty } })
    return (await points()) - before
  }
  const points = async () =>
    Number((await query('select loyalty_points from patrons where id = $1', patron_id))[0]!.loyalty_points)
  // The sale comes to 38, so at 2 points for each unit of money the claim of 50,000 is cut down to
  // 76.
  expect(await sell(50_000)).toBe(76)
  await query('update loyalty_settings set points_per_dollar = 0.5 where id = $1', settings)
  // At the new rate the sale is worth 0.5 × 38 = 19, but a till that has not read the change yet
  // may still claim the 76 of the former rate.
  expect(await sell(76)).toBe(76)
  // Moves the end of the former rate two months back instead of waiting. It is then too old to
  // count, and the same claim of 76 is cut to 19.
  await query(`update internal.former_loyalty_rates set ended_at = now() - interval '2 months'`)
  expect(await sell(76)).toBe(19)
})

it('keeps evidence from staff, and lets them write in their own name alone', async () => {
  const { id: tenant_id, branchId: branch_id, terminalId: terminal_id, people } = shop.tenant
  const me = people.cashier.id
  const boss = people.branch_manager.id
  // Makes a new session at each call, so every entry that uses it has a row of its own and no
  // earlier try can have changed it. The calls are awaited while the table below is being built,
  // so the sessions exist before the first try runs.
  const drawer = (user_id: string, status: string) =>
    insert('cash_register_sessions', { branch_id, user_id, status, closing_balance: 900 })
  const zRead = await insert('terminal_shift_closures', { branch_id, trading_date: '2026-01-05' })
  const shift = await insert('staff_attendance', { branch_id, user_id: people.waiter.id })
  const trail = { customer_id: tenant_id, branch_id, user_id: me, action_type: 'till_opened' }
  const event = { tenant_id, store_id: branch_id, event_type: 'void_processed', entity_type: 'void' }
  const counted = { branch_id, action: 'cash_count_submitted' }
  const report = { tenant_id, branch_id }
  const voided = { tenant_id, branch_id, voided_by: me, reason: 'Wrong table' }
  const hours = { clock_out: '2099-01-01T00:00:00Z' }
  const waste = { branch_id, product_id: shop.cola, quantity_change: -9, adjustment_type: 'waste' }
  const quote = await insert('quotes', { tenant_id, branch_id, customer_name: 'Anna' })
  // Where a table has an allowed entry, the refused ones near it mostly differ in a field or two,
  // which shows what the refusal hangs on. In `audit_logs`, for example, the cashier's own
  // `till_opened` passes, the same row under the manager's id does not, and neither does
  // `admin_user_deleted` under his own.
  const tries: [boolean, Change, string, object, string?][] = [
    [true, 'insert', 'audit_logs', trail],
    [false, 'insert', 'audit_logs', { ...trail, user_id: boss }],
    [false, 'insert', 'audit_logs', { ...trail, action_type: 'admin_user_deleted' }],
    [true, 'insert', 'events', { ...event, actor_user_id: me }],
    [false, 'insert', 'events', { ...event, actor_user_id: boss }],
    [true, 'insert', 'day_end_audit_log', { ...counted, performed_by: me }],
    [false, 'insert', 'day_end_audit_log', { ...counted, performed_by: boss }],
    [true, 'insert', 'terminal_access_logs', { terminal_id, admin_user_id: me, action: 'exit' }],
    [false, 'insert', 'terminal_access_logs', { terminal_id, admin_user_id: boss, action: 'exit' }],
    [
      false,
      'insert',
      'terminal_activity_reports',
      { ...report, uploaded_by: me, uploaded_by_name: 'The boss' },
    ],
    [true, 'insert', 'voids', voided],
    [false, 'insert', 'voids', { ...voided, status: 'approved' }],
    [false, 'insert', 'voids', { ...voided, approved_by: boss }],
    [false, 'insert', 'voids', { ...voided, voided_by: boss, status: 'approved' }],
    [true, 'insert', 'stock_adjustments', { ...waste, adjusted_by: me }],
    [false, 'insert', 'stock_adjustments', { ...waste, adjusted_by: boss }],
    [false, 'update', 'quotes', { voided_by: boss }, quote],
    [false, 'insert', 'waiter_tips', { branch_id, waiter_id: me, tip_amount: 500 }],
    [
      false,
      'insert',
      'trading_day_overrides',
      { branch_id, trading_date: '2026-01-04', manager_user_id: boss },
    ],
    [true, 'insert', 'cash_register_sessions', { branch_id, user_id: me }],
    [false, 'insert', 'cash_register_sessions', { branch_id, user_id: me, terminal_id }],
    [true, 'update', 'cash_register_sessions', { status: 'closed' }, await drawer(me, 'open')],
    [false, 'update', 'cash_register_sessions', { opening_balance: 100 }, await drawer(me, 'open')],
    [false, 'update', 'cash_register_sessions', { closing_balance: 0 }, await drawer(me, 'closed')],
    [false, 'update', 'cash_register_sessions', { status: 'closed' }, await drawer(boss, 'open')],
    [false, 'update', 'terminal_shift_closures', { cash_counted: 0 }, zRead],
    [false, 'insert', 'staff_attendance', { branch_id, user_id: me, clock_in: '2026-01-05T05:00:00Z' }],
    [false, 'update', 'staff_attendance', hours, shift],
    [
      false,
      'insert',
      'cash_reconciliations',
      { session_id: await drawer(boss, 'closed'), reconciled_by: boss },
    ],
  ]
  for (const [may, change, table, row, id] of tries)
    expect(await does(cashier, change, table, row, id), `${change} ${table} ${JSON.stringify(row)}`).toBe(may)

  expect(
    await does(manager, 'update', 'cash_register_sessions', { variance: 0 }, await drawer(me, 'closed')),
  ).toBe(true)
  // This closure and the shift below are the very rows that the cashier was refused, with the same
  // values. That the manager succeeds shows that the person was the reason and not the row.
  expect(await does(manager, 'update', 'terminal_shift_closures', { cash_counted: 0 }, zRead)).toBe(true)
  expect(await does(manager, 'update', 'staff_attendance', hours, shift)).toBe(true)

  // Who is at work is known to colleagues; where they live is not.
  await query(
    `update profiles set address_line_1 = '1 Long St', emergency_contact_phone = '+27820000009' where id = $1`,
    boss,
  )
  const { data } = await cashier
    .from('profiles')
    .select('full_name, address_line_1, emergency_contact_phone')
    .eq('id', boss)
  // The colleague's row is returned with the name, and the private columns are null although they
  // were filled just before. They are blanked out one by one: the row is not hidden and the
  // request does not fail.
  expect(data).toEqual([
    { full_name: people.branch_manager.fullName, address_line_1: null, emergency_contact_phone: null },
  ])
})

it('keeps the switch for marketing and the legal record the same', async () => {
  const { id } = shop.tenant.people.cashier
  const signedUp = { user_id: id, document_type: 'marketing', document_version: '1.0' }
  // This is one marketing record put in by hand. Turning on the switch in the profile below must
  // add another by itself, which is why two withdrawn ones are expected later.
  await insert('legal_acceptances', signedUp)
  await insert('legal_acceptances', { ...signedUp, document_type: 'terms' })
  await query(
    `update profiles set marketing_consent = true, marketing_consent_version = '1.0' where id = $1`,
    id,
  )
  // `withdrawn_at is null` sorts false before true, so withdrawn records come first and valid ones
  // after them, each group by document type. The expected lists below rely on that order.
  const record = () =>
    query(
      `select document_type as type, document_version as version, withdrawn_reason as withdrawn from legal_acceptances
       where user_id = $1 order by withdrawn_at is null, document_type`,
      id,
    )
  const [terms, marketing] = ['terms', 'marketing'].map((type) => ({ type, version: '1.0', withdrawn: null }))
  const withdrawn = { ...marketing, withdrawn: 'user_requested' }
  await does(cashier, 'update', 'profiles', { marketing_consent: false }, id)
  // Turning the switch off withdraws both marketing records and leaves the terms alone.
  expect(await record()).toEqual([withdrawn, withdrawn, terms])
  await does(cashier, 'update', 'profiles', { marketing_consent: true }, id)
  // Turning it on again does not revive a withdrawn record but adds a new one, so the history of
  // consent stays readable.
  expect(await record()).toEqual([withdrawn, withdrawn, marketing, terms])
})

it('shows nobody the template of a face, and lets people remove their own ways to sign in but not make them', async () => {
  const { id: user_id } = shop.tenant.people.cashier
  const face = { user_id, embedding: '[0.1]', browser_digest: 'digest', user_agent: 'Phone' }
  const passkey = { user_id, credential_id: 'c', public_key: 'k' }
  const [mine, key] = [await insert('face_credentials', face), await insert('webauthn_credentials', passkey)]
  const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
  // The owner of the face and a global administrator get the same answer: the row is there, but
  // its template and digest are null.
  for (const person of [cashier, operator]) {
    const { data } = await person.from('face_credentials').select('embedding, browser_digest')
    expect(data).toEqual([{ embedding: null, browser_digest: null }])
  }
  // Read directly, the template is still stored. The nulls above therefore come from the way it is
  // read, not from a value that was lost on insert.
  const found = await query('select embedding from face_credentials where id = $1', mine)
  expect(found).toEqual([{ embedding: [0.1] }])

  // The deletions come last, since the refused updates need both rows in place. The new passkey
  // has another `credential_id`, so a clash with the existing one cannot be what stops it.
  const tries: [boolean, Change, string, object, string?][] = [
    [false, 'insert', 'face_credentials', face],
    [false, 'update', 'face_credentials', { embedding: [0.2] }, mine],
    [false, 'insert', 'webauthn_credentials', { ...passkey, credential_id: 'd' }],
    [false, 'update', 'webauthn_credentials', { credential_id: 'd' }, key],
    [false, 'insert', 'biometric_audit_log', { user_id }],
    [true, 'delete', 'face_credentials', {}, mine],
    [true, 'delete', 'webauthn_credentials', {}, key],
  ]
  for (const [may, change, table, row, id] of tries) {
    expect(await does(cashier, change, table, row, id), `${change} ${table}`).toBe(may)
  }
  const log = await query(
    'select method, event, user_agent from biometric_audit_log where user_id = $1',
    user_id,
  )
  // Four entries are two enrolments, logged when the rows were inserted directly, and two
  // deletions by the cashier. The refused tries leave none, and the test never writes to this log
  // successfully itself.
  expect(log).toHaveLength(4)
  expect(log).toContainEqual({ method: 'face_camera', event: 'enroll', user_agent: 'Phone' })
  expect(log).toContainEqual({ method: 'webauthn', event: 'delete', user_agent: null })
})

it('writes a till action under staff of its branch, and one from elsewhere under who sends it', async () => {
  const { people, branchId } = shop.tenant
  // Belongs to the same company but to a second branch, which makes him a stranger to the till of
  // the first.
  const colleague = await newPerson(backend, 'cashier', {
    tenantId: shop.tenant.id,
    branchId: await insert('branches', { customer_id: shop.tenant.id, name: 'Second', code: 'SECOND' }),
  })
  // Sends the same kind of request as `shop.ask`, but with the manager's client, so that sender
  // and named staff differ.
  const asManager = asker(manager, { branchId })
  const opened = { actionType: 'till_opened', details: {} }
  for (const staffId of [people.waiter.id, colleague.id])
    await shop.ask('write_till_audit', { ...opened, staffId })
  await asManager('write_till_audit', { ...opened, staffId: people.waiter.id })
  const written = await query(
    'select user_id from audit_logs where branch_id = $1 order by created_at',
    branchId,
  )
  // In order: the waiter belongs to the branch and is named; the colleague from the other branch
  // is not accepted, so the entry names nobody; the manager named the waiter, but the entry goes
  // under the manager who sent it.
  expect(written.map(({ user_id }) => user_id)).toEqual([people.waiter.id, null, people.branch_manager.id])
  // `actionType` stands after the spread and so replaces `till_opened`. The answer must be a plain
  // refusal, the same that a direct insert of this action into `audit_logs` meets.
  const forged = await shop.ask('write_till_audit', { ...opened, actionType: 'admin_user_deleted' })
  expect(forged).toMatchObject({ ok: false, code: 'INVALID' })
})

describe('whoever wants to be believed', () => {
  it('neither decides by himself what head office decides nor writes down what others did', async () => {
    const { id: tenant_id, branchId, people } = shop.tenant
    const franchisee = await clientFor(
      backend,
      await newPerson(backend, 'franchisee_admin', { tenantId: tenant_id, branchId }),
    )
    const owner = await clientFor(backend, people.customer_admin)
    // Without a book its takings are missing from the company's.
    const book_id = await insert('accounting_books', { customer_id: tenant_id, name: 'Ledger' })
    await query('update branches set book_id = $2 where id = $1', branchId, book_id)
    const at = { tenant_id, store_id: branchId }
    const refund = await insert('refunds', { tenant_id, branch_id: branchId, status: 'pending' })
    const event = { ...at, actor_user_id: people.cashier.id, entity_type: 'approval_request' }
    const entry = { customer_id: tenant_id, user_id: people.cashier.id, action_type: 'branch_deleted' }
    // Each case names its own client, so one table can compare people. Pairs differ by little: a
    // store request is accepted without a status and refused when it arrives as approved, and a
    // cashier may record that approval was asked for but not that it was given. The owner takes
    // the branch from its franchisee only after the franchisee's own tries on it.
    const cases: [Client, boolean, Change, string, object, string?][] = [
      [franchisee, false, 'update', 'refunds', { status: 'processed' }, refund],
      [franchisee, false, 'insert', 'store_requests', { ...at, status: 'approved' }],
      [franchisee, true, 'insert', 'store_requests', at],
      [franchisee, false, 'update', 'branches', { book_id: null }, branchId],
      [franchisee, true, 'update', 'branches', { trading_as: 'Pie Corner' }, branchId],
      [owner, true, 'update', 'branches', { franchisee_id: null, ownership_type: 'corporate' }, branchId],
      [cashier, false, 'insert', 'events', { ...event, event_type: 'approval_approved' }],
      [cashier, true, 'insert', 'events', { ...event, event_type: 'approval_requested' }],
      [cashier, false, 'insert', 'audit_logs', { ...entry, table_name: 'pos_terminal' }],
      [cashier, true, 'insert', 'audit_logs', { ...entry, created_at: '2020-01-01' }],
    ]
    for (const [person, may, ...change] of cases) {
      expect(await does(person, ...change), JSON.stringify(change)).toBe(may)
    }
    // The accepted entry claimed to be from 2020, yet its stored time must lie within the last
    // hour. A single row also shows that the refused entry left nothing behind.
    expect(
      await query(
        `select created_at > now() - interval '1 hour' as "isNow" from audit_logs where user_id = $1`,
        people.cashier.id,
      ),
    ).toEqual([{ isNow: true }])
  })

  it('leaves a trace where he takes the name of a colleague', async () => {
    const { cashier: thief, waiter } = shop.tenant.people
    expect(await does(cashier, 'update', 'profiles', { full_name: waiter.fullName }, thief.id)).toBe(true)
    const { data } = await manager.from('security_audit_log').select('action_type, user_name, reason')
    // The rename itself is allowed, so the log has to keep both names: the new one as the user's
    // name and the old one in the reason.
    expect(data).toEqual([
      { action_type: 'user_renamed', user_name: waiter.fullName, reason: `Was called ${thief.fullName}` },
    ])
  })

  it('loses no till from the day end while its drawer is open', async () => {
    const { id: tenantId, branchId, terminalId } = shop.tenant
    const franchisee = await clientFor(
      backend,
      await newPerson(backend, 'franchisee_admin', { tenantId, branchId }),
    )
    const shift = { branch_id: branchId, terminal_id: terminalId, status: 'open', opened_at: new Date() }
    await insert('cash_register_sessions', shift)
    // This refusal is not a 42501, so `does` throws it instead of answering false, and the test
    // has to expect a rejection.
    await expect(does(franchisee, 'delete', 'terminals', {}, terminalId)).rejects.toMatchObject({
      message: expect.stringContaining('has not been counted yet'),
    })
    // Switching the till off is allowed while the drawer is open. The view queried next must still
    // list it as not closed, so the day end cannot lose it that way.
    expect(await does(franchisee, 'update', 'terminals', { is_active: false }, terminalId)).toBe(true)
    expect(
      await query(
        `select is_closed from v_terminal_shift_status
         where branch_id = $1 and trading_date = internal.day_of(now())`,
        branchId,
      ),
    ).toEqual([{ is_closed: false }])
    // Closing the session was the missing step: the same deletion by the same person now goes
    // through.
    await query(`update cash_register_sessions set status = 'closed' where branch_id = $1`, branchId)
    expect(await does(franchisee, 'delete', 'terminals', {}, terminalId)).toBe(true)
  })
})

it('notes in the security log what was risky, once for each upload', async () => {
  const { id: tenant_id, branchId: branch_id, people } = shop.tenant
  const { saleId } = await shop.ask('sync_sale', { item: newSale(shop) })
  const done = { voided_by: people.cashier.id, approved_by: people.branch_manager.id, reason: 'Wrong card' }
  await insert('voids', { tenant_id, branch_id, sale_id: saleId, ...done })
  await insert('refunds', {
    tenant_id,
    branch_id,
    original_sale_id: saleId,
    total_amount: 18,
    reason: 'Stale',
  })
  // The sale's id doubles as the id of this upload, and the upload is sent twice below to show
  // that it is noted once. Its amount of 1e300 is absurdly large; the entry must be kept all the
  // same, with the amount left null.
  const reset = {
    id: saleId,
    actionType: 'pos_hard_reset',
    staffId: people.waiter.id,
    details: { total_amount: 1e300, reason: 'Frozen' },
  }
  for (const _ of [1, 2]) await shop.ask('write_till_audit', reset)
  // An action type that the server does not know is noted too, with medium risk, and not turned
  // away.
  await shop.ask('write_till_audit', { actionType: 'of_a_newer_till', details: {} })

  const { data } = await manager
    .from('security_audit_log')
    .select('action_type, entity_type, user_name, amount, reason, risk_level')
    .order('created_at')
  // Five writes lead to four entries because the repeated reset counts once. The void brought no
  // amount of its own, so the 38 is that of the sale, and its `user_name` joins whoever voided
  // with whoever allowed it.
  expect(data).toEqual([
    {
      action_type: 'void_after_payment',
      entity_type: 'sale',
      user_name: `${people.cashier.fullName}, allowed by ${people.branch_manager.fullName}`,
      amount: 38,
      reason: 'Wrong card',
      risk_level: 'high',
    },
    expect.objectContaining({ action_type: 'sale_refunded', amount: 18, risk_level: 'medium' }),
    expect.objectContaining({ user_name: people.waiter.fullName, amount: null, risk_level: 'high' }),
    expect.objectContaining({ action_type: 'of_a_newer_till', risk_level: 'medium' }),
  ])
})

it('keeps what a paid sale was before a manager changed or removed it', async () => {
  const { branchId, people } = shop.tenant
  const { saleId } = await shop.ask('sync_sale', { item: newSale(shop) })
  const [payment] = await query('select id from pos_payments where sale_id = $1', saleId)
  // The sequence shapes the result: the first change sets the total to 1, so the deletion at the
  // end finds 1 as the former value and no longer 38.
  const changes: [Change, string, object, string][] = [
    ['update', 'sales', { total_amount: 1 }, saleId],
    ['update', 'pos_payments', { amount: 1 }, payment!.id as string],
    ['delete', 'sales', {}, saleId],
  ]
  for (const change of changes) expect(await does(manager, ...change)).toBe(true)
  // The changed payment is looked up by the id of its sale, so one query returns the whole story.
  // Its old data has no `total_amount`, and `coalesce` falls back to `amount`.
  expect(
    await query(
      `select action_type as action, coalesce(old_data -> 'total_amount', old_data -> 'amount') as was, user_id as by
       from audit_logs where record_id = $1 order by created_at`,
      saleId,
    ),
  ).toEqual([
    { action: 'paid_sale_changed', was: 38, by: people.branch_manager.id },
    { action: 'paid_sale_changed', was: 38, by: people.branch_manager.id },
    { action: 'paid_sale_deleted', was: 1, by: people.branch_manager.id },
  ])
  const risks = await query(
    'select risk_level as level from security_audit_log where branch_id = $1 order by created_at',
    branchId,
  )
  // Both changes count as high risk, and removing the sale as critical.
  expect(risks.map(({ level }) => level)).toEqual(['high', 'high', 'critical'])
})
