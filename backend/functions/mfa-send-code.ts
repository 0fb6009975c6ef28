/*
 * Texts a code to the phone on record for an arriving user, and shows the caller only the ends of
 * that number.
 */
import { z } from 'zod'
import { phoneOf, purposeOf } from './codes/secondFactor'
import { textCode } from './codes/textedCodes'
import { serverFunction } from './runtime/define'

/**
 * +27821234567 becomes +27•••••567. There are five dots whatever the length.
 */
const masked = (phone: string) => `${phone.slice(0, 3)}•••••${phone.slice(-3)}`

export default serverFunction({
  access: 'arriving',
  input: z.object({}),
  async run(call) {
    const userId = call.caller.userId!
    const phone = await phoneOf(call.sql, userId)
    await textCode(call, purposeOf(userId), phone)
    return { success: true, masked_phone: masked(phone) }
  },
})
