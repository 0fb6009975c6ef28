import { expect, it } from 'vitest'
import type { z } from '@/shared/zod'
import { changedRights, shownGrants } from './shownGrants'
import { ALL_BRANCHES, createUserSchema, editUserSchema, inviteStaffSchema } from './userForms'

const CREATED = {
  email: 'anna@example.co.za',
  fullName: ' Anna ',
  phone: '0791234567',
  role: 'branch_user',
  customerId: 'c',
  branchId: 'b',
}
const EDITED = {
  full_name: 'Anna',
  phone: '0791234567',
  waiter_code: '',
  address_line_1: '',
  address_line_2: '',
  city: '',
  province: '',
  postal_code: '',
  country: '',
  emergency_contact_name: '',
  emergency_contact_phone: '',
  emergency_contact_relationship: '',
}

/** By field, what a form would say. */
function faults(schema: z.ZodMiniType, values: object) {
  const { error } = schema.safeParse(values)
  return Object.fromEntries((error?.issues ?? []).map(({ path, message }) => [path.join(), message]))
}

it('hands on phones in one form, however they are typed', () => {
  for (const phone of ['0791234567', '27791234567', '791234567', ' +27 79 123-4567 ']) {
    expect(createUserSchema.parse({ ...CREATED, phone })).toMatchObject({
      phone: '+27791234567',
      fullName: 'Anna',
    })
  }
  const edited = editUserSchema(null).parse({ ...EDITED, emergency_contact_phone: '082 111 2222' })
  expect(edited.emergency_contact_phone).toBe('+27821112222')
})

it('says what is missing at its field', () => {
  const customer = { customerId: 'Customer is required for this role' }
  const branch = { branchId: 'Branch is required for this role' }
  const created: [object, object][] = [
    [{}, {}],
    [{ phone: ' ' }, { phone: 'Phone number is required for SMS verification' }],
    [{ phone: '12345' }, { phone: 'Use international format, e.g. +27791234567 or 0791234567' }],
    [{ email: 'anna' }, { email: 'Invalid email address' }],
    [{ branchId: '' }, branch],
    [
      { customerId: '', branchId: '' },
      { ...customer, ...branch },
    ],
    [{ role: 'customer_admin', branchId: '' }, {}],
    [{ role: 'global_admin', customerId: '', branchId: '' }, {}],
  ]
  for (const [change, said] of created)
    expect(faults(createUserSchema, { ...CREATED, ...change })).toEqual(said)

  const digits = { waiter_code: 'PIN must be exactly 4 digits' }
  const easy = { waiter_code: 'This PIN is too easy to guess (e.g. 0000, 1234)' }
  const edited: [code: string, current: string | null, said: object][] = [
    ['', null, {}],
    ['12', null, digits],
    ['0000', null, easy],
    ['842711', null, digits],
    ['842711', '842711', {}],
    ['1234', '1234', {}],
  ]
  for (const [waiter_code, current, said] of edited) {
    expect(faults(editUserSchema(current), { ...EDITED, waiter_code }), waiter_code).toEqual(said)
  }
  // A cashier who was added with a name and a PIN has no number.
  expect(faults(editUserSchema('4826', false), { ...EDITED, phone: '' })).toEqual({})
})

it('asks floor staff for a code and the others for an address, and everybody for a place', () => {
  const cashier = {
    role: 'cashier',
    fullName: 'Anna',
    waiterCode: '4826',
    email: '',
    phone: '',
    branchId: 'b',
  }
  const manager = { ...cashier, role: 'branch_manager', waiterCode: '', email: 'anna@example.co.za' }
  const cases: [object, object][] = [
    [cashier, {}],
    [manager, {}],
    [{ ...cashier, branchId: ALL_BRANCHES, waiterCode: '482611' }, {}],
    [{ ...cashier, waiterCode: '' }, { waiterCode: 'This role needs a login code' }],
    [{ ...cashier, waiterCode: '482' }, { waiterCode: 'PIN must have 4 to 6 digits' }],
    [{ ...cashier, waiterCode: '123456' }, { waiterCode: 'This PIN is too easy to guess (e.g. 0000, 1234)' }],
    [{ ...cashier, branchId: '' }, { branchId: 'Select a branch, or all branches' }],
    [{ ...manager, email: '' }, { email: 'Email is required for this role' }],
    [{ ...manager, email: 'anna' }, { email: 'Invalid email address' }],
  ]
  for (const [values, said] of cases) expect(faults(inviteStaffSchema, values)).toEqual(said)
})

it('begins with one list of rights only where all branches have the same', () => {
  const cases: [held: string, at: string | null, forAll: boolean, shown: string][] = [
    ['sell@a sell@b', 'a', true, 'sell'],
    ['sell sell@a', null, true, 'sell'],
    ['', 'a', true, ''],
    // One who manages the first and sells at the second.
    ['sell void@a', 'a', false, 'sell void'],
    ['sell void@a', 'b', false, 'sell'],
    ['sell void@a', null, false, 'sell'],
    // What is left at a branch that was switched off counts for nothing.
    ['sell void@closed', 'a', true, 'sell'],
  ]
  for (const [held, at, forAll, shown] of cases) {
    const grants = held
      .split(' ')
      .filter(Boolean)
      .map((grant) => ({ permission: grant.split('@')[0]!, branch_id: grant.split('@')[1] ?? null }))
    expect(shownGrants(grants, ['a', 'b'], at), `${held} at ${at}`).toEqual({
      forAll,
      permissions: shown.split(' ').filter(Boolean),
    })
  }
})

it('changes only the rights that are not yet as they are wanted', () => {
  const grants = ['sell', 'void@a', 'refund@closed'].map((grant) => ({
    permission: grant.split('@')[0]!,
    branch_id: grant.split('@')[1] ?? null,
  }))
  const cases: [branches: string, forAll: boolean, wanted: string, changed: string][] = [
    ['a', false, 'sell void', ''],
    ['a', false, 'sell', 'void'],
    ['b', false, 'sell void', 'void'],
    ['a b', true, 'sell void', 'void refund'],
  ]
  for (const [branches, forAll, wanted, changed] of cases) {
    const at = { branches: branches.split(' '), forAll }
    expect(changedRights(grants, at, wanted.split(' ')).join(' '), `${wanted} at ${branches}`).toBe(changed)
  }
})
