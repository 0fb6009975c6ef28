import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { createTemplate, newTemplate, slotsText, templatesQuery } from './availability'
import { comboGroupSchema, comboItemSchema, combosQuery, whyUnsellable } from './combos'
import { groupSchema } from './modifierGroups'
import { saveLimit, setMenuLimitsQuery } from './setMenus'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let tenant: Tenant
let userId: string
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  const person = await newPerson(backend, 'brand_manager', { tenantId: tenant.id })
  userId = person.id
  core.backendClient = await clientFor(backend, person)
})
afterAll(() => backend.close())

const insert = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<{ id: string }>(`insert into ${text} returning id`, params)).rows[0]!.id

const newRecord = <Values extends object>(values: Values) => ({
  id: crypto.randomUUID(),
  isNew: true,
  values,
  changes: values,
  seen: {},
})

it('refuses what no till could ever sell, and keeps what is only unusual', () => {
  const takes = (min_select: number | null, max_select: number | null) => ({
    name: 'Sauce',
    min_select,
    max_select,
  })
  const group = (is_required: boolean, min: number | null, max: number | null) =>
    groupSchema.safeParse({ ...takes(min, max), is_required }).data
  expect(group(true, 2, 1)).toBeUndefined()
  expect(group(true, 2, 2)).toBeDefined()
  expect(group(false, 2, 1)).toBeDefined()
  expect(group(false, null, null)).toMatchObject({ min_select: 0, max_select: 0 })
  expect(comboGroupSchema.safeParse(takes(2, 1)).success).toBe(false)
  expect(comboGroupSchema.parse(takes(0, null))).toMatchObject({ min_select: 0, max_select: 1 })
  expect(comboGroupSchema.parse(takes(null, 0))).toMatchObject({ min_select: 1, max_select: 1 })
})

it('says what a combo lacks before tills can sell it, and takes each product once', async () => {
  const read = async () => (await combosQuery(tenant.id).queryFn())[0]!
  const combo = await insert('combos (tenant_id, name, price) values ($1, $2, 80)', tenant.id, 'Lunch')
  expect(whyUnsellable(await read())).toMatch(/add a choice group/)
  const group = await insert(
    'combo_groups (combo_id, name, min_select, max_select) values ($1, $2, 1, 2)',
    combo,
    'Pie',
  )
  expect(whyUnsellable(await read())).toMatch(/"Pie" has too few products/)
  const product_id = await insert(
    'products (customer_id, name, sku) values ($1, $2, $2)',
    tenant.id,
    'Beef pie',
  )
  await insert('combo_group_items (group_id, product_id) values ($1, $2)', group, product_id)
  const complete = await read()
  expect(whyUnsellable(complete)).toBeNull()
  expect(complete.groups).toMatchObject([{ name: 'Pie', items: [{ product: { name: 'Beef pie' } }] }])
  const again = comboItemSchema(complete.groups[0]!).safeParse({ product_id, price_adjustment: 5 })
  expect(again.error?.issues[0]?.message).toMatch(/in the group already/)
})

it('keeps one limit for each course of a menu', async () => {
  const menu = await insert('set_menus (tenant_id, name) values ($1, $2)', tenant.id, 'Dinner')
  for (const max_select of [1, 2]) {
    await saveLimit(menu)(newRecord({ course_group: 'Side' as const, min_select: 1, max_select }))
  }
  expect(await setMenuLimitsQuery(menu).queryFn()).toMatchObject([
    { course_group: 'Side', min_select: 1, max_select: 2 },
  ])
})

it('stores the hours of a template as other programs read them', async () => {
  const breakfast = newTemplate()
  const time_slots = [...breakfast.time_slots, { id: 'later', label: '', start: '12:00', end: '15:00' }]
  await createTemplate(tenant.id, userId)(newRecord({ ...breakfast, name: 'Breakfast', time_slots }))
  const [template] = await templatesQuery(tenant.id).queryFn()
  expect(template).toMatchObject({ days_of_week: [0, 1, 2, 3, 4, 5, 6], is_active: true })
  expect(template!.time_slots).toEqual([
    { label: 'Breakfast', start: '06:00', end: '11:00' },
    { label: '', start: '12:00', end: '15:00' },
  ])
  expect(slotsText(template!.time_slots)).toBe('Breakfast: 06:00–11:00, 12:00–15:00')
})
