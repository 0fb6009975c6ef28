/*
 * Tries the storage buckets as six different clients and checks who can upload, replace and remove
 * files in each. The clients come from two tenants, an operator outside both and a visitor for
 * whom no person is given, and all tests share them. A removal that is not allowed shows as an
 * empty list, so the tests look at the returned data there and not at an error.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, newTenant, startTestBackend, type Tenant } from '../../testing'

let backend: Backend
let ours: Tenant
let theirs: Tenant
let clients: Record<'admin' | 'manager' | 'cashier' | 'neighbour' | 'operator' | 'visitor', SupabaseClient>

beforeAll(async () => {
  backend = await startTestBackend()
  ours = await newTenant(backend)
  theirs = await newTenant(backend)
  // Uploads are tried in the order of these keys, so the writers in the table below have to be
  // listed in the same order.
  clients = {
    admin: await clientFor(backend, ours.people.customer_admin),
    manager: await clientFor(backend, ours.people.branch_manager),
    cashier: await clientFor(backend, ours.people.cashier),
    neighbour: await clientFor(backend, theirs.people.customer_admin),
    operator: await clientFor(backend, await newPerson(backend, 'global_admin')),
    visitor: await clientFor(backend),
  }
})
afterAll(() => backend.close())

const picture = new Blob(['picture'], { type: 'image/png' })
type Who = keyof typeof clients

// The paths are functions because this table is built before beforeAll has set the tenants.
it.each<[bucket: string, path: () => string, writers: Who[]]>([
  ['avatars', () => `${ours.people.cashier.id}/avatar-1.png`, ['cashier']],
  ['receipt-logos', () => `${ours.id}/receipt-logo-1.png`, ['admin', 'manager', 'operator']],
  ['public', () => `customer-logos/${ours.id}/logo-1.png`, ['admin', 'operator']],
  ['customer-display-media', () => `${ours.id}/${ours.branchId}/1.png`, ['admin', 'manager', 'operator']],
  ['product-images', () => '1-abc.png', ['admin', 'manager', 'neighbour', 'operator']],
  ['academy-screenshots', () => 'general/1-abc.png', ['operator']],
  ['ticket-attachments', () => 'tickets/1-abc.png', ['operator']],
  ['system-backups', () => 'nightly/1.json.gz', []],
])('%s takes files only from those who keep them', async (bucket, path, writers) => {
  const accepted: string[] = []
  for (const [who, { storage }] of Object.entries(clients)) {
    const { error } = await storage.from(bucket).upload(path(), picture)
    if (error) continue
    accepted.push(who)
    // The visitor must remove nothing. The uploader then clears the path, without which the next
    // client's upload would fail on the existing file and that client would be missing from the
    // accepted ones.
    expect((await clients.visitor.storage.from(bucket).remove([path()])).data).toEqual([])
    expect((await storage.from(bucket).remove([path()])).data).toHaveLength(1)
  }
  expect(accepted).toEqual(writers)
})

it("lets colleagues, but no neighbour, remove a product's picture", async () => {
  await clients.manager.storage.from('product-images').upload('2-abc.png', picture)
  // The neighbour may upload to this bucket, as the table above has it, so what stops him here is
  // whose picture it is.
  expect((await clients.neighbour.storage.from('product-images').remove(['2-abc.png'])).data).toEqual([])
  expect((await clients.admin.storage.from('product-images').remove(['2-abc.png'])).data).toHaveLength(1)
})

it('lets the manager of a branch add a receipt logo, but not touch the one of the whole company', async () => {
  const logos = ({ storage }: SupabaseClient) => storage.from('receipt-logos')
  const path = `${ours.id}/receipt-logo-2.png`
  await logos(clients.admin).upload(path, picture)
  // The content differs so that the download below would reveal an overwrite.
  const other = new Blob(['another picture'], { type: 'image/png' })
  expect((await logos(clients.manager).upload(path, other, { upsert: true })).error).not.toBeNull()
  expect((await logos(clients.manager).update(path, other)).error).not.toBeNull()
  expect((await logos(clients.manager).remove([path])).data).toEqual([])
  expect(await (await logos(clients.admin).download(path)).data?.text()).toBe('picture')
  expect((await logos(clients.admin).upload(path, other, { upsert: true })).error).toBeNull()
})
