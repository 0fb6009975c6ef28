/*
 * Holds the state, checks and sending of a manual credit, and draws its three fields.
 * useCreditForm keeps what was typed together with the idempotency key of the load; its caller
 * places the button that calls load and hands the rest to CreditFields. On load the input is
 * validated, then confirmed if facts were given, and only then sent through loadCredit. Success
 * empties the fields and drops the key, in that callback and nowhere else, so a failed load can be
 * repeated as the same one.
 */
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { type Fact, Facts } from '@/ui/page/Facts'
import { useSave } from '@/ui/record/useSave'
import {
  CREDIT_REASON_MAX,
  CREDIT_REFERENCE_MAX,
  createCreditKeys,
  validateAdminCreditInput,
} from './creditInput'
import { loadCredit } from './memberWallets'

interface CreditFormOptions {
  customerId: string
  /**
   * The id of the member's app profile; MemberCredit passes member.id.
   */
  profileId: string
  /** Named when it is done, where several members are looked at in turn. */
  memberName?: string
  /** For whom it is, where a question comes before the load. */
  facts?: readonly Fact[]
  /** What it is called when it is done, when it fails and when something is wrong with it: the pages have words of their own. */
  done: string
  failure: string
  /**
   * Title of the message shown when validation turns the input down. Nothing has been sent at that
   * point, whereas failure belongs to a load that was sent.
   */
  refusal: string
  refresh: readonly string[]
  onLoaded?: () => void
}

/**
 * Serves as the start value, the value after a success and the source of the field names:
 * CreditWords and field take their keys from it, so a new field begins here.
 */
const NOTHING_TYPED = { amount: '', reason: '', reference: '' }

/** Credit for one member that is loaded by hand. Whoever shows another member begins anew. */
export function useCreditForm(options: CreditFormOptions) {
  // What stays in words, failure and refresh, goes to useSave as it is.
  const { customerId, profileId, memberName, facts, done, refusal, onLoaded, ...words } = options
  const [typed, setTyped] = useState(NOTHING_TYPED)
  // The function is passed uncalled, so React runs it once on mount. A holder made anew on each
  // render would forget its key, and a repeated load would count as a new one.
  const [keys] = useState(createCreditKeys)
  const loading = useSave(loadCredit, {
    ...words,
    // A replayed answer means that the key was known already, so the title says that the credit
    // was loaded before. The balance shown is the one in the answer.
    success: ({ replayed, balance }) => ({
      title: replayed ? 'Credit already loaded' : done,
      description: `${memberName ? `${memberName}: new` : 'New'} balance ${money(balance)}. No card or gateway was charged.`,
    }),
    // The key is dropped here because the next load may be meant to have the very same amount and
    // reason, and must then get a key of its own.
    onSaved() {
      setTyped(NOTHING_TYPED)
      keys.forget()
      onLoaded?.()
    },
  })

  async function load() {
    // Taken before the question is asked, so what is sent is what the dialog showed.
    const request = { customerId, profileId, ...typed }
    const checked = validateAdminCreditInput(request)
    if (!checked.ok) {
      notify.error(refusal, { description: checked.error })
    } else if (!facts || (await askToLoad(facts, checked.amount, typed))) {
      // The text goes out as typed; loadCredit validates and trims it again. The key is asked for
      // last, so a refused or cancelled load never changes the one held.
      loading.mutate({ ...request, key: keys.keyFor(request) })
    }
  }

  return { typed, setTyped, load, isPending: loading.isPending }
}

/** The label of each field, and an example of what belongs there. */
type CreditWords = Record<keyof typeof NOTHING_TYPED, [label: string, example: string]>

/**
 * Follows the return value of useCreditForm without load, which lets a caller take load out and
 * spread the remainder.
 */
interface CreditFieldsProps extends Omit<ReturnType<typeof useCreditForm>, 'load'> {
  words: CreditWords
}

export function CreditFields({ typed, setTyped, isPending, words }: CreditFieldsProps) {
  // The props that the three inputs have in common. They are locked while a load is pending, since
  // a success empties them.
  const field = (name: keyof typeof NOTHING_TYPED) => ({
    value: typed[name],
    disabled: isPending,
    // Updates from the latest state and replaces one name, so the other two fields keep their
    // text.
    onValueChange: (text: string) => setTyped((now) => ({ ...now, [name]: text })),
  })
  return (
    <div className="grid max-w-[40rem] gap-4">
      <Field label={words.amount[0]}>
        {(aria) => (
          <Input
            {...aria}
            {...field('amount')}
            inputMode="decimal"
            autoComplete="off"
            placeholder={words.amount[1]}
          />
        )}
      </Field>
      <Field label={words.reason[0]}>
        {(aria) => (
          <Textarea
            {...aria}
            {...field('reason')}
            rows={2}
            maxLength={CREDIT_REASON_MAX}
            placeholder={words.reason[1]}
          />
        )}
      </Field>
      <Field label={words.reference[0]} hint="With one it counts as paid, without as a gift.">
        {(aria) => (
          <Input
            {...aria}
            {...field('reference')}
            maxLength={CREDIT_REFERENCE_MAX}
            autoComplete="off"
            placeholder={words.reference[1]}
          />
        )}
      </Field>
    </div>
  )
}

/**
 * Shows the caller's facts followed by amount, reason and reference, and resolves to a truthy
 * value when the load may go on. The amount is the checked number, not the text: "12.5" was turned
 * into 12.5 before it is formatted.
 */
function askToLoad(facts: readonly Fact[], amount: number, typed: typeof NOTHING_TYPED) {
  // A reference of spaces alone counts as none: its row is left out and the credit is called a
  // gift.
  const reference = typed.reference.trim()
  return confirm({
    title: 'Confirm manual credit',
    consequence: (
      <>
        <Facts
          facts={[
            ...facts,
            { label: 'Amount', value: money(amount) },
            { label: 'Reason', value: typed.reason.trim() },
            ...(reference ? [{ label: 'Reference', value: reference }] : []),
          ]}
        />
        <p className="mt-3 font-medium text-foreground">
          {reference
            ? 'It was paid: the books expect this amount on the bank statement.'
            : 'It is a gift of the company: without a reference nobody has paid for it.'}
        </p>
        <p className="mt-1">
          This is a manual load by Tillora Global Admin. No card or payment gateway is charged.
        </p>
      </>
    ),
    action: 'Confirm and load',
  })
}
