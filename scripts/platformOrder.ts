import { readFileSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { SIGNATURE, signatureOf } from '../backend/functions/delivery/signature'

/*
 * Posts an order as a delivery platform does:
 *   npx tsx scripts/platformOrder.ts --secret SECRET "ADDRESS" [order.json]
 * The address is the one that the page "Delivery Platforms" shows, with the store's id.
 */

const { values, positionals } = parseArgs({ options: { secret: { type: 'string' } }, allowPositionals: true })
const [address, file] = positionals
if (!address || !values.secret) {
  console.error('Usage: npx tsx scripts/platformOrder.ts --secret SECRET "ADDRESS" [order.json]')
  process.exit(1)
}

const EXAMPLE = {
  order_id: `T-${Date.now().toString(36).toUpperCase()}`,
  order_total: 225,
  platform_commission: 67.5,
  customer_name: 'Thandi Mokoena',
  customer_phone: '+27 82 555 0134',
  delivery_address: '14 Kloof Street, Gardens',
  notes: 'Nut allergy',
  items: [
    { name: 'Cheese Burger', quantity: 2, unit_price: 95 },
    { name: 'Cappuccino', quantity: 1, unit_price: 35 },
  ],
}

const body = file ? readFileSync(file, 'utf8') : JSON.stringify(EXAMPLE, null, 2)
const reply = await fetch(address, {
  method: 'POST',
  headers: { 'content-type': 'application/json', [SIGNATURE]: await signatureOf(values.secret, body) },
  body,
})
console.log(reply.status, await reply.text())
if (!reply.ok) process.exitCode = 1
