/*
 * Adds four other clients to the platform so that its operators have accounts, tills, income and
 * support tickets to look at. Everything starts from CLIENTS: idsOf derives the same ids from a
 * client each time, so the steps share no state and pass nothing on. Accounts must come first,
 * since tills, subscriptions and tickets refer to them. Dates are counted back from today, and
 * only active clients are billed.
 */
import type { Sql } from '../../db/database'
import { DEMO_TENANT_ID } from '../company'
import { SEEDED_SIGN_INS } from '../people'
import { at, day, idOf, insertRows } from '../rows'
import { beat } from './operatorsDesk'

/**
 * daysAgo is when the account was opened; sign-up, subscription and first payment are all dated
 * from it. An active client should be older than 43 days, because its first billing run lies that
 * far back.
 */
interface Client {
  name: string
  code: string
  owner: string
  town: string
  business: string
  plan: string
  status: 'trial' | 'active'
  daysAgo: number
}

/**
 * The order matters: answer takes its tickets from the first and second client by index. billThem
 * looks for one client on trial and fails without it.
 */
const CLIENTS: Client[] = [
  {
    name: 'Mopane Butchery',
    code: 'MOPANE',
    owner: 'Rudzani Netshitenzhe',
    town: 'Louis Trichardt',
    business: 'retail',
    plan: 'starter',
    status: 'active',
    daysAgo: 141,
  },
  {
    name: 'Sisonke Bakery',
    code: 'SISONKE',
    owner: 'Nompumelelo Gumede',
    town: 'Durban',
    business: 'retail',
    plan: 'build',
    status: 'active',
    daysAgo: 76,
  },
  {
    name: 'Dune Street Coffee',
    code: 'DUNE',
    owner: 'Liezl Cloete',
    town: 'Langebaan',
    business: 'restaurant',
    plan: 'starter',
    status: 'trial',
    daysAgo: 5,
  },
  {
    name: 'Ou Pastorie Deli',
    code: 'PASTORIE',
    owner: 'Gerhard Nel',
    town: 'Swellendam',
    business: 'restaurant',
    plan: 'starter',
    status: 'active',
    daysAgo: 118,
  },
]

/**
 * The ids depend on the name and the owner, so changing either makes new records instead of
 * updating the old ones.
 */
const idsOf = ({ name, owner }: Client) => ({
  tenant: idOf('client of the platform', name),
  branch: idOf('store of a client', name),
  person: idOf('owner of a client', owner),
  subscription: idOf('subscription', name),
})
/**
 * The .test domain is reserved for testing, so no mail can reach a real mailbox.
 */
const emailOf = ({ code }: Client) => `${code.toLowerCase()}@clients.tillora.test`

/** Who else is served by the platform. Nobody can sign in for them: their accounts have no password. */
export async function clients(sql: Sql): Promise<void> {
  await openAccounts(sql)
  await connectTills(sql)
  await billThem(sql)
  await answer(sql)
}

async function openAccounts(sql: Sql): Promise<void> {
  // Ids and the opening time are worked out once here, so that all the tables below agree on them.
  const all = CLIENTS.map((client) => ({
    ...client,
    ...idsOf(client),
    created_at: at(-client.daysAgo, '09:40'),
  }))
  // The tables are filled in order of dependence: the tenant, its branch, the user, the profile
  // that joins user and tenant, and last the role and assignment.
  await insertRows(
    sql,
    'customers',
    all.map((client) => ({
      id: client.tenant,
      name: client.name,
      code: client.code,
      contact_email: emailOf(client),
      address: client.town,
      business_type: client.business,
      created_at: client.created_at,
    })),
  )
  // The branch code is the first three letters, such as MOP for MOPANE, so two clients shouldn't
  // begin alike.
  await insertRows(
    sql,
    'branches',
    all.map(({ branch, tenant, code, name, town, created_at }) => ({
      id: branch,
      customer_id: tenant,
      code: code.slice(0, 3),
      name: `${name} ${town}`,
      ownership_type: 'corporate',
      address: town,
      created_at,
    })),
  )
  await insertRows(
    sql,
    'auth.users',
    all.map((client) => ({
      id: client.person,
      email: emailOf(client),
      email_confirmed_at: client.created_at,
      raw_user_meta_data: { full_name: client.owner },
      created_at: client.created_at,
      last_sign_in_at: client.created_at,
    })),
  )
  await insertRows(
    sql,
    'profiles',
    all.map((client) => ({
      id: client.person,
      email: emailOf(client),
      email_confirmed: true,
      full_name: client.owner,
      customer_id: client.tenant,
      created_at: client.created_at,
    })),
  )
  await insertRows(
    sql,
    'user_roles',
    all.map(({ person }) => ({ user_id: person, role: 'customer_admin' })),
  )
  await insertRows(
    sql,
    'user_assignments',
    all.map(({ person, tenant }) => ({ user_id: person, customer_id: tenant })),
  )
}

/** Their tills have reported today. */
async function connectTills(sql: Sql): Promise<void> {
  // Reports for tills that already exist and have no heartbeat yet, so a second run adds none.
  // Those marked as demo are left out. The app version stands both in the metrics and in its own
  // column, and the two should stay equal.
  await sql.query(
    `insert into terminal_heartbeats (terminal_id, branch_id, customer_id, status, is_online, metrics, app_version)
     select terminals.id, branch_id, customer_id, 'healthy', true, $1, $2
     from terminals join branches on branches.id = branch_id
     where not is_demo and not exists (select from terminal_heartbeats where terminal_id = terminals.id)`,
    [JSON.stringify({ app_version: '1.0.152', printer_status: 'ok', network_latency: 41 }), '1.0.152'],
  )
  await beat(sql)
}

async function billThem(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'tenant_subscriptions',
    CLIENTS.map((client) => {
      const { tenant, subscription } = idsOf(client)
      // A client on trial has no payment method, billing dates or period. For an active one the
      // first payment falls 14 days after opening: 76 days ago gives day -62. The current period
      // runs 30 days, from day -13 to the next billing on day 17.
      const isActive = client.status === 'active'
      return {
        id: subscription,
        tenant_id: tenant,
        plan_id: idOf('plan', client.plan),
        status: client.status,
        created_at: at(-client.daysAgo, '09:45'),
        payment_method: isActive ? 'debit_order' : undefined,
        next_billing_date: isActive ? day(17) : undefined,
        first_payment_date: isActive ? day(14 - client.daysAgo) : undefined,
        current_period_start: isActive ? at(-13, '00:00') : undefined,
        current_period_end: isActive ? at(17, '00:00') : undefined,
      }
    }),
  )
  // The client on trial gets no bill and adds no income; the last update counts it as a trial from
  // the day it was opened. These ids also serve there to add up the monthly income.
  const paying = CLIENTS.filter(({ status }) => status === 'active').map(
    (client) => idsOf(client).subscription,
  )
  // Each of the three subscriptions is paired with both dates, which makes six paid runs. The
  // second is the start of the current period and the first lies 30 days before it. The bill is
  // worked out from the subscription as it stands now, so the subscriptions must be inserted
  // first.
  const { rows } = await sql.query<{ id: string }>(
    `insert into subscription_billing_runs (tenant_subscription_id, billing_date, status, bill, amount, paid_at)
     select id, day, 'paid', bill, (bill ->> 'total')::numeric, day
     from unnest($1::uuid[]) as id cross join unnest($2::date[]) as day
     cross join lateral internal.subscription_bill(id) as bill returning id`,
    [paying, [day(-43), day(-13)]],
  )
  // The function is called for what it does, once for each run; the count only folds the results
  // into one row.
  await sql.query(
    `with issued as (
       select internal.issue_subscription_document(id, 'tax_invoice') from unnest($1::uuid[]) as id)
     select count(*) from issued`,
    [rows.map(({ id }) => id)],
  )
  // Clears the request for mail and dates each invoice 7 days before it is due, instead of at the
  // time of building.
  await sql.query(
    `update subscription_invoices set mail_wanted_at = null, issued_at = due_date - 7 where billing_run_id = any ($1)`,
    [rows.map(({ id }) => id)],
  )
  // What the platform has earned of them since.
  await sql.query(
    `update revenue_snapshots set mrr = mrr + earned, arr = (mrr + earned) * 12, active_subscriptions = active_subscriptions + paying,
       trial_count = trial_count + (select count(*) from customers where id = $2 and created_at::date <= snapshot_date)
     from (select sum(internal.monthly_income(tenant_id)) as earned, count(*) as paying
       from tenant_subscriptions where id = any ($1)) as income`,
    [paying, idsOf(CLIENTS.find(({ status }) => status === 'trial')!).tenant],
  )
}

/** The support desk has answered one of them, and its people take chats. */
async function answer(sql: Sql): Promise<void> {
  // Takes the first sign-in as the owner, so the order of that list matters here.
  const [owner] = SEEDED_SIGN_INS
  // At least two sign-ins must have one of these roles, because the second of them answers the
  // ticket below.
  const agents = SEEDED_SIGN_INS.filter(({ role }) => ['super_admin', 'global_admin'].includes(role))
  await insertRows(
    sql,
    'support_agents',
    agents.map(({ id }) => ({ user_id: id })),
  )
  // Made here and not by the database, because the messages need it as well.
  const ticket = crypto.randomUUID()
  const bakery = CLIENTS[1]!
  const asker = idsOf(bakery).person
  // The first ticket is solved and has a conversation. The second names no id or status and leaves
  // both to the database.
  await insertRows(sql, 'support_tickets', [
    {
      id: ticket,
      ticket_number: 'TK-10000003',
      subject: 'The scale shows grams, the till kilograms',
      description: 'Since this morning each loaf costs a thousand times too little.',
      priority: 'high',
      status: 'resolved',
      category: 'technical',
      created_by: asker,
      source: 'portal',
      told_at: at(-9, '08:15'),
      created_at: at(-9, '08:14'),
    },
    {
      ticket_number: 'TK-10000004',
      subject: 'A second till for December',
      description: 'Can we add one for a month only?',
      priority: 'low',
      category: 'billing',
      created_by: idsOf(CLIENTS[0]!).person,
      source: 'portal',
      told_at: at(-1, '13:31'),
      created_at: at(-1, '13:30'),
    },
  ])
  // Only the time is passed in, as the whole conversation takes place on the day of the ticket. It
  // opened at 08:14, so messages must be later than that.
  const said = (user_id: string, message: string, time: string) => ({
    ticket_id: ticket,
    user_id,
    message,
    created_at: at(-9, time),
  })
  await insertRows(sql, 'support_messages', [
    said(agents[1]!.id, 'Please set the unit to "kg" under Settings, Scales, and weigh one loaf.', '08:31'),
    said(asker, 'That was it. Thank you!', '08:40'),
  ])
  // The log and the session below tell of the same exchange, so they share the text, the user and
  // the time.
  const question = 'How do I take a sale back after the day end?'
  const reply = 'Open Past Orders on the till, choose the sale and press Refund. It counts for today.'
  await insertRows(sql, 'zippie_help_logs', [
    {
      user_id: owner!.id,
      customer_id: DEMO_TENANT_ID,
      question,
      answer: reply,
      page_context: 'day-end',
      created_at: at(-2, '17:05'),
    },
  ])
  await insertRows(sql, 'zippie_help_sessions', [
    {
      user_id: owner!.id,
      customer_id: DEMO_TENANT_ID,
      portal_type: 'customer',
      messages: [
        { role: 'user', content: question },
        { role: 'assistant', content: reply },
      ],
      rating: 5,
      created_at: at(-2, '17:05'),
    },
  ])
}
