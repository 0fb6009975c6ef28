import { useState } from 'react'
import { money } from '@/shared/officeText'
import { confirm } from '@/ui/confirm'
import { type Fact, Facts } from '@/ui/Facts'
import { Field } from '@/ui/Field'
import { Input } from '@/ui/Input'
import { useSave } from '@/ui/record/useSave'
import { Textarea } from '@/ui/Textarea'
import { notify } from '@/ui/toast'
import {
  CREDIT_REASON_MAX,
  CREDIT_REFERENCE_MAX,
  createCreditKeys,
  MAX_ADMIN_CREDIT,
  validateAdminCreditInput,
} from './creditInput'
import { loadCredit } from './memberWallets'

interface CreditFormOptions {
  customerId: string
  profileId: string
  /** For whom it is, as the question before the load says it. */
  facts: readonly Fact[]
  /** What it is called when it is done and when it is not: the pages have words of their own. */
  done: string
  failure: string
  refresh: readonly string[]
  onLoaded?: () => void
}

const NOTHING_TYPED = { amount: '', reason: '', reference: '' }

/** Credit for one member that is loaded by hand. Whoever shows another member begins anew. */
export function useCreditForm({ customerId, profileId, facts, done, onLoaded, ...words }: CreditFormOptions) {
  const [typed, setTyped] = useState(NOTHING_TYPED)
  const [keys] = useState(createCreditKeys)
  const loading = useSave(loadCredit, {
    ...words,
    success: ({ replayed, balance }) => ({
      title: replayed ? 'Credit already loaded' : done,
      description: `New balance ${money(balance)}. No card or gateway was charged.`,
    }),
    onSaved() {
      setTyped(NOTHING_TYPED)
      keys.forget()
      onLoaded?.()
    },
  })

  async function load() {
    const request = { customerId, profileId, ...typed }
    const checked = validateAdminCreditInput(request)
    if (!checked.ok) {
      notify.error('Check the details', { description: checked.error })
    } else if (await askToLoad(facts, checked.amount, typed)) {
      loading.mutate({ ...request, key: keys.keyFor(request) })
    }
  }

  return { typed, setTyped, load, isPending: loading.isPending }
}

export function CreditFields({ typed, setTyped, isPending }: Omit<ReturnType<typeof useCreditForm>, 'load'>) {
  const field = (name: keyof typeof NOTHING_TYPED) => ({
    value: typed[name],
    disabled: isPending,
    onValueChange: (text: string) => setTyped((now) => ({ ...now, [name]: text })),
  })
  return (
    <div className="grid max-w-[40rem] gap-4 sm:grid-cols-2">
      <Field label="Amount (ZAR)" required>
        {(aria) => (
          <Input
            {...aria}
            {...field('amount')}
            inputMode="decimal"
            autoComplete="off"
            placeholder={`Max ${MAX_ADMIN_CREDIT}`}
          />
        )}
      </Field>
      <Field label="External reference (optional)" hint="With one it counts as paid, without as a gift.">
        {(aria) => (
          <Input
            {...aria}
            {...field('reference')}
            maxLength={CREDIT_REFERENCE_MAX}
            autoComplete="off"
            placeholder="EFT / receipt no."
          />
        )}
      </Field>
      <Field label="Reason" required className="sm:col-span-2">
        {(aria) => (
          <Textarea
            {...aria}
            {...field('reason')}
            rows={2}
            maxLength={CREDIT_REASON_MAX}
            placeholder="e.g. EFT received 8 Aug — manual load"
          />
        )}
      </Field>
    </div>
  )
}

function askToLoad(facts: readonly Fact[], amount: number, typed: typeof NOTHING_TYPED) {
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
        <p className="mt-1">This is a manual load. No card or payment gateway is charged.</p>
      </>
    ),
    action: 'Confirm and load',
  })
}
