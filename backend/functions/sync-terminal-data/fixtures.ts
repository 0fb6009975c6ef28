/*
 * Gives the tests of these actions a stocked shop, a way to call actions as one caller, and a sale
 * that is ready to send. `openShop` builds the tenant, its trusted till and two products, and
 * hands back an `ask` that already carries the till's identity. `newSale` needs only the tenant
 * and product ids from that shop, and builds the data without sending it.
 */
import { randomUUID } from 'node:crypto'
import type { TerminalAuth } from '../../../src/device/terminalAuth'
import type { ActionFields, ActionName, ActionReply } from '../../../src/device/terminalProxy'
import {
  type Backend,
  type Client,
  clientFor,
  enterCode,
  newTenant,
  type Tenant,
  trustDevice,
} from '../../testing'
import type { Refused } from './refused'
import type { SaleItem } from './sales/syncSale'

/** A shop with ten of each of its products, and a till at which its manager stands; nobody is signed in to the office. */
export async function openShop(backend: Backend) {
  const tenant = await newTenant(backend)
  const identity = await trustDevice(backend, tenant)
  await enterCode(backend, tenant, tenant.people.branch_manager.id)
  // No user is passed, so the calls are recognised by the till's identity that `ask` adds to each
  // of them.
  const client = await clientFor(backend)
  const cola = await stocked(backend, tenant, 'Cola')
  const bread = await stocked(backend, tenant, 'Brown bread')
  const ask = asker(client, { terminalAuth: identity })
  return { tenant, identity, client, cola, bread, ask }
}

export type Shop = Awaited<ReturnType<typeof openShop>>

/** Sends actions as one caller, and answers refusals like replies. */
export function asker(client: Client, request: { branchId?: string; terminalAuth?: TerminalAuth }) {
  return async <Name extends ActionName>(action: Name, fields: ActionFields<Name>) => {
    // The action's own fields come last, so a field with the same name as one in `request` wins
    // for that call.
    const body = { action, ...request, ...fields }
    const { data, error } = await client.functions.invoke('sync-terminal-data', { body })
    // A refusal arrives as an error whose context is the HTTP response, so its body is read here
    // and its status added. A successful reply gets no status from here, and a test can check
    // `error` on either without catching anything.
    const reply = error ? { status: error.context.status, ...(await error.context.json()) } : data
    return reply as ActionReply<Name> & Partial<Omit<Refused, 'ok'>> & { status?: number }
  }
}

/**
 * The name doubles as the SKU. The stock row belongs to the tenant's one branch here, and tests
 * count on its 10.
 */
async function stocked(backend: Backend, tenant: Tenant, name: string): Promise<string> {
  const id = randomUUID()
  await backend.context.db.query(
    'insert into products (id, customer_id, name, sku) values ($1, $2, $3, $3)',
    [id, tenant.id, name],
  )
  await backend.context.db.query(
    'insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, 10)',
    [tenant.branchId, id],
  )
  return id
}

/** Two colas for R20, a loaf for R18 with a word to the kitchen, paid in cash. */
export function newSale(
  { tenant, cola, bread }: Pick<Shop, 'tenant' | 'cola' | 'bread'>,
  sale: Partial<SaleItem['sale']> = {},
): SaleItem {
  // The same id goes into the wrapper and into the sale. An override in `sale` changes only the
  // inner one.
  const client_sale_id = `pos_${randomUUID()}`
  // Each call draws a new id, so the loaf has one id as a sale item and another as an order item.
  // The unit price is derived: 20 for 2 colas gives 10.
  const line = (product_id: string, quantity: number, subtotal: number) => ({
    id: randomUUID(),
    product_id,
    quantity,
    unit_price: subtotal / quantity,
    subtotal,
  })
  // The amounts agree: lines of 20 and 18 make 38, as do 35.39 and 2.61 of tax, and the payment is
  // 38 out of 50 tendered. Overriding a total through `sale` leaves lines and payment as they are,
  // so a test that needs them to agree must change those too.
  return {
    client_sale_id,
    sale: {
      client_sale_id,
      branch_id: tenant.branchId,
      terminal_id: tenant.terminalId,
      user_id: tenant.people.cashier.id,
      order_number: 'OFF-001',
      order_status: 'pending',
      payment_status: 'completed',
      payment_method: 'cash',
      subtotal: 35.39,
      tax_amount: 2.61,
      total_amount: 38,
      ...sale,
    },
    sale_items: [
      {
        ...line(cola, 2, 20),
        modifiers: [{ id: randomUUID(), name: 'Ice', priceAdjustment: 0 }],
      },
      line(bread, 1, 18),
    ],
    order_items: [{ ...line(bread, 1, 18), notes: 'Sliced' }],
    pos_payments: [{ id: randomUUID(), payment_method: 'cash', amount: 38, tendered: 50 }],
    discount: null,
    tip: null,
    stock_unit_ids: [],
    quote_ids: [],
    open_sale_id: null,
  }
}
