import { z } from 'zod'
import { forTills, registerMember } from '../../members/registerMember'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/** A refusal with the code "23505" also has the `patron` who holds the number. */
export default terminalAction({
  fields: z.object({
    name: z.string().trim().min(1),
    phone: z.string().trim().min(1),
    email: z.string().nullish(),
  }),
  async run({ sql, fields: { name, phone, email }, place }) {
    const { member, isNew } = await registerMember(sql, place, { name, phone, email })
    const patron = forTills(member)
    // A member who registered offline goes on as the one who has his number.
    if (!isNew) throw new Refusal('This phone number is already registered', { code: '23505', patron })
    return { patron }
  },
})
