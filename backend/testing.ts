/*
 * What every test against the backend uses:
 *
 *   let backend: Backend
 *   beforeAll(async () => { backend = await startTestBackend() })
 *   afterAll(() => backend.close())
 *
 *   const tenant = await newTenant(backend)                       // companies don't see each other's rows
 *   const till = await clientFor(backend, tenant.people.cashier)  // the real client library, signed in
 *   const visitor = await clientFor(backend)                      // nobody signed in
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import type { Database } from '../src/core/database.types'
import { createAccount, findAccount } from './auth/accounts'
import { hashPassword } from './auth/passwords'
import { sessionReply, startSession } from './auth/sessions'
import type { Sql } from './db/database'
import { loadLastRelease } from './db/lastRelease'
import { openServer } from './db/server'
import { type Backend, type BackendOptions, startBackend } from './server'

export type { Backend } from './server'
export type Client = SupabaseClient<Database>

/** A backend of its own with the demonstration company, gone when it is closed. */
export function startTestBackend(options: BackendOptions = {}): Promise<Backend> {
  const { settings, ...others } = options
  // Each test file has a database of its own, so one that is set for the whole run must not be shared.
  return startBackend({
    port: 0,
    dataDir: null,
    say: () => {},
    settings: { DATABASE_URL: '', ...settings },
    ...others,
  })
}

/**
 * The same on a Postgres server, for what only several connections can show. Such tests stand in
 * `describe.runIf(process.env.DATABASE_URL)` and run under `scripts/with-postgres.sh`.
 */
export async function startServerBackend({
  isRenewed = false,
  ...options
}: BackendOptions & {
  /** Begins with the database of the last release, as a shop's own server does after an update. */
  isRenewed?: boolean
} = {}): Promise<Backend> {
  const url = new URL(process.env.DATABASE_URL!)
  const name = `test_${randomBytes(6).toString('hex')}`
  const server = await openServer(url.href)
  await server.query(`create database ${name}`)
  url.pathname = `/${name}`
  if (isRenewed) {
    const earlier = await openServer(url.href)
    await earlier.transaction(loadLastRelease).finally(() => earlier.close())
  }
  const backend = await startTestBackend({
    ...options,
    settings: { ...options.settings, DATABASE_URL: url.href },
  })
  return {
    ...backend,
    async close() {
      await backend.close()
      await server.query(`drop database ${name}`)
      await server.close()
    },
  }
}

function plainClient(backend: Backend, key: string): Client {
  return createClient<Database>(backend.url, key, {
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    // Node 20 has no WebSocket of its own.
    realtime: { transport: WebSocket as never },
  })
}

/** The client of a visitor, or of a person signed in without the time that checking a password takes. */
export async function clientFor(backend: Backend, person?: Pick<Person, 'id'>): Promise<Client> {
  const client = plainClient(backend, backend.anonKey)
  if (!person) return client
  const { account, tokens } = await backend.context.db.transaction(async (sql) => ({
    tokens: await startSession(sql, person.id),
    account: await findAccount(sql, 'id', person.id),
  }))
  const { error } = await client.auth.setSession(await sessionReply(backend.context, account!, tokens))
  if (error) throw error
  return client
}

/** Passes every row rule, as server functions do. */
export function serviceClient(backend: Backend): Client {
  return plainClient(backend, backend.serviceKey)
}

export const TEST_PASSWORD = 'karoo-lamb-chops'
let testPasswordHash: Promise<string> | undefined

export interface Person {
  id: string
  email: string
  password: string
  fullName: string
  role: string
  waiterCode: string | null
}

/** A person with a sign-in account, a role and, but for platform administrators, a company. */
export async function newPerson(
  backend: Backend,
  role: string,
  at: { tenantId?: string; branchId?: string | null; waiterCode?: string } = {},
): Promise<Person> {
  testPasswordHash ??= hashPassword(TEST_PASSWORD)
  const password_hash = await testPasswordHash
  return backend.context.db.transaction(async (sql) => {
    const email = `${role}-${randomUUID().slice(0, 8)}@example.co.za`
    const fullName = `Test ${role.replace('_', ' ')}`
    const { id } = await createAccount(sql, { email, password_hash, email_confirm: true })
    const waiterCode = at.waiterCode ?? null
    await sql.query(
      `insert into profiles (id, customer_id, branch_id, email, email_confirmed, full_name, waiter_code)
       values ($1, $2, $3, $4, true, $5, $6)`,
      [id, at.tenantId ?? null, at.branchId ?? null, email, fullName, waiterCode],
    )
    await sql.query('insert into user_roles (user_id, role) values ($1, $2)', [id, role])
    if (at.tenantId) {
      await sql.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
        id,
        at.tenantId,
        at.branchId ?? null,
      ])
    }
    return { id, email, password: TEST_PASSWORD, fullName, role, waiterCode }
  })
}

const TENANT_ROLES = ['customer_admin'] as const
const BRANCH_ROLES = ['branch_manager', 'branch_user', 'cashier', 'waiter', 'kitchen_user'] as const
type TenantRole = (typeof TENANT_ROLES)[number] | (typeof BRANCH_ROLES)[number]

export interface Tenant {
  id: string
  branchId: string
  terminalId: string
  /** One for each role that a company gives; all but the administrator belong to the branch. */
  people: Record<TenantRole, Person>
}

/** A company of its own with a branch, a terminal and its people, so that tests of one backend don't meet. */
export async function newTenant(backend: Backend): Promise<Tenant> {
  const code = randomBytes(4).toString('hex').toUpperCase()
  const place = await backend.context.db.transaction(async (sql) => {
    const tenantId = await idOf(
      sql,
      `insert into customers (name, code, contact_email, is_vat_registered) values ($1, $2, $3, true) returning id`,
      [`Test ${code}`, code, `office-${code}@example.co.za`],
    )
    const branchId = await idOf(
      sql,
      'insert into branches (customer_id, name, code) values ($1, $2, $3) returning id',
      [tenantId, `Branch ${code}`, code],
    )
    // The backend gives each new branch its first terminal.
    const terminalId = await idOf(sql, 'select id from terminals where branch_id = $1', [branchId])
    return { tenantId, branchId, terminalId }
  })
  const people = {} as Tenant['people']
  for (const role of TENANT_ROLES) people[role] = await newPerson(backend, role, { tenantId: place.tenantId })
  for (const [at, role] of BRANCH_ROLES.entries()) {
    people[role] = await newPerson(backend, role, { ...place, waiterCode: String(4100 + at) })
  }
  return { id: place.tenantId, branchId: place.branchId, terminalId: place.terminalId, people }
}

/** Members pay at its tills with the credit in their app. */
export async function takeWallets(backend: Backend, { id }: Pick<Tenant, 'id'>): Promise<void> {
  await backend.context.db.query(
    `insert into customer_app_settings (customer_id, wallet_payment_authorization_enabled) values ($1, true)
     on conflict (customer_id) do update set wallet_payment_authorization_enabled = true`,
    [id],
  )
}

/** Registers a device at the company's terminal, as the terminal's own sign-in does, and gives its identity. */
export async function trustDevice(backend: Backend, { id, branchId, terminalId }: Tenant) {
  const deviceId = `device-${randomUUID()}`
  await backend.context.db.query(
    'insert into terminal_trusted_devices (terminal_id, branch_id, device_id) values ($1, $2, $3)',
    [terminalId, branchId, deviceId],
  )
  return { terminalId, branchId, customerId: id, deviceId }
}

/** Somebody signs in at the company's terminal with his code: from then on it is he who stands there. */
export async function enterCode(
  backend: Backend,
  { terminalId }: Pick<Tenant, 'terminalId'>,
  userId: string,
) {
  await backend.context.db.query(
    `insert into internal.people_at_tills (terminal_id, user_id) values ($1, $2)
     on conflict (terminal_id) do update set user_id = excluded.user_id`,
    [terminalId, userId],
  )
}

/** What the company's terminal signs in with. */
export async function terminalLogin(backend: Backend, { terminalId }: Tenant, password = TEST_PASSWORD) {
  const username = `till-${terminalId.slice(0, 8)}`
  await backend.context.db.query(
    `with named as (update terminals set username = $2 where id = $1)
     insert into internal.terminal_credentials (terminal_id, password_hash) values ($1, $3)
     on conflict (terminal_id) do update set password_hash = excluded.password_hash`,
    [terminalId, username, await hashPassword(password)],
  )
  return { username, password }
}

async function idOf(sql: Sql, text: string, params: unknown[]): Promise<string> {
  return (await sql.query<{ id: string }>(text, params)).rows[0]!.id
}

export interface SentMessage {
  kind: 'email' | 'sms'
  subject: string | null
  body: string
  html: string | null
}

/** The e-mails and SMS messages to one address, the newest first. */
export async function messagesTo(backend: Backend, recipient: string): Promise<SentMessage[]> {
  const { rows } = await backend.context.db.query<SentMessage>(
    'select kind, subject, body, html from internal.outbox where recipient = $1 order by id desc',
    [recipient],
  )
  return rows
}
