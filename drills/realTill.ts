/*
 * Lets a real browser act as a till: it serves the built application from a test backend, puts a
 * line in between that can be cut, and clicks through a sale. The browser has to open the address
 * of the line, not of the backend, or cutting has no effect. A shop comes first, then the stored
 * sign-in for that address, then the cashier's code and the sales, which salesOf counts in the
 * database.
 */
import { connect, createServer, type Socket } from 'node:net'
import type { Page } from '@playwright/test'
import { vi } from 'vitest'
import { buildApplication, builtApplication } from '../backend/application'
import { type Backend, newTenant, startTestBackend, type Tenant, trustDevice } from '../backend/testing'

/** A backend that also serves the application, as browsers get it. */
export async function startSite(): Promise<Backend> {
  // Else the build would be one for tests, which is larger than tills may load.
  vi.stubEnv('NODE_ENV', 'production')
  await buildApplication(() => {})
  return startTestBackend({ site: () => builtApplication() })
}

/** The till's line: whatever the browser asks goes through it. */
export async function openLine(backend: Backend) {
  // Both ends of every open connection, so that cut can reach them all.
  const sockets = new Set<Socket>()
  let isUp = true
  const target = new URL(backend.url)
  const server = createServer((near) => {
    // While the line is down the port still accepts, then drops the connection before anything
    // reaches the backend.
    if (!isUp) return void near.destroy()
    const far = connect(Number(target.port), target.hostname)
    // Each socket is the source exactly once, so both are registered and get their handlers one
    // time.
    for (const [from, to] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(from)
      from.pipe(to)
      // Without a listener, Node throws a socket's error, and a reset connection would end the
      // whole run.
      from.on('error', () => {})
      // pipe passes on an orderly end but not a destroyed socket, so the other side is closed
      // here.
      from.on('close', () => {
        sockets.delete(from)
        to.destroy()
      })
    }
  })
  // Port 0 lets the system choose a free one, which is read back below.
  await new Promise<void>((listening) => server.listen(0, 'localhost', listening))
  const { port } = server.address() as { port: number }
  return {
    url: `http://localhost:${port}`,
    // The flag falls first, so a browser that reconnects at once is turned away too. mend only
    // lets new connections in; those cut here stay dead.
    cut() {
      isUp = false
      for (const socket of sockets) socket.destroy()
    },
    mend() {
      isUp = true
    },
    close() {
      // server.close stops listening but does not end open connections, so they are cut first. It
      // goes through this and must be called on the line itself.
      this.cut()
      server.close()
    },
  }
}

const PRODUCT = 'Brown bread'

/** A shop with an open shift, one thing to sell and a cashier who needs no texted code. */
export async function openRealShop(backend: Backend): Promise<Tenant> {
  const tenant = await newTenant(backend)
  const { db } = backend.context
  const { rows } = await db.query<{ id: string }>(
    `insert into products (customer_id, name, sku, retail_incl) values ($1, $2, 'bread', 20) returning id`,
    [tenant.id, PRODUCT],
  )
  await db.query(
    'insert into branch_products (branch_id, product_id, price, is_available) values ($1, $2, 20, true)',
    [tenant.branchId, rows[0]!.id],
  )
  await db.query(
    `insert into cash_register_sessions (branch_id, terminal_id, user_id, opening_balance, status)
     values ($1, $2, $3, 500, 'open')`,
    [tenant.branchId, tenant.terminalId, tenant.people.cashier.id],
  )
  await db.query(`update profiles set phone = '+27820000001', phone_mfa_verified_at = now() where id = $1`, [
    tenant.people.cashier.id,
  ])
  return tenant
}

/** What the browser of a till holds that has been signed in, and has loaded nothing yet. */
export async function signedInStorage(backend: Backend, tenant: Tenant, url: string) {
  // Browsers keep storage by origin, so url has to be the address the page will be opened at.
  const { terminalId, branchId, customerId, deviceId } = await trustDevice(backend, tenant)
  const stored = {
    terminal_session: { terminal_id: terminalId, branch_id: branchId, customer_id: customerId, kind: 'pos' },
    terminal_device_trust: { v: 2, deviceId, terminalId, branchId, customerId },
    terminal_settings_v2: { lockMode: 'never' },
    tillora_cookie_consent: 'essential',
  }
  const localStorage = Object.entries(stored).map(([name, value]) => ({ name, value: JSON.stringify(value) }))
  return { cookies: [], origins: [{ origin: url, localStorage }] }
}

const launcher = (page: Page) => page.getByPlaceholder('Waiter code')

export async function signInCashier(page: Page, { people }: Tenant): Promise<void> {
  // The keys go to the page and not to a field, so the launcher must be there before typing.
  await launcher(page).waitFor()
  await page.keyboard.type(people.cashier.waiterCode!)
  await page.keyboard.press('Enter')
  await launcher(page).waitFor({ state: 'hidden' })
}

export async function sellBread(page: Page): Promise<void> {
  await page.getByRole('region', { name: 'Products' }).getByRole('button', { name: PRODUCT }).first().click()
  await page.getByRole('complementary', { name: 'Order' }).getByRole('button', { name: 'Cash' }).click()
  const payment = page.getByRole('dialog')
  await payment.getByRole('button', { name: 'Cash' }).click()
  await payment.getByRole('button', { name: 'Exact' }).click()
  await payment.getByRole('button', { name: 'Complete Sale' }).click()
  await page.getByRole('dialog', { name: /^Payment/ }).waitFor({ state: 'hidden' })
}

export async function salesOf(backend: Backend, { terminalId }: Tenant): Promise<number> {
  // count(*) is a bigint in Postgres; the cast makes it a plain integer.
  const { rows } = await backend.context.db.query<{ count: number }>(
    `select count(*)::int count from sales where terminal_id = $1 and order_status = 'completed'`,
    [terminalId],
  )
  return rows[0]!.count
}
