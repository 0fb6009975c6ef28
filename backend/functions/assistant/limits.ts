/*
 * Lets a person's question through while he is within the hourly number counted under his own user
 * id, and otherwise throws a refusal with status 429.
 */
import { type FunctionCall, Refusal } from '../runtime/define'
import { isWithinLimit } from '../runtime/limits'

/** Nobody reads so many answers in an hour. */
const QUESTIONS = { most: 100, minutes: 60 }

export async function mayAskMore({
  sql,
  caller,
}: Pick<FunctionCall<unknown>, 'sql' | 'caller'>): Promise<void> {
  if (await isWithinLimit(sql, `questions of ${caller.userId}`, QUESTIONS)) return
  throw new Refusal('You have asked very many questions. Please go on in an hour.', {}, 429)
}
