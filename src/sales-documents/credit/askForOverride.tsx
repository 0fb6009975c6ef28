import { ServerFunctionError } from '@/core/serverFunctions'
import { money } from '@/shared/officeText'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Facts } from '@/ui/page/Facts'
import { type CreditCheck, describeCreditBlock } from './creditCheck'

/** Why the server stopped a document, where that was the client's credit. */
const blockOf = (error: unknown) =>
  error instanceof ServerFunctionError && error.reply.code === 'CREDIT'
    ? (error.reply.check as CreditCheck)
    : null

const askForOverride = (check: CreditCheck, question: string) =>
  confirm({
    title: check.code === 'on_hold' ? 'Account on hold' : 'Credit limit exceeded',
    consequence: (
      <div className="grid gap-3">
        <p>{describeCreditBlock(check)}</p>
        <Facts
          className="text-foreground"
          facts={[
            { label: 'Outstanding', value: money(check.outstanding) },
            { label: 'This document', value: money(check.document_total) },
            { label: 'New balance', value: <b>{money(check.new_balance)}</b> },
            { label: 'Credit limit', value: money(check.credit_limit) },
          ]}
        />
        <p>{question}</p>
      </div>
    ),
    action: 'Override and continue',
    destructive: true,
  })

/**
 * Takes a step that a client's credit may stop. Whoever manages the finances is then asked whether it goes on all the same.
 * Null where it was stopped, which has been said by then.
 */
export async function withinCredit<Done>(
  mayOverride: boolean,
  step: (override: boolean) => Promise<Done>,
  question = 'Overriding is recorded in the audit log against your user.',
): Promise<Done | null> {
  try {
    return await step(false)
  } catch (error) {
    const check = blockOf(error)
    if (!check) throw error
    if (!mayOverride) {
      notify.error('Blocked by credit control', { description: describeCreditBlock(check) })
      return null
    }
    return (await askForOverride(check, question)) ? step(true) : null
  }
}
