import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { importMenu, type MenuScanResult, menuFileFault, readMenu } from './menuScan'

const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return office.client
  },
}))

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  office.client = await clientFor(backend, tenant.people.branch_manager)
})

const sql = async (text: string) =>
  (await backend.context.db.query<Record<string, unknown>>(text, [tenant.id])).rows.map((row) =>
    Object.values(row),
  )
const photo = (bytes: number[]) => new File([new Uint8Array(bytes)], 'menu.jpg', { type: 'image/jpeg' })
const JPEG = [0xff, 0xd8, 0xff, 0xe0]

const SAMPLE = [...readFileSync(join(import.meta.dirname, '../../../backend/seed/pictures/menu.jpg'))]

const scan = () => readMenu(photo(SAMPLE), tenant.id, () => {})
const place = () => ({ tenantId: tenant.id, branchId: tenant.branchId })
const productsOf = (menu: MenuScanResult, ...names: string[]) => ({
  ...menu,
  products: menu.products.filter(({ name }) => names.includes(name)),
})

it('puts a photographed menu on sale at the branch, and asks for what a dish needs', async () => {
  const menu = await scan()
  menu.products.find(({ name }) => name === 'Rump steak 300 g')!.name = 'Rump 300 g'
  expect(await importMenu(place(), menu)).toEqual({
    departments: 3,
    products: 8,
    modifier_groups: 2,
    refused: [],
  })
  expect(
    await sql(`select p.sku, l.price::float, p.base_price::float, p.category, d.name as minor, major.name
      from products p join branch_products l on l.product_id = p.id and l.is_available
      join department_groups d on d.id = p.department_group_id join department_groups major on major.id = d.parent_id
      join product_categories c on c.id = p.category_id
      where p.customer_id = $1 and p.name = 'Smash burger'`),
  ).toEqual([['MENU-0003', 115, 100, 'Mains', 'Burgers', 'Mains']])
  // The renamed dish keeps its question, and tills ask one that has a least number of answers.
  expect(
    await sql(`select p.name from product_modifier_groups l join products p on p.id = l.product_id
      join modifier_groups g on g.id = l.modifier_group_id
      where p.customer_id = $1 and g.is_required and g.min_select = 1 order by 1`),
  ).toEqual([['Karoo lamb chops'], ['Rump 300 g']])
})

it('adds nothing when it is tried again after a lost answer, and takes what was corrected', async () => {
  const menu = await scan()
  await importMenu(place(), menu)
  menu.products[0]!.price = 99
  expect(await importMenu(place(), menu)).toMatchObject({ products: 8, modifier_groups: 2, refused: [] })
  expect(
    await sql(`select (select count(*)::int from products where customer_id = $1) as products,
      (select count(*)::int from modifier_items i join modifier_groups g on g.id = i.group_id where g.tenant_id = $1) as options,
      (select l.price::float from branch_products l join products p on p.id = l.product_id
        where p.customer_id = $1 and p.sku = 'MENU-0001')`),
  ).toEqual([[8, 6, 99]])
})

it('finds the departments and categories of an earlier menu, and counts its numbers on', async () => {
  await importMenu(place(), await scan())
  const second = await scan()
  second.departments[0]!.selected = false
  expect(await importMenu(place(), productsOf(second, 'Smash burger', 'Flat white'))).toMatchObject({
    products: 2,
  })
  expect(
    await sql(`select (select count(*)::int from department_groups where tenant_id = $1) as departments,
      (select count(*)::int from product_categories where customer_id = $1),
      (select string_agg(sku, ' ' order by sku) from products where customer_id = $1 and sku > 'MENU-0008')`),
  ).toEqual([[7, 3, 'MENU-0009 MENU-0010']])
})

it('names what it leaves out, and brings the rest', async () => {
  const menu = productsOf(await scan(), 'Smash burger', 'Flat white', 'Rooibos tea')
  menu.products[0]!.sku = 'COFFEE'
  menu.products[1]!.sku = 'COFFEE'
  const { products, refused } = await importMenu(place(), menu)
  expect([products, refused]).toEqual([
    2,
    [
      {
        name: 'Flat white',
        code: 'P0SKU',
        message: expect.stringContaining('already used by product "Smash burger"'),
      },
    ],
  ])
})

it('writes nothing for whoever may not sell at the branch, or while head office keeps the menu', async () => {
  const menu = await scan()
  const other = await newTenant(backend)
  await expect(importMenu({ ...place(), branchId: other.branchId }, menu)).rejects.toThrow(/no right/)
  await backend.context.db.query(`update customers set menu_control_level = 'franchisor' where id = $1`, [
    tenant.id,
  ])
  await expect(importMenu(place(), menu)).rejects.toThrow('Menu locked by Head Office')
  office.client = await clientFor(backend, tenant.people.waiter)
  await expect(importMenu(place(), menu)).rejects.toThrow(/no right/)
  await expect(scan()).rejects.toThrow(/no right/)
  expect(await sql('select count(*)::int from department_groups where tenant_id = $1')).toEqual([[0]])
})

it('refuses what is no menu before it is sent, and says why one could not be read', async () => {
  const limit = 10_485_760
  expect(
    [
      { type: 'image/jpeg', size: limit },
      { type: 'application/pdf', size: limit + 1 },
      { type: 'text/csv', size: 1 },
    ].map(menuFileFault),
  ).toEqual([null, 'File too large. Maximum 10MB.', 'Please upload an image or PDF file'])
  await expect(readMenu(photo([0, 0, 0, 24]), tenant.id, () => {})).rejects.toThrow(/No menu could be read/)
  // The largest photo passes the backend's own limit.
  const largest = new File([new Uint8Array(JPEG), new Uint8Array(limit - 4)], 'menu.jpg', {
    type: 'image/jpeg',
  })
  await expect(readMenu(largest, tenant.id, () => {})).rejects.toThrow(/No AI model/)
})
