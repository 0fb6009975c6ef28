import { type FunctionCall, Refusal } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'

/** Nobody has as many devices; each one is a message in his mailbox. */
const A_DAY = 20

export type Telling = Pick<FunctionCall<unknown>, 'sql' | 'accounts' | 'sendEmail' | 'pageUrl'>

/**
 * Tells somebody by e-mail that more than his password opens his account now: it may have been done at a page that he left
 * open.
 */
export async function tellOfNewWayIn(
  { sql, accounts, sendEmail, pageUrl }: Telling,
  userId: string,
  { subject, text }: { subject: string; text: string },
): Promise<void> {
  if (!(await isWithinLimit(sql, `new ways in of ${userId}`, aDay(A_DAY)))) {
    throw new Refusal('Too many devices and faces were enrolled today. Please try again tomorrow.')
  }
  const account = await accounts.find('id', userId)
  if (!account?.email) return
  await sendEmail({
    to: account.email,
    template: 'security_notice',
    subject,
    text: [
      text,
      `If it was not you, remove it and change your password:\n${pageUrl('/dashboard?tab=settings&sub=biometric')}`,
    ].join('\n\n'),
  })
}
