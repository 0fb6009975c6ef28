/*
 * Finds a staff member by code for the terminal. No match is an ordinary reply with null, and
 * noteAtTill runs only for somebody found.
 */
import { z } from 'zod'
import type { StaffMember } from '../../../src/terminal/proxy/actions'
import { noteAtTill } from '../codes/tillPhoneCheck'
import { terminalAction } from './action'
import { tryCode } from './staffCode'

export const lookupWaiterByCode = terminalAction<'lookup_waiter_by_code'>({
  fields: z.object({ code: z.string().trim().min(1) }),
  async run({ fields, ...call }) {
    const person = await tryCode(call, fields.code)
    if (!person) return { staff: null }
    await noteAtTill(call.sql, call.place, person.id)
    // Picked one by one, so other columns of the person don't reach the terminal.
    const { id, full_name, waiter_code, phone, phone_mfa_verified_at } = person
    return { staff: { id, full_name, waiter_code, phone, phone_mfa_verified_at } satisfies StaffMember }
  },
})
