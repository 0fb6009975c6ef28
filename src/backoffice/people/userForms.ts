import { titled } from '@/shared/capitals'
import { isEasyPin } from '@/shared/easyPin'
import { isE164Phone, normalizePhoneE164 } from '@/shared/phone'
import { z } from '@/shared/zod'

/*
 * What the forms about people ask for. Phones are checked, and handed on, in the international form.
 */

/** Under the phone number of whoever signs in by a code. */
export const PHONE_AT_TILL = 'Needed to sign in at a till, which texts a code to it once a day'

/** Whoever needs no e-mail address signs in with a code alone. */
export const STAFF_ROLES = [
  {
    value: 'customer_admin',
    label: 'Customer Admin',
    description: 'Full tenant access',
    requiresEmail: true,
    hasPin: true,
  },
  {
    value: 'branch_manager',
    label: 'Branch Manager',
    description: 'Full branch access',
    requiresEmail: true,
    hasPin: true,
  },
  {
    value: 'branch_user',
    label: 'Branch User',
    description: 'General branch access',
    requiresEmail: true,
    hasPin: true,
  },
  {
    value: 'cashier',
    label: 'Cashier',
    description: 'POS and cash register access',
    requiresEmail: false,
    hasPin: true,
  },
  {
    value: 'waiter',
    label: 'Waiter',
    description: 'Order taking and table service',
    requiresEmail: false,
    hasPin: true,
  },
  {
    value: 'kitchen_user',
    label: 'Kitchen User',
    description: 'Kitchen display and prep access',
    requiresEmail: false,
    hasPin: true,
  },
] as const

const longest = (length: number) => z.maxLength(length, `At most ${length} characters`)
const text = (length: number) => z.string().check(longest(length))
const name = z.string().check(z.trim(), z.minLength(1, 'Full name is required'), longest(100))
const email = z
  .email('Invalid email address')
  .check(z.maxLength(255, 'Email must be less than 255 characters'))

const phone = z
  .string()
  .check(
    z.trim(),
    z.minLength(1, { error: 'Phone number is required for SMS verification', abort: true }),
    longest(20),
    z.overwrite(normalizePhoneE164),
    z.refine(isE164Phone, 'Use international format, e.g. +27791234567 or 0791234567'),
  )

const phoneOrNone = z.string().check(
  longest(20),
  z.overwrite(normalizePhoneE164),
  z.refine((number) => !number || isE164Phone(number), 'Use international format, e.g. +27791234567'),
)

const EASY = 'This PIN is too easy to guess (e.g. 0000, 1234)'

/**
 * A code that is there may have 6 digits, so `waiter_code` is checked against the one that was read. Whoever signs in with it
 * alone is never texted another.
 */
export const editUserSchema = (currentCode: string | null, needsPhone = true) =>
  z.object({
    full_name: name,
    phone: needsPhone ? phone : phoneOrNone,
    waiter_code: z.string().check(
      z.refine((code) => !code || code === currentCode || /^\d{4}$/.test(code), {
        error: 'PIN must be exactly 4 digits',
        abort: true,
      }),
      z.refine((code) => code === currentCode || !isEasyPin(code), EASY),
    ),
    address_line_1: text(255),
    address_line_2: text(255),
    city: text(100),
    province: text(100),
    postal_code: text(20),
    country: text(100),
    emergency_contact_name: text(100),
    emergency_contact_phone: phoneOrNone,
    emergency_contact_relationship: text(50),
  })

/** For `create-user`, which takes an empty text for no company and no branch. */
export const createUserSchema = z
  .object({
    email,
    fullName: name,
    phone,
    role: z.enum(['global_admin', 'customer_admin', 'branch_manager', 'branch_user']),
    customerId: z.string(),
    branchId: z.string(),
  })
  .check(
    z.refine(({ role, customerId }) => role === 'global_admin' || customerId, {
      error: 'Customer is required for this role',
      path: ['customerId'],
    }),
    z.refine(({ role, branchId }) => !role.startsWith('branch_') || branchId, {
      error: 'Branch is required for this role',
      path: ['branchId'],
    }),
  )

/** In place of a branch: the whole company. */
export const ALL_BRANCHES = '__all__'

const newCode = z.string().check(
  z.refine((code) => !code || /^\d{4,6}$/.test(code), { error: 'PIN must have 4 to 6 digits', abort: true }),
  z.refine((code) => !isEasyPin(code), EASY),
)

export const quickCashierSchema = z.object({
  fullName: name,
  waiterCode: newCode.check(z.minLength(1, 'Enter a PIN of 4 to 6 digits')),
  mayCashUp: z.boolean(),
  mayVoid: z.boolean(),
  mayRefund: z.boolean(),
  mayDiscount: z.boolean(),
})

const roleOf = (value: string) => STAFF_ROLES.find((role) => role.value === value)

export const inviteStaffSchema = z
  .object({
    role: z.string().check(z.minLength(1, 'Select a role')),
    fullName: name,
    waiterCode: newCode,
    email: z.union([z.literal(''), email]),
    phone: phoneOrNone,
    branchId: z.string(),
  })
  .check(
    z.refine(({ role, email }) => !roleOf(role)?.requiresEmail || email, {
      error: 'Email is required for this role',
      path: ['email'],
    }),
    z.refine(({ role, waiterCode }) => !roleOf(role) || roleOf(role)!.requiresEmail || waiterCode, {
      error: 'This role needs a login code',
      path: ['waiterCode'],
    }),
    z.refine(({ branchId }) => branchId, { error: 'Select a branch, or all branches', path: ['branchId'] }),
  )

/** All there are, ordered by what they may do. */
export const ROLES = [
  'super_admin',
  'global_admin',
  'customer_admin',
  'franchisee_admin',
  'regional_manager',
  'brand_manager',
  'finance_manager',
  'hr_admin',
  'hr_manager',
  'branch_manager',
  'branch_user',
  'cashier',
  'waiter',
  'kitchen_user',
]

/** Roles that head office alone gives are no choice in a list, but whoever has one keeps his. */
export function roleName(role: string | null): string {
  if (!role) return 'No role'
  const words = role.replace(/^hr_/, 'HR_').replaceAll('_', ' ')
  return roleOf(role)?.label ?? titled(words)
}
