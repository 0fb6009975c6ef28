/*
 * Saves data on a running test backend, damages or deletes it, restores it and compares the
 * database with what it was. The usual path is that a shop is opened, somebody backs up, rows are
 * changed afterwards, and a query for the figures is run before and after the restore. Backend and
 * operator are made once in `beforeAll` and shared, so the tests work on companies of their own or
 * on the demonstration company, and a test that alters a table or a function has to put it back
 * for those that follow.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { readAccessList } from '../../access/list'
import { DEMO_TENANT_ID } from '../../seed/company'
import { TRAINING_TENANT_ID } from '../../seed/demonstration/training'
import { type Backend, clientFor, newPerson, startTestBackend, takeWallets, trustDevice } from '../../testing'
import { deleteDemonstrationPart } from '../demonstration/deletion'
import { newSale, openShop } from '../sync-terminal-data/fixtures'
import { backUp, restore } from './fixtures'
import { readCatalogue } from './tables'

let backend: Backend
let operator: Awaited<ReturnType<typeof clientFor>>
beforeAll(async () => {
  backend = await startTestBackend()
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(() => backend.close())

/**
 * Goes to the database directly and not through a signed-in client, so a test can set up and
 * damage rows whatever the rights of its people are.
 */
const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

describe('a shop that went on selling', () => {
  it('gets back what it lost, and keeps what it has done since', async () => {
    const shop = await openShop(backend)
    const { tenant } = shop
    const owner = await clientFor(backend, tenant.people.customer_admin)
    const { cashier, branch_manager: manager } = tenant.people
    await rowsOf('select internal.equip_branch($1)', [tenant.branchId])
    const revoked = await trustDevice(backend, tenant)
    const first = newSale(shop)
    expect(await shop.ask('sync_sale', { item: first })).toMatchObject({ ok: true })
    // Holds one sale, the old names and codes, and the rights as they are now. All that follows
    // happens after it.
    const [backup] = await backUp(backend, owner)

    for (let n = 0; n < 2; n++) await shop.ask('sync_sale', { item: newSale(shop) })
    // Three changes that a restore must leave alone: a new code, a dismissal and a till that is no
    // longer trusted. Brought back from the backup, the old rows would return rights that have
    // been taken away.
    await rowsOf('update profiles set waiter_code = $2 where id = $1', [cashier.id, '9931'])
    await rowsOf('delete from user_assignments where user_id = $1', [manager.id])
    await rowsOf('delete from terminal_trusted_devices where device_id = $1', [revoked.deviceId])
    // An import whose lines had slipped by one.
    await rowsOf(`update products set name = 'Wrong import', sku = id::text where customer_id = $1`, [
      tenant.id,
    ])
    // The two codes end up swapped: the cola has that of the bread, and the bread has `Cola`. A
    // code may occur once in a company, so the restore can't simply write one product after the
    // other. The update above, which sets each code to the row's id, frees both codes first.
    await rowsOf(
      `update products set sku = case id when $1 then 'Brown bread' else 'Cola' end where id in ($1, $2)`,
      [shop.cola, shop.bread],
    )
    const [sale] = await rowsOf<{ id: string }>('select id from sales where client_sale_id = $1', [
      first.client_sale_id,
    ])
    // Deleting also undoes what the sale did: its 2 colas return to the stock, and its turnover
    // leaves the books.
    const { data } = await operator.functions.invoke('delete-sale-cascade', { body: { sale_id: sale!.id } })
    expect(data).toMatchObject({ success: true })

    // Reads the stock of cola twice, as the quantity kept and as the sum of its movements, since a
    // restore that mended only one would leave the two apart.
    const state = async () =>
      (
        await rowsOf<Record<string, unknown>>(
          `select
             (select quantity from branch_stock where product_id = $1) as "colas",
             (select sum(quantity) from stock_movements where product_id = $1) as "colas on the record card",
             (select count(*)::int from sales where branch_id = $2) as "sales",
             (select sum(balance) from accounts where account_code = '4100'
               and book_id = (select book_id from branches where id = $2)) as "turnover in the books",
             (select concat_ws(' ', name, sku) from products where id = $1) as "name",
             (select waiter_code from access.profiles where id = $3) as "code",
             (select count(*)::int from user_assignments where user_id = $4) as "places of the dismissed",
             (select count(*)::int from terminal_trusted_devices where device_id = $5) as "revoked tills"`,
          [shop.cola, tenant.branchId, cashier.id, manager.id, revoked.deviceId],
        )
      )[0]
    const before = await state()
    // Three sales of 2 colas each brought 10 down to 4, and the deleted one gave 2 back, which
    // makes 6. Each sale counts 35.39 in the books, so the two that are left make 70.78.
    expect(before).toMatchObject({ colas: 6, sales: 2, 'turnover in the books': 70.78 })

    // The third argument asks for a dry run, which must change nothing.
    const dryRun = await restore(owner, backup!, true)
    expect(await state()).toEqual(before)
    const report = await restore(owner, backup!)
    // What the dry run foretold has to come true: only the flag and the id of the restore may
    // differ.
    expect({ ...report, dryRun: true }).toMatchObject({ ...dryRun, restoreId: expect.any(String) })
    // The backup knows just the deleted sale. The two made since are not in it, so they are not
    // attempted and stay as they are.
    expect(report).toMatchObject({
      tablesWithErrors: 0,
      details: { sales: { restored: 1, attempted: 1, errors: [] } },
    })
    // All three sales count again: 10 - 3 × 2 = 4 colas, and 3 × 35.39 = 106.17. The product has
    // its old name and code back, while the new code of the cashier, the dismissal and the revoked
    // till stand.
    expect(await state()).toEqual({
      colas: 4,
      'colas on the record card': 4,
      sales: 3,
      'turnover in the books': 106.17,
      name: 'Cola Cola',
      code: '9931',
      'places of the dismissed': 0,
      'revoked tills': 0,
    })
  })
})

it('charges a member again for a sale that was deleted and comes back, unless he has spent the money since', async () => {
  const shop = await openShop(backend)
  const { id: tenantId, branchId } = shop.tenant
  const owner = await clientFor(backend, shop.tenant.people.customer_admin)
  await rowsOf('select internal.equip_branch($1)', [branchId])
  await takeWallets(backend, shop.tenant)
  // Makes the member and all that he can pay from in one statement: an account with a limit of
  // 500, a wallet and a voucher of 10. The `patron_id` of the wallet is the id of the app profile,
  // not that of the member, hence the chain through `profile`.
  const [member] = await rowsOf<Record<'id' | 'account' | 'wallet' | 'voucher', string>>(
    `with member as (
         insert into patrons (customer_id, name, phone_number) values ($1, 'Thandi', '0824445566') returning id),
       account as (
         insert into patron_accounts (customer_id, patron_id, credit_limit) select $1, id, 500 from member returning id),
       profile as (insert into patron_app_profiles (customer_id, patron_id) select $1, id from member returning id),
       wallet as (insert into patron_wallets (customer_id, patron_id) select $1, id from profile returning id),
       voucher as (
         insert into refund_vouchers (tenant_id, voucher_code, original_amount, remaining_balance)
         values ($1, 'VCH-1', 10, 10) returning id)
     select member.id, account.id as account, wallet.id as wallet, voucher.id as voucher
     from member, account, wallet, voucher`,
    [tenantId],
  )
  const { id, account, wallet, voucher } = member!
  await rowsOf(`insert into loyalty_settings (customer_id, program_type) values ($1, 'points_per_rand')`, [
    tenantId,
  ])
  await rowsOf(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, 30, 'topup')`,
    [wallet],
  )
  const item = newSale(shop, { patron_id: id, payment_method: 'split' })
  // The parts add up to the whole sale, 20 + 8 + 10 = 38, and each comes from another place that a
  // deletion has to pay back and a restore has to charge again.
  item.pos_payments = Object.entries({ account: 20, wallet: 8, voucher: 10 }).map(
    ([payment_method, amount]) => ({
      id: randomUUID(),
      payment_method,
      amount,
    }),
  )
  item.loyalty = {
    patron_id: id,
    settings: null,
    program_type: 'points_per_rand',
    points_to_award: 38,
    stamps: 0,
    description: null,
  }
  // Built from the sale's own id, which ties the charge to a sale that is sent only afterwards.
  // The charge brings the wallet from 30 to 22.
  const clientChargeId = `wal_${item.client_sale_id}`
  await shop.ask('charge_patron_wallet', { patronId: id, amount: 8, clientChargeId })
  const { saleId } = await shop.ask('sync_sale', { item })
  // Needs the id that the sale got on the server, so it can only be written now. It uses up the
  // voucher of 10.
  await rowsOf(
    `insert into voucher_redemptions (tenant_id, branch_id, refund_voucher_id, sale_id, discount_amount)
     values ($1, $2, $3, $4, 10)`,
    [tenantId, branchId, voucher, saleId],
  )

  // What the member owes is read from his account and from the books, which must agree after each
  // step.
  const state = async () =>
    (
      await rowsOf(
        `select loyalty_points::float as points, cumulative_spend::float as spent,
           (select balance::float from patron_accounts where id = $2) as owes,
           (select sum(balance)::float from accounts join accounting_books as book on book.id = book_id
             where book.customer_id = $5 and account_code = '1300') as "owes by the books",
           internal.wallet_balance($3)::float as wallet,
           (select remaining_balance::float from refund_vouchers where id = $4) as voucher
         from patrons where id = $1`,
        [id, account, wallet, voucher, tenantId],
      )
    )[0]
  const deleteSale = () => operator.functions.invoke('delete-sale-cascade', { body: { sale_id: saleId } })
  // The state with the sale in place: 38 points for 38 spent, 20 on the account, 30 - 8 = 22 in
  // the wallet and nothing left of the voucher.
  const sold = { points: 38, spent: 38, owes: 20, 'owes by the books': 20, wallet: 22, voucher: 0 }
  expect(await state()).toEqual(sold)
  const [backup] = await backUp(backend, owner)
  // The second round shows that a sale which has come back can be deleted and restored like a new
  // one, with nothing charged or paid back twice.
  for (let time = 0; time < 2; time++) {
    await deleteSale()
    // Without the sale the wallet is at 22 + 8 = 30 again, the voucher at its full 10, and points,
    // spending and debt at zero.
    expect(await state()).toEqual({
      ...sold,
      points: 0,
      spent: 0,
      owes: 0,
      'owes by the books': 0,
      wallet: 30,
      voucher: 10,
    })
    const report = await restore(owner, backup!)
    expect(Object.values(report.details).flatMap(({ errors }) => errors)).toEqual([])
    expect(await state()).toEqual(sold)
  }

  // The deletion pays the 8 back into the wallet, and the member then spends all 30. A restore now
  // finds nothing there to take the 8 from.
  await deleteSale()
  await rowsOf(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, -30, 'purchase')`,
    [wallet],
  )
  const { details } = await restore(owner, backup!)
  // The restore doesn't fail for this. It reports the sum that it could not charge, and the sale
  // it belongs to, among the errors of the stock movements.
  expect(details.stock_movements!.errors).toEqual([
    expect.stringContaining('R8.00 of sale OFF-001 went back to an app wallet'),
  ])
  // The rest of the sale is back as before, and the wallet stays at 0 instead of falling to -8.
  expect(await state()).toEqual({ ...sold, wallet: 0 })
})

it('counts what comes back in the sums that are kept beside it', async () => {
  const shop = await openShop(backend)
  const { id, branchId, people } = shop.tenant
  const owner = await clientFor(backend, people.customer_admin)
  await rowsOf('select internal.equip_branch($1)', [branchId])
  await shop.ask('sync_sale', { item: newSale(shop) })
  // PostgreSQL carries out each insert of a `with` whether or not the main query reads it, so the
  // empty `select` at the end is enough. The account opens with 100 and gets a line of 50.
  await rowsOf(
    `with account as (
         insert into bank_accounts (book_id, name, opening_balance) select book_id, 'Cheque', 100 from branches
         where id = $2 returning id),
       line as (
         insert into bank_transactions (bank_account_id, transaction_date, description, amount)
         select id, '2027-01-01', 'Card takings', 50 from account),
       employee as (
         insert into hr_employees (tenant_id, branch_id, employee_number, first_name, last_name)
         values ($1, $2, 'E-1', 'Thabo', 'Mokoena') returning id),
       kind as (insert into hr_leave_types (tenant_id, name, code) values ($1, 'Study', 'STUDY') returning id),
       balance as (
         insert into hr_leave_balances (tenant_id, employee_id, leave_type_id, cycle_start_date, cycle_end_date)
         select $1, employee.id, kind.id, '2027-01-01', '2027-12-31' from employee, kind)
     select`,
    [id, branchId],
  )
  // This has to be a statement of its own: the parts of one `with` don't see the rows that the
  // others insert in their tables, and the leave balance is read from its table here.
  await rowsOf(
    `insert into hr_leave_requests (tenant_id, employee_id, leave_type_id, start_date, end_date, status)
     select tenant_id, employee_id, leave_type_id, '2027-02-01', '2027-02-03', 'approved' from hr_leave_balances where tenant_id = $1`,
    [id],
  )
  const sums = () =>
    rowsOf(
      `select current_balance::float as bank, taken_days::float as leave,
         (select sum(quantity)::float from branch_stock where branch_id = branches.id) as stock
       from bank_accounts join branches using (book_id) join hr_leave_balances on tenant_id = customer_id where customer_id = $1`,
      [id],
    )
  // The bank has 100 + 50 = 150, the leave from the 1st to the 3rd of February takes 3 days, and
  // the sale took 3 pieces out of a stock of 20.
  expect(await sums()).toEqual([{ bank: 150, leave: 3, stock: 17 }])
  const [backup] = await backUp(backend, owner)
  // Only the lines go, while the bank account, the leave balance and the sale itself stay. The
  // sums follow at once, back to 100, 0 and 20.
  await rowsOf('delete from bank_transactions where description = $1', ['Card takings'])
  await rowsOf('delete from hr_leave_requests where tenant_id = $1', [id])
  await rowsOf('delete from sale_items where sale_id in (select id from sales where branch_id = $1)', [
    branchId,
  ])
  expect(await sums()).toEqual([{ bank: 100, leave: 0, stock: 20 }])
  // The first restore brings the lines back, and the sums must grow with them. The second finds
  // them all there and must not count them again, which would give a bank balance of 200, for
  // example.
  for (let time = 0; time < 2; time++) {
    await restore(owner, backup!)
    expect(await sums()).toEqual([{ bank: 150, leave: 3, stock: 17 }])
  }
})

it('forgets again who asked for that, with what came back of him', async () => {
  const { tenant } = await openShop(backend)
  const [{ id }] = (await rowsOf<{ id: string }>(
    `insert into patrons (customer_id, name, phone_number) values ($1, 'Lerato', '0821112233') returning id`,
    [tenant.id],
  )) as [{ id: string }]
  const names = () => rowsOf('select customer_name from sales where patron_id = $1', [id])
  await rowsOf(
    `insert into sales (branch_id, patron_id, customer_name, total_amount) values ($1, $2, 'Lerato', 10)`,
    [tenant.branchId, id],
  )
  const owner = await clientFor(backend, tenant.people.customer_admin)
  const [backup] = await backUp(backend, owner)
  // Asked for only after the backup, which therefore still holds the name.
  await rowsOf(
    `insert into patron_deletion_requests (customer_id, patron_id, estimated_completion_at) values ($1, $2, now())`,
    [tenant.id, id],
  )
  await rowsOf('select internal.forget_member()')
  // The sale is removed so that the restore has to fetch it, name included, from the backup.
  await rowsOf('delete from sales where patron_id = $1', [id])

  await restore(owner, backup!)
  expect(await names()).toEqual([{ customer_name: 'Lerato' }])
  // The request was dealt with before the restore. It must be taken up once more, or the name that
  // came back would stay for good.
  await rowsOf('select internal.forget_member()')
  expect(await names()).toEqual([{ customer_name: null }])
})

describe('a backup', () => {
  /** All that comes back, of all companies, as one text for each table. */
  async function contents(): Promise<Record<string, string>> {
    // One entry for each saved table. Two such records are equal only if the same tables hold the
    // same rows, and a difference names the table.
    const found: Record<string, string> = {}
    for (const { name, home, rule } of (await readCatalogue(backend.context.db)).saved) {
      // What is done to a company is noted there.
      if (name === 'audit_logs') continue
      // The rows are sorted as text before they are hashed, so their order in the table plays no
      // part. Columns that a backup withholds are left out, since they can't come back. For an
      // empty table `string_agg` gives null and so does the whole expression, which still compares
      // equal to another empty one.
      const [all] = await rowsOf<{ rows: string }>(
        `select count(*) || ' ' || md5(string_agg(row, ' ' order by row)) as rows
         from (select (to_jsonb(t) - $1::text[])::text as row from ${home} t) found`,
        [rule.withheld],
      )
      found[name] = all!.rows
    }
    return found
  }

  // A company is deleted in parts, one with each call, so the function is called until it reports
  // that it is done.
  async function deleteDemo(): Promise<void> {
    for (;;) {
      const { data } = await operator.functions.invoke('delete-customer', {
        body: { customer_id: DEMO_TENANT_ID },
      })
      expect(data).toMatchObject({ success: true })
      if (data.done) return
    }
  }

  it('brings back a deleted company to the last digit, or nothing of it', async () => {
    // Nobody misses where it has trained, and no backup holds that.
    const { db } = backend.context
    while (await db.transaction((sql) => deleteDemonstrationPart(sql, TRAINING_TENANT_ID)));
    const before = await contents()
    await backUp(backend, operator)
    const [{ id }] = (await rowsOf<{ id: string }>(
      `select id from system_backups where customer_id = $1 and backup_scope = 'customer'`,
      [DEMO_TENANT_ID],
    )) as [{ id: string }]
    await deleteDemo()
    const without = await contents()
    expect(without).not.toEqual(before)

    // The restore needs this function. Under another name it is not found, and the restore breaks
    // off.
    const step = 'function internal.settle_restored'
    await rowsOf(`alter ${step} rename to cut_off`)
    // The `finally` gives the function its name back even where the expectation fails; without it,
    // the later restores on this backend would break as well.
    await expect(restore(operator, id))
      .rejects.toThrow('Something went wrong')
      .finally(() => rowsOf('alter function internal.cut_off rename to settle_restored'))
    // A restore that broke off leaves no trace: each table is as it was before the attempt.
    expect(await contents()).toEqual(without)

    const report = await restore(operator, id)
    expect(report.tablesWithErrors).toBe(0)
    expect(await contents()).toEqual(before)
    // The record of the backup has outlived the deletion of its company, and still names it.
    expect(await rowsOf('select customer_id, status from system_backups where id = $1', [id])).toEqual([
      { customer_id: DEMO_TENANT_ID, status: 'restored' },
    ])
    // A whole company is saved, deleted and restored: on a busy machine that takes minutes.
  }, 240_000)

  it('leaves out what has no place any more, and outlives a release', async () => {
    const { tenant, cola, bread } = await openShop(backend)
    const owner = await clientFor(backend, tenant.people.customer_admin)
    // The cola has barcode 600, the bread 601 and 602. Each of the three meets another fate below.
    await rowsOf(
      `insert into product_barcodes (product_id, barcode) values ($1, '600'), ($2, '601'), ($2, '602')`,
      [cola, bread],
    )
    await rowsOf('alter table price_levels add column of_an_earlier_release text')
    await rowsOf(`insert into price_levels (tenant_id, name) values ($1, 'Staff')`, [tenant.id])
    const [backup] = await backUp(backend, owner)
    // The backup now holds a column that the table has lost, and lacks one that the table has
    // gained. The first must be passed over, and the second must get its default of 7.
    await rowsOf(
      'alter table price_levels drop column of_an_earlier_release, add column newer integer default 7',
    )
    await rowsOf('delete from price_levels where tenant_id = $1', [tenant.id])
    await rowsOf('delete from products where customer_id = $1', [tenant.id])
    // While the old products are gone, one new product takes the code `Cola` and another the
    // barcode 602.
    await rowsOf(
      `insert into products (customer_id, name, sku, barcode) values ($1, 'New cola', 'Cola', null), ($1, 'Rolls', 'Rolls', '602')`,
      [tenant.id],
    )

    const { details } = await restore(owner, backup!)
    // The bread comes back. The cola can't, as its code belongs to `New cola` now, and the newer
    // row wins.
    expect(details.products).toEqual({
      restored: 1,
      attempted: 2,
      errors: [`Taken by another row now: (customer_id, sku)=(${tenant.id}, Cola)`],
    })
    // 600 belonged to the cola, which did not come back, and 602 is now on the `Rolls`, in the
    // products table itself. Only 601 is left to restore. One row that fails doesn't stop the
    // others.
    expect(details.product_barcodes).toEqual({
      restored: 1,
      attempted: 3,
      errors: [
        'Names a row of products that is neither here nor in the backup',
        'Taken by another product now: barcode 602',
      ],
    })
    expect(
      await rowsOf('select barcode from product_barcodes where product_id in ($1, $2)', [cola, bread]),
    ).toEqual([{ barcode: '601' }])
    expect(await rowsOf('select name, newer from price_levels where tenant_id = $1', [tenant.id])).toEqual([
      { name: 'Staff', newer: 7 },
    ])
    // Puts the table back as it was, for the tests that follow on the same backend.
    await rowsOf('alter table price_levels drop column newer')
  })

  it('is there for those who administer what it holds', async () => {
    const { tenant } = await openShop(backend)
    const neighbour = await openShop(backend)
    const [{ id: branchId }] = (await rowsOf<{ id: string }>(
      `insert into branches (customer_id, name, code) values ($1, 'Franchise', 'F') returning id`,
      [tenant.id],
    )) as [{ id: string }]
    const franchisee = await newPerson(backend, 'franchisee_admin', { tenantId: tenant.id, branchId })
    const owner = await clientFor(backend, tenant.people.customer_admin)
    // One run of the owner makes three backups, which the query below finds: one of the whole
    // company and one for each of its two branches. The first id is that of the company.
    const [whole] = await backUp(backend, owner)
    const clients = {
      operator,
      owner,
      franchisee: await clientFor(backend, franchisee),
      manager: await clientFor(backend, tenant.people.branch_manager),
      neighbour: await clientFor(backend, neighbour.tenant.people.customer_admin),
    }
    // Sorted by `what`, so the first row is the backup of the company. The steps at the end rely
    // on that.
    const backups = await rowsOf<{ id: string; storage_path: string; what: string }>(
      `select id, storage_path, case when id = $1 then 'company' when branch_id = $2 then 'franchise' else 'own' end as what
       from system_backups where customer_id = $3 and backup_scope in ('customer', 'branch') order by what`,
      [whole, branchId, tenant.id],
    )
    const able: Record<string, string[]> = {}
    for (const [who, client] of Object.entries(clients)) {
      able[who] = []
      // Three ways lead to a backup: its row in the list, a link to its file and a restore, tried
      // here as a dry run so that nothing changes. For each person and backup, either all three
      // are open or none is.
      for (const { id, storage_path, what } of backups) {
        const { data: seen } = await client.from('system_backups').select('id').eq('id', id)
        const { data: link } = await client.storage.from('system-backups').createSignedUrl(storage_path, 300)
        const isRestored = await restore(client, id, true).then(
          () => true,
          () => false,
        )
        expect([who, what, seen!.length > 0, link !== null]).toEqual([who, what, isRestored, isRestored])
        if (isRestored) able[who].push(what)
      }
    }
    // A franchisee reaches the backup of his own branch only. The manager of a branch gets none,
    // not even that branch's, and neither does the owner of another company.
    expect(able).toEqual({
      operator: ['company', 'franchise', 'own'],
      owner: ['company', 'franchise', 'own'],
      franchisee: ['franchise'],
      manager: [],
      neighbour: [],
    })
    const { data } = await clients.manager.functions.invoke('create-system-backup', { body: {} })
    expect(data).toMatchObject({ ok: false })
    const files = owner.storage.from('system-backups')
    // What a restore reads must come from the backup function alone. So the owner can't add a
    // file, and even the operator can neither overwrite one nor point a row at another path.
    expect((await files.upload(`${tenant.id}/company/1.json.gz`, new Blob(['{}']))).error).not.toBeNull()
    const forged = clients.operator.storage.from('system-backups')
    const over = await forged.upload(backups[0]!.storage_path, new Blob(['{}']), { upsert: true })
    expect(over.error).not.toBeNull()
    const other = clients.operator.from('system_backups').update({ storage_path: 'forged.json.gz' })
    // An update that is not allowed may end in an error without data or may simply match no row.
    // Both come out as an empty list here.
    expect((await other.eq('id', backups[0]!.id).select('id')).data ?? []).toEqual([])
    // Removing a file is allowed to the owner, unlike writing one. The row stays behind, and a
    // restore from it has to say that the file is gone.
    expect((await files.remove([backups[0]!.storage_path])).data).toHaveLength(1)
    await expect(restore(owner, whole!)).rejects.toThrow('gone')
  })
})

it('sets back for nobody what others have set for him', async () => {
  const { tenant } = await openShop(backend)
  const { id, branchId } = tenant
  const owner = await clientFor(backend, tenant.people.customer_admin)
  const franchisee = await clientFor(
    backend,
    await newPerson(backend, 'franchisee_admin', { tenantId: id, branchId }),
  )
  await rowsOf('insert into price_policies (tenant_id, store_id, max_price) values ($1, $2, 999)', [
    id,
    branchId,
  ])
  await rowsOf(
    `insert into company_options (tenant_id, option_key, enabled) values ($1, 'kept', true), ($1, 'gone', true)`,
    [id],
  )
  // Both backups are made while the highest price is 999 and both options are on.
  const [store] = await backUp(backend, franchisee, 'branch')
  const [company] = await backUp(backend, owner)
  // After the backups the price is lowered to 10, one option is deleted and the other switched
  // off. Who restores decides which of this is undone.
  await rowsOf('update price_policies set max_price = 10 where tenant_id = $1', [id])
  await rowsOf(`delete from company_options where tenant_id = $1 and option_key = 'gone'`, [id])
  await rowsOf('update company_options set enabled = false where tenant_id = $1', [id])

  const state = async () =>
    (
      await rowsOf(
        `select (select max_price::int from price_policies where tenant_id = $1) as highest,
           (select json_agg(enabled) from company_options where tenant_id = $1) as options`,
        [id],
      )
    )[0]
  // The company sets this limit for the store, so the franchisee can't lift it from 10 to 999 with
  // an old backup of his own.
  await restore(franchisee, store!)
  expect(await state()).toEqual({ highest: 10, options: [false] })
  // For the owner the limit is his own and returns to 999. The options are not his: the deleted
  // one stays away, and the other stays off.
  await restore(owner, company!)
  expect(await state()).toEqual({ highest: 999, options: [false] })
  // The same backup in the hands of the operator brings back both options, switched on.
  await restore(operator, company!)
  expect(await state()).toEqual({ highest: 999, options: [true, true] })
})

it('knows of each table what a restore does with it, and takes no secret along', async () => {
  // Apart from views, each entry of the access list has to say what a backup does with it. A table
  // added without that appears here by name.
  expect(readAccessList().filter(({ paths, backup }) => paths[0] !== 'view' && !backup)).toEqual([])
  const { saved } = await readCatalogue(backend.context.db)
  // Matches whole parts of a name between underscores: `pin_hash` is caught, but `shipping` is
  // not, although it contains `pin`.
  const secret = /(^|_)(pin|pins|secret|token|password|hash|digest|salt|sealed|credential|waiter_code)(_|$)/
  // The chain of a firearms register, in which each row proves the one before.
  const known = [
    'fc_register_entries.prev_hash',
    'fc_register_entries.row_hash',
    'fc_certification_packs.last_row_hash',
  ]
  const found = saved.flatMap(({ name, columns }) =>
    columns.filter((column) => secret.test(column)).map((column) => `${name}.${column}`),
  )
  // The lists must be equal, so a new column with such a name fails the test until it is withheld
  // or added above, and so does a known one that has disappeared.
  expect(found.sort()).toEqual(known.sort())
})
