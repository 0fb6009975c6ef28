/*
 * Takes on a member of staff for a signed-in caller. The role decides the way in: floor staff need
 * a code, everybody else an e-mail address for the invitation. Whether the caller may appoint this
 * role at this place is checked in `hire`, which also does the writing.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { FLOOR_STAFF, fullName, hire, phoneNumber } from './hire'
import { newStaffCode } from './staffCode'

/**
 * Tells a deliberate choice of all branches from no choice. Both reach `hire` as null, but no
 * choice is accepted for a `customer_admin` alone.
 */
const WHOLE_COMPANY = '__all__'

export default serverFunction({
  access: 'signed-in',
  input: z.object({
    id: z.uuid().optional(),
    email: z.email('Invalid email address').max(254).nullish(),
    fullName,
    phone: phoneNumber.nullish(),
    role: z.enum(['cashier', 'waiter', 'kitchen_user', 'branch_user', 'branch_manager', 'customer_admin']),
    customerId: z.uuid(),
    branchId: z.union([z.uuid(), z.literal(WHOLE_COMPANY)]).nullish(),
    waiterCode: newStaffCode.nullish(),
  }),
  async run(call) {
    const { id, email, fullName, phone, role, customerId, branchId, waiterCode } = call.input
    const isInvited = !FLOOR_STAFF.includes(role)
    if (isInvited && !email) throw new Refusal('Email is required for this role')
    if (!isInvited && !waiterCode) throw new Refusal('This role needs a login code')
    // Somebody who works nowhere would stand on no list, while his address stays taken.
    if (!branchId && role !== 'customer_admin') throw new Refusal('Select a branch, or all branches')
    const { userId } = await hire(call, {
      id,
      fullName,
      email: email ?? null,
      phone: phone ?? null,
      role,
      tenantId: customerId,
      branchId: branchId && branchId !== WHOLE_COMPANY ? branchId : null,
      pin: waiterCode ?? null,
      isInvited,
    })
    const message = isInvited ? `Invitation sent to ${email}` : `${fullName} can sign in at the till`
    return { success: true, userId, message }
  },
})
