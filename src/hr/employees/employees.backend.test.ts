/*
 * Runs the saving and reading of employees against a real test backend, so that the constraints
 * and access rules of the database take part. Each test makes a tenant of its own and puts one
 * client after another into `core`, which decides as whom the next call is made. The first test
 * follows one employee through a failed save, repeats, and an account that is emptied and filled
 * again. The second has a clerk and a manager write the same employee in turn.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { type Client, clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import type { RecordChange } from '../../ui/record/useRecordForm'
import { employeeSchema, NEW_EMPLOYEE, papersSchema, readEmployee, saveEmployee } from './employeeRecord'

/**
 * Has to be hoisted, because vi.mock runs before the imports and its factory needs the object. The
 * tests swap the client by setting the property, and employeeRecord sees the new one at its next
 * call.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

type Change = Parameters<ReturnType<typeof saveEmployee>>[0]
const NO_STRUCTURE = { positions: [], departments: [] }

/** What the form hands over. */
function change(
  schema: typeof employeeSchema | typeof papersSchema,
  typed: Record<string, unknown>,
  more: Partial<RecordChange> = {},
): Change {
  // Drops what the schema doesn't know, so with papersSchema the defaults of pay and account are
  // gone too, as they would be from a clerk's form.
  const known = Object.entries({ ...NEW_EMPLOYEE, ...typed }).filter(([name]) => name in schema.shape)
  const values = Object.fromEntries(known)
  // `more` comes last and can replace the id, isNew and the changes, which otherwise are all of
  // the values.
  return { id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {}, ...more } as Change
}

it('adds what is missing of a new employee, and nobody twice', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const client = await clientFor(backend, people.branch_manager)
  // Sends only the bank details to a table that doesn't exist, so the employee and the contract
  // are written and the account fails.
  const broken = {
    from: (table: string) => client.from((table === 'hr_banking_details' ? 'gone' : table) as never),
  }
  const save = saveEmployee(tenantId, null, NO_STRUCTURE)
  const hired = change(employeeSchema, {
    branch_id: branchId,
    employee_number: 'EMP-1',
    first_name: 'Thandi',
    last_name: 'Botha',
    basic_salary: 9000,
    account_holder: 'T Botha',
    account_number: '62001234567',
  })

  // The same change goes in three times: the first try leaves the account out, the second adds it,
  // the third finds everything there. Under a new id it is another person, whose number is taken.
  core.backendClient = broken
  await expect(save(hired)).rejects.toThrow(/^Thandi is saved, but not the bank account/)
  core.backendClient = client
  await save(hired)
  await save(hired)
  await expect(save({ ...hired, id: crypto.randomUUID() })).rejects.toThrow(
    'Another employee has the number EMP-1',
  )

  expect(await readEmployee(hired.id)).toMatchObject({ basic_salary: 9000, account_number: '62001234567' })
  const count = async (table: 'hr_employees' | 'hr_employment_contracts' | 'hr_banking_details') =>
    (await client.from(table).select('id').eq('tenant_id', tenantId)).data!.length
  expect(await count('hr_employees')).toBe(1)
  expect(await count('hr_employment_contracts')).toBe(1)
  expect(await count('hr_banking_details')).toBe(1)

  // The employee's id serves as the account's id here, since a first account is stored under it.
  const emptied = { account_holder: '', account_number: '' }
  await saveEmployee(
    tenantId,
    hired.id,
    NO_STRUCTURE,
  )({
    ...hired,
    isNew: false,
    values: { ...hired.values, ...emptied },
    changes: emptied,
  })
  expect(await readEmployee(hired.id)).toMatchObject({ account_id: null, account_number: null })

  // `save` still has null for the account, as after reading an employee whose account was closed.
  // The new number therefore has to reopen the row that stands under the employee's id.
  const next = { account_holder: 'T Botha', account_number: '62009999999' }
  await save({ ...hired, isNew: false, values: { ...hired.values, ...next }, changes: next })
  expect(await readEmployee(hired.id)).toMatchObject(next)
})

it('lets a clerk keep papers without seeing or wiping anybody’s pay', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const clerk = await newPerson(backend, 'branch_user', { tenantId, branchId })
  // The role by itself is not what the test is about; the clerk gets the permission to manage
  // staff as a row of its own.
  await backend.context.db.query(
    `insert into user_permissions (user_id, customer_id, branch_id, permission) values ($1, $2, $3, 'manage_staff')`,
    [clerk.id, tenantId, branchId],
  )
  const manager = await clientFor(backend, people.branch_manager)
  const office: Client = await clientFor(backend, clerk)
  const save = saveEmployee(tenantId, null, NO_STRUCTURE)
  const person = { branch_id: branchId, employee_number: 'EMP-1', first_name: 'Thandi', last_name: 'Botha' }

  core.backendClient = office
  const hired = change(papersSchema, person)
  await save(hired)
  core.backendClient = manager
  const pay = { basic_salary: 9000, account_holder: 'T Botha', account_number: '62001234567' }
  // Only pay is among the changes, so the contract is not tried again and the papers are not sent.
  await save(change(employeeSchema, { ...person, ...pay }, { id: hired.id, isNew: false, changes: pay }))
  core.backendClient = office
  await save(
    change(papersSchema, person, { id: hired.id, isNew: false, changes: { phone_mobile: '0825550142' } }),
  )

  // The clerk gets the row with its pay left empty. The manager then sees the salary and account
  // unharmed beside the new phone number, so the clerk's save wrote no empty pay over them.
  expect(await readEmployee(hired.id)).toMatchObject({ basic_salary: null, account_number: null })
  core.backendClient = manager
  expect(await readEmployee(hired.id)).toMatchObject({ ...pay, phone_mobile: '0825550142' })
})
