/*
 * Finds who a typed code belongs to, and whether the tenant is a demonstration, which the answer
 * gives as `is_training`. A code that matches nobody ends with null before anything is noted at
 * the till.
 */
import { z } from 'zod'
import { noteAtTill } from '../../codes/tillPhoneCheck'
import { terminalAction } from '../action'
import { tryCode } from './staffCode'

/** The member of staff with this code, for terminals on which nobody is signed in. */
export default terminalAction({
  fields: z.object({ code: z.string().trim().min(1) }),
  async run({ fields, ...call }) {
    const person = await tryCode(call, fields.code)
    if (!person) return { staff: null }
    await noteAtTill(call.sql, call.place, person.id)
    // Picks the fields by name, so that whatever else the record holds stays here.
    const { id, full_name, waiter_code, phone, phone_mfa_verified_at } = person
    const { rows } = await call.sql.query('select from customers where id = $1 and is_demo', [
      call.place.tenantId,
    ])
    const is_training = rows.length > 0
    return { staff: { id, full_name, waiter_code, phone, phone_mfa_verified_at, is_training } }
  },
})
