/*
 * Checks that the database refuses any statement that would leave a company without an
 * administrator who can act, and that it allows the same statement once somebody else can. To
 * count, an administrator must have signed in, must not be banned and must be assigned to the
 * whole company. Each test makes its own company, and the statements go straight to the database.
 * The second group needs a real server and replaces the shared backend.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startServerBackend,
  startTestBackend,
  type Tenant,
} from '../testing'

let backend: Backend
afterAll(() => backend.close())

/** One who came by invitation and has used it. */
async function administrator(tenant: Tenant): Promise<Person> {
  // Creating the person is not enough to count as an administrator; clientFor signs in, and that
  // is what makes the difference.
  const person = await newPerson(backend, 'customer_admin', { tenantId: tenant.id })
  await clientFor(backend, person)
  return person
}

const demote = (person: Pick<Person, 'id'>) =>
  backend.context.db.query(`update user_roles set role = 'cashier' where user_id = $1`, [person.id])

describe('the last administrator of a company', () => {
  beforeAll(async () => {
    backend = await startTestBackend()
  })

  it.each([
    ['demoted', `update user_roles set role = 'branch_manager' where user_id = $1`],
    ['unassigned', 'delete from user_assignments where user_id = $1'],
    ['given a branch only', 'update user_assignments set branch_id = $2 where user_id = $1'],
    ['dismissed', 'delete from profiles where id = $1'],
    ['left without an account', 'delete from auth.users where id = $1'],
  ])('is not %s, until another one has signed in', async (_, statement) => {
    const tenant = await newTenant(backend)
    const { customer_admin: owner } = tenant.people
    await clientFor(backend, owner)
    const invited = await newPerson(backend, 'customer_admin', { tenantId: tenant.id })
    // Passes the branch only to the statement that names $2, because PostgreSQL refuses more
    // parameters than a statement has.
    const lose = () =>
      backend.context.db.query(
        statement,
        [owner.id, tenant.branchId].slice(0, statement.includes('$2') ? 2 : 1),
      )
    await expect(lose()).rejects.toThrow('last administrator')
    await clientFor(backend, invited)
    // The same statement that was refused now passes, and the count proves that it really hit a
    // row.
    expect((await lose()).affected).toBe(1)
  })

  it('is not the one beside somebody who was locked out', async () => {
    const tenant = await newTenant(backend)
    const { customer_admin: owner } = tenant.people
    await clientFor(backend, owner)
    // He has signed in before the ban, so it is the ban alone that stops him from counting.
    const banned = await administrator(tenant)
    await backend.context.db.query(
      `update auth.users set banned_until = now() + interval '1 year' where id = $1`,
      [banned.id],
    )
    await expect(demote(owner)).rejects.toThrow('last administrator')
    // Demoting the banned one is fine, since the owner remains.
    expect((await demote(banned)).affected).toBe(1)
  })

  it('hands over within one step, and goes with the company', async () => {
    const tenant = await newTenant(backend)
    const { customer_admin: owner, cashier } = tenant.people
    await clientFor(backend, owner)
    await clientFor(backend, cashier)
    // After the first statement nobody is administrator, so the rule may be judged only when the
    // transaction ends. The cashier also has to lose his branch, or he would not count.
    await backend.context.db.transaction(async (sql) => {
      await sql.query(`update user_roles set role = 'cashier' where user_id = $1`, [owner.id])
      await sql.query(`update user_roles set role = 'customer_admin' where user_id = $1`, [cashier.id])
      await sql.query('update user_assignments set branch_id = null where user_id = $1', [cashier.id])
    })
    // What refers to the company goes first. The last administrator must not stop the company
    // itself from being deleted.
    await backend.context.db.transaction(async (sql) => {
      await sql.query('delete from terminals where branch_id = $1', [tenant.branchId])
      await sql.query('delete from branches where id = $1', [tenant.branchId])
      await sql.query('delete from customers where id = $1', [tenant.id])
    })
  })
})

describe.runIf(process.env.DATABASE_URL)('two administrators who are demoted in the same moment', () => {
  beforeAll(async () => {
    // The backend of the first group is still open and is closed before its variable is reused;
    // the hook at the top closes the new one.
    await backend.close()
    backend = await startServerBackend()
  })

  it('leave one behind', async () => {
    // A race may go well by chance, so it is run five times, each with a new company.
    for (let round = 0; round < 5; round++) {
      const tenant = await newTenant(backend)
      const both = [await administrator(tenant), await administrator(tenant)]
      const outcomes = await Promise.allSettled(both.map(demote))
      // Either of the two may win, hence the sorting. The company's own owner never signs in here
      // and so doesn't make up for them.
      expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    }
  })
})
