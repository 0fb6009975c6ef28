import { z } from 'zod'
import { grantApproval } from '../runtime/approvals'
import { Refusal, serverFunction } from '../runtime/define'
import { placeOf, terminalAuth } from '../runtime/terminals'
import { tryCode } from '../sync-terminal-data/staff/staffCode'

/**
 * Whether a PIN is that of somebody who may allow what is asked for: a manager, or who holds the right to it. Every
 * refusal but that of a stranger's device comes with status 200: the till asks its offline list when it takes an answer
 * for a broken line, and that list may be older than this "no". A kiosk asks too: a manager closes it with his PIN.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    pin: z.string().trim().min(1),
    branchId: z.uuid(),
    customerId: z.uuid().nullish(),
    /** The right that guards the action. Whoever holds it may allow it, and every manager. Without it only managers. */
    permission: z.string().max(100).nullish(),
    terminalAuth: terminalAuth.nullish(),
  }),
  async run({ input, ...call }) {
    const place = await placeOf(call, input, { openToKiosks: true, openToStaff: true })
    const { pin, permission = null } = input
    const manager = await tryCode({ ...call, place }, pin, ({ level }) => level !== null, permission)
    if (!manager) throw new Refusal('This PIN does not belong to an authorized manager', { code: '1003' })
    return {
      ok: true as const,
      userId: manager.id,
      fullName: manager.full_name,
      waiterCode: manager.waiter_code,
      level: manager.level!,
      roles: manager.roles,
      managerPermissions: manager.manager_permissions,
      /** His word for one action, good for a few minutes. */
      approvalId: await grantApproval(call.sql, manager.id, place, permission),
    }
  },
})
