/*
 * Takes random steps with three companies on one backend and checks what a restore brings back and
 * what it leaves alone. A step runs one of `TASKS`, makes a backup or restores one; the backups
 * wait in `company.backups` until a later step picks one. Around a restore, `held` is compared for
 * the company itself and `contents` for its neighbours, and `faults` must find nothing. Sales go
 * on during backups and restores, so consistency is asked of the restored company, not an exact
 * copy. At the end a whole company is deleted and restored.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { backUp, restore } from '../backend/functions/backups/fixtures'
import { readCatalogue } from '../backend/functions/backups/tables'
import { newSale, openShop, type Shop } from '../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, type Client, clientFor, newPerson, startTestBackend } from '../backend/testing'
import { fork, type Random, randomFrom } from './random'
import { isLong, seedsToPlay } from './settings'

/*
 * Three companies sell, hire, dismiss, change codes and prices, and lose sales and goods by mistake. Backups are made meanwhile,
 * and now and then one is restored while its tills go on. In the end shelves and books equal what is on record, nobody holds what
 * he had lost, and the neighbours never noticed.
 */
const SEEDS = seedsToPlay(2)
const STEPS = isLong ? 60 : 20

/**
 * People who were dismissed stay in `staff`, so a later step may change their code or dismiss them
 * again.
 */
interface Company extends Shop {
  owner: Client
  staff: { id: string; code: string }[]
  /** Buys on account, and earns points. */
  member: string
  backups: string[]
}

let backend: Backend
/**
 * A global administrator, who deletes sales and whole companies and restores the latter.
 */
let operator: Client
beforeAll(async () => {
  backend = await startTestBackend()
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(() => backend.close())

const rows = async <Found = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows

async function openCompany(): Promise<Company> {
  const shop = await openShop(backend)
  await rows('select internal.equip_branch($1)', shop.tenant.branchId)
  await rows(
    `insert into loyalty_settings (customer_id, program_type) values ($1, 'points_per_rand')`,
    shop.tenant.id,
  )
  // Patron and account are made in one statement, as the account needs the new patron's id.
  const [member] = await rows<{ id: string }>(
    `with member as (insert into patrons (customer_id, name, phone_number) values ($1, 'Thandi', '0824445566') returning id)
     insert into patron_accounts (customer_id, patron_id, credit_limit) select $1, id, 100000 from member
     returning patron_id as id`,
    shop.tenant.id,
  )
  return {
    ...shop,
    member: member!.id,
    owner: await clientFor(backend, shop.tenant.people.customer_admin),
    staff: [],
    backups: [],
  }
}

function chargeTo(member: string, item: SaleItem): void {
  // Sale, payment and loyalty must name the same amount. One point per unit of money lets `faults`
  // demand that debt, purchases on account and points are all equal.
  const amount = item.sale.total_amount!
  Object.assign(item.sale, { patron_id: member, payment_method: 'account' })
  item.pos_payments = [{ id: randomUUID(), payment_method: 'account', amount }]
  item.loyalty = {
    patron_id: member,
    settings: null,
    program_type: 'points_per_rand',
    points_to_award: amount,
    stamps: 0,
    description: null,
  }
}

async function sell(company: Company, random: Random, most = 3): Promise<void> {
  // The number is drawn once, before the first sale. A sale must succeed even while a backup or a
  // restore of the same company is running.
  for (let sales = random.upTo(most + 1); sales > 0; sales--) {
    const item = newSale(company)
    if (random.chance(0.3)) chargeTo(company.member, item)
    expect(await company.ask('sync_sale', { item })).toMatchObject({ ok: true })
  }
}

/**
 * As a task, `sell` gets two arguments and so keeps to its own limit of 3.
 */
const TASKS: ((company: Company, random: Random) => Promise<unknown>)[] = [
  sell,
  async (company, random) => {
    // Starting from 100000 gives the code six digits without leading zeros.
    const code = String(100_000 + random.upTo(900_000))
    const { id } = await newPerson(backend, random.pick(['cashier', 'branch_manager']), {
      tenantId: company.tenant.id,
      branchId: company.tenant.branchId,
      waiterCode: code,
    })
    company.staff.push({ id, code })
  },
  async ({ staff }, random) => {
    // Without staff the index finds nothing, and the step passes without effect.
    const person = staff[random.upTo(staff.length)]
    if (!person) return
    if (random.chance(0.5)) {
      person.code = String(100_000 + random.upTo(900_000))
      await rows('update profiles set waiter_code = $2 where id = $1', person.id, person.code)
    } else {
      await rows('select internal.dismiss($1)', person.id)
    }
  },
  ({ tenant }, random) =>
    rows('update products set retail_incl = $2 where customer_id = $1', tenant.id, 5 + random.upTo(50)),
  async ({ tenant }, random) => {
    const sales = await rows<{ id: string }>(
      'select id from sales where branch_id = $1 order by id',
      tenant.branchId,
    )
    if (sales.length === 0) return
    // Removes a paid sale altogether. A later restore may bring it back, and then its lines, stock
    // and postings must be there as well.
    const body = { sale_id: random.pick(sales).id }
    expect((await operator.functions.invoke('delete-sale-cascade', { body })).data).toMatchObject({
      success: true,
    })
  },
  ({ tenant }) =>
    rows(
      'delete from product_barcodes where product_id in (select id from products where customer_id = $1)',
      tenant.id,
    ),
]

/** Who may do what, and with which code. */
const held = (company: Company) =>
  rows(
    `select p.id, waiter_code, (select json_agg(a order by id) from user_assignments a where user_id = p.id) as places,
       (select json_agg(r) from user_roles r where user_id = p.id) as roles,
       (select json_agg(g order by id) from user_permissions g where user_id = p.id) as permissions
     from access.profiles p where customer_id = $1 order by id`,
    company.tenant.id,
  )

/** All that a company has and that comes back, but for what is noted of it. */
async function contents(company: Company): Promise<Record<string, unknown>> {
  // The catalogue tells which tables are saved and which of their rows belong to a company. Tables
  // for which it gives no condition are skipped.
  const { saved, rowsOf } = await readCatalogue(backend.context.db)
  const whole = { id: company.tenant.id, branches: [company.tenant.branchId], books: [] }
  const found: Record<string, unknown> = {}
  // One hash for each table, so a failed comparison names the table that changed. Rows are sorted
  // as text because their place in the table may differ. A table without rows gives null, which
  // compares just as well.
  for (const { name, home } of saved) {
    const condition = rowsOf(name, whole)
    if (condition && name !== 'audit_logs') {
      found[name] = await rows(
        `select md5(string_agg(saved::text, ' ' order by saved::text)) from ${home} saved where ${condition}`,
      )
    }
  }
  return found
}

/** What must never be, at the stores of these companies. */
const faults = (companies: Company[]) =>
  rows(
    `with store as (select id, book_id from branches where id = any ($1))
     select 'stock' as what, product_id as id from branch_stock stock
     where branch_id in (select id from store) and quantity <> (
       select coalesce(sum(m.quantity), 0) from stock_movements m
       where m.branch_id = stock.branch_id and m.product_id = stock.product_id and balance_after is not null)
     union all
     select 'goods of a sale', sales.id from sales join sale_items item on sale_id = sales.id
     where branch_id in (select id from store) and order_status = 'completed' and payment_status = 'completed'
       and item.quantity <> -(
         select coalesce(sum(m.quantity), 0) from stock_movements m where m.reference_id = sales.id and m.product_id = item.product_id)
     union all
     select 'sale without lines', id from sales
     where branch_id in (select id from store) and not exists (select from sale_items where sale_id = sales.id)
     union all
     select 'sale not in the books', id from sales
     where branch_id in (select id from store) and payment_status = 'completed' and not exists (
       select from journal_entries where source_module = 'pos_sale' and source_id = sales.id::text and is_posted)
     union all
     select 'balance', a.id from accounts a left join journal_lines on account_id = a.id
     where book_id in (select book_id from store)
     group by a.id having balance <> coalesce(sum(debit - credit), 0) * case when account_type in ('asset', 'expense') then 1 else -1 end
     union all
     select 'debt of a member', patron_id from patron_accounts
     cross join lateral (
       select coalesce(sum(total_amount), 0) as bought from sales
       where patron_id = patron_accounts.patron_id and payment_status = 'completed') as sold
     where patron_id = any ($2) and (balance <> bought or bought <> (select loyalty_points from patrons where id = patron_id))`,
    companies.map(({ tenant }) => tenant.branchId),
    companies.map(({ member }) => member),
  )

it.each(SEEDS)('brings back what was lost, and nothing that was taken away (seed %i)', async (seed) => {
  const random = randomFrom(seed)
  const companies = [await openCompany(), await openCompany(), await openCompany()]
  for (let step = 0; step < STEPS; step++) {
    const company = random.pick(companies)
    if (random.chance(0.8)) await random.pick(TASKS)(company, random)
    else if (company.backups.length === 0 || random.chance(0.3)) {
      // The seller draws from a fork of `random`, apart from the stream that chooses the steps.
      const [made] = await Promise.all([backUp(backend, company.owner), sell(company, fork(random), 6)])
      company.backups.push(...made)
    } else {
      const others = companies.filter((other) => other !== company)
      // Both are read before the restore. Only sales run beside it, and they touch neither the
      // rights here nor the neighbours, so any difference comes from the restore.
      const [rights, neighbours] = [await held(company), await Promise.all(others.map(contents))]
      await Promise.all([
        restore(company.owner, random.pick(company.backups)),
        sell(company, fork(random), 4),
      ])
      // A backup may be older than a dismissal or a new code. What counts is who held what just
      // before the restore, not what the backup says.
      expect(await held(company)).toEqual(rights)
      expect(await Promise.all(others.map(contents))).toEqual(neighbours)
      // Each row names one broken rule: stock that is not the sum of its movements, a sale without
      // lines or outside the books, an account or a member's debt that does not add up. All
      // companies are checked, not just the restored one.
      expect(await faults(companies)).toEqual([])
    }
  }

  // At last one of them is deleted by mistake, and comes back as it was while its backup was made.
  const company = random.pick(companies)
  // The outer `[0]` takes the result of `backUp`, the inner pattern its first backup. Sales made
  // meanwhile may or may not be in it.
  const [backup] = (await Promise.all([backUp(backend, company.owner), sell(company, random, 9)]))[0]
  // One call may delete only a part, so it is repeated until the answer says `done`. Each part
  // must succeed.
  for (let isDone = false; !isDone; ) {
    const { data } = await operator.functions.invoke('delete-customer', {
      body: { customer_id: company.tenant.id },
    })
    expect(data).toMatchObject({ success: true })
    isDone = data.done
  }
  await restore(operator, backup!)
  expect(await rows('select name from customers where id = $1', company.tenant.id)).toHaveLength(1)
  expect(await faults(companies)).toEqual([])
})
