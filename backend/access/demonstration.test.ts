/*
 * Checks how far a demonstration tenant is open to the company it is linked to, and that the way
 * back stays shut. The hook starts one backend, makes both tenants and links them; the tests then
 * act through clients of their people, while `rows` prepares data and puts questions to database
 * functions directly. All three tests share the two tenants, so what one inserts is still there
 * for the next. A refusal shows up either as an empty result or as 42501, which is Postgres's code
 * for insufficient privilege.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, newTenant, startTestBackend, type Tenant } from '../testing'

let backend: Backend
let real: Tenant
let demonstration: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  real = await newTenant(backend)
  demonstration = await newTenant(backend)
  // Each company ends up pointing at the other, so the flag set here is the only difference that
  // this setup makes between the two ends of the link.
  await rows(
    'update customers set is_demo = true, demo_tenant_id = $2 where id = $1',
    demonstration.id,
    real.id,
  )
  await rows('update customers set demo_tenant_id = $2 where id = $1', real.id, demonstration.id)
})
afterAll(() => backend.close())

/**
 * Assigned after the hook is registered but before it runs, so the hook can already use it.
 * Queries go through the backend's own database handle, not through a person's client.
 */
const rows = async <Row extends object>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

const as = (person: Tenant['people'][keyof Tenant['people']]) => clientFor(backend, person)

it('lets everybody do in the demonstration what he does at home, and nobody else', async () => {
  const stranger = await newTenant(backend)
  const owner = await as(real.people.customer_admin)
  const product = { customer_id: demonstration.id, name: 'Made while training', sku: 'T1', base_price: 10 }
  // The client reports a failed insert in its result; `throwOnError` makes it stop the test here,
  // before the counts below could mislead.
  await owner.from('products').insert(product).throwOnError()
  const seenBy = async (person: Parameters<typeof as>[0]) => {
    // There is no filter on the company, so the count shows what the person's own reading rights
    // let through.
    const { data } = await (await as(person)).from('products').select('customer_id').eq('name', product.name)
    return data?.length
  }
  expect(await seenBy(real.people.cashier)).toBe(1)
  expect(await seenBy(stranger.people.customer_admin)).toBe(0)
  const renamed = async (person: Parameters<typeof as>[0]) => {
    const { data } = await (await as(person))
      .from('branches')
      .update({ name: 'Training' })
      .eq('customer_id', demonstration.id)
      .select('id')
    return data?.length
  }
  expect(await renamed(real.people.cashier)).toBe(0)
  expect(await renamed(real.people.customer_admin)).toBe(1)

  // The way leads in one direction only.
  const guest = await as(demonstration.people.customer_admin)
  expect((await guest.from('products').select('id').eq('customer_id', real.id)).data).toEqual([])
  const { data: companies } = await guest.from('customers').select('id')
  expect(companies).toEqual([{ id: demonstration.id }])
  // Nor can anybody lead himself into another's.
  const { error } = await (await as(stranger.people.customer_admin))
    .from('customers')
    .update({ demo_tenant_id: demonstration.id } as never)
    .eq('id', stranger.id)
    .select('id')
  // Unlike the refused rename above, which just matched no rows, this one must come back as an
  // error.
  expect(error?.code).toBe('42501')
})

it('knows people at its tills by their own code, with the rights that they have at home', async () => {
  const { cashier, branch_manager } = real.people
  await rows(`update profiles set waiter_code = '4071' where id = $1`, cashier.id)
  await rows(
    `insert into user_permissions (user_id, permission, customer_id, branch_id) values ($1, 'void_transactions', $2, $3)`,
    cashier.id,
    real.id,
    real.branchId,
  )
  const staff = await rows<{ id: string }>(
    'select id, manager_permissions from internal.till_staff($1, $2)',
    demonstration.id,
    demonstration.branchId,
  )
  // The permission was granted for the real branch, yet it has to appear when the demonstration's
  // branch is asked about.
  expect(staff.find(({ id }) => id === cashier.id)).toMatchObject({
    manager_permissions: ['void_transactions'],
  })
  const may = async (person: string, permission: string, company: string, branch: string) =>
    (
      await rows<{ may: boolean }>(
        'select has_permission($1, $2, $3, $4) as may',
        person,
        permission,
        company,
        branch,
      )
    )[0]?.may
  // Pages also ask without a place.
  const anywhere = await rows<{ may: boolean }>(
    `select has_permission($1, 'process_refunds') as may`,
    cashier.id,
  )
  expect(anywhere).toEqual([{ may: false }])
  const there = [demonstration.id, demonstration.branchId] as const
  expect(await may(cashier.id, 'void_transactions', ...there)).toBe(true)
  expect(await may(cashier.id, 'process_refunds', ...there)).toBe(false)
  const guest = demonstration.people.customer_admin
  expect(await may(guest.id, 'void_transactions', real.id, real.branchId)).toBe(false)
  // The parameters are not used in order: `known_staff` gets the cashier and the branch,
  // `known_person` the manager and the company.
  const known = await rows<{ person: string }>(
    'select internal.known_staff($1, $3) as person union all select internal.known_person($2, $4)',
    cashier.id,
    branch_manager.id,
    demonstration.branchId,
    demonstration.id,
  )
  expect(known.map(({ person }) => person)).toEqual([cashier.id, branch_manager.id])
})

it('keeps to itself: nothing is moved into it or out of it, and nobody rises at home by what he is there', async () => {
  const { cashier, branch_manager: manager } = real.people
  const at = { tenantId: real.id, branchId: real.branchId }
  const franchisee = await as(await newPerson(backend, 'franchisee_admin', at))
  const [{ id: other }] = (await rows<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Harbour', 'H') returning id`,
    real.id,
  )) as [{ id: string }]
  const refusals = []
  for (const [branch, to] of [
    [real.branchId, demonstration.id],
    [demonstration.branchId, real.id],
  ] as const) {
    const move = franchisee.from('branches').update({ customer_id: to })
    refusals.push((await move.eq('id', branch).select('id')).error?.code)
  }
  // Each of these transfers has one end in either company; they differ in direction and in the
  // tenant that they claim.
  for (const [tenant_id, from_branch_id, to_branch_id] of [
    [real.id, other, demonstration.branchId],
    [demonstration.id, other, demonstration.branchId],
    [demonstration.id, demonstration.branchId, real.branchId],
  ] as const) {
    const send = (await as(cashier)).from('transfer_headers')
    refusals.push((await send.insert({ tenant_id, from_branch_id, to_branch_id })).error?.code)
  }
  // Two moves and three transfers make five. A change that got through would leave `undefined` at
  // its place in the list.
  expect(refusals).toEqual(Array(5).fill('42501'))

  const administrator = await as(await newPerson(backend, 'customer_admin', at))
  const { data } = await administrator.functions.invoke('update-user-role', {
    body: { userId: manager.id, newRole: 'customer_admin' },
  })
  // The function puts its refusal into the body of the answer, so the text is what gets checked.
  expect(data.error).toContain('You may not make anybody')
})
