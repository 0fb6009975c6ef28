import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'
import { asMatch, findKnownCompany } from './knownCompany'

/** Enough for all who sign up in one building, and too few to go through a telephone book. */
const QUESTIONS_A_DAY = 30

/** Finds the company that somebody who signs up may have already. */
export default serverFunction({
  access: 'anyone',
  input: z.object({ email: z.email().max(254), mobile: z.string().max(40).default('') }),
  async run({ sql, address, input: { email, mobile } }) {
    if (!(await isWithinLimit(sql, `known companies from ${address}`, aDay(QUESTIONS_A_DAY)))) {
      throw new Refusal('Too many questions today.')
    }
    const known = await findKnownCompany(sql, { email, phone: mobile })
    return { possible_matches: known ? [asMatch(known)] : [] }
  },
})
