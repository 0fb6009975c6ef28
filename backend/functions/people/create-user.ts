/*
 * Creates an account for a chosen role by checking which place the role needs and passing the rest
 * to `hire`. An operator needs neither company nor branch, a company's administrator needs a
 * company, and the two branch roles need both.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { fullName, hire, phoneNumber } from './hire'

const chosen = z.union([z.uuid(), z.literal('')]).nullish()

/** For the operator, and for whoever opens a branch with its manager. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    id: z.uuid().optional(),
    email: z.email('Invalid email address').max(254),
    fullName,
    phone: phoneNumber.nullish(),
    role: z.enum(['branch_user', 'branch_manager', 'customer_admin', 'global_admin']),
    customerId: chosen,
    branchId: chosen,
  }),
  async run(call) {
    const { id, email, fullName, phone, role, customerId, branchId } = call.input
    const isOperator = role === 'global_admin'
    const isAtBranch = role === 'branch_manager' || role === 'branch_user'
    if (!isOperator && !customerId) throw new Refusal('Customer is required for this role')
    if (isAtBranch && !branchId) throw new Refusal('Branch is required for this role')
    // Places that don't fit the role are dropped, not refused: a `customer_admin` sent with a
    // branch is hired with `branchId` null, and a `global_admin` with both gets neither.
    const { userId } = await hire(call, {
      id,
      fullName,
      email,
      phone: phone ?? null,
      role,
      tenantId: isOperator ? null : customerId!,
      branchId: isAtBranch ? branchId! : null,
      pin: null,
      isInvited: true,
    })
    return {
      success: true,
      userId,
      message: `${fullName} was created. The way to sign in was sent to ${email}`,
    }
  },
})
