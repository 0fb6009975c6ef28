import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleHelp, CircleX, Clock, type LucideIcon } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { callServerFunction } from '@/core/serverFunctions'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Card } from '@/ui/page/Card'
import { PageHeading } from '@/ui/page/PageHeading'
import { Skeleton } from '@/ui/page/Skeleton'

/** Long enough to read that the money has arrived. */
const MOVE_ON_AFTER_MS = 6000
/** The card company's word mostly comes within seconds. */
const ASK_AGAIN_MS = 3000

const SUBSCRIPTION = '/dashboard?tab=my-subscription'

interface Outcome {
  icon: LucideIcon
  colour: string
  title: string
  text: string
  button: string
}

const OUTCOMES = {
  paid: {
    icon: CircleCheck,
    colour: 'text-success',
    title: 'Payment received',
    text: 'Thank you. Your card has been authorised for recurring billing.',
    button: 'Go to dashboard',
  },
  // Whoever has a pro forma at hand would take it for paid.
  saved: {
    icon: CircleCheck,
    colour: 'text-success',
    title: 'Card saved',
    text: 'Your card has been authorised for recurring billing. Nothing was charged now: it pays each bill on the day on which it falls due.',
    button: 'Go to dashboard',
  },
  waiting: {
    icon: Clock,
    colour: 'text-muted-foreground',
    title: 'Waiting for your payment',
    text: 'PayFast has not confirmed it yet. You need not wait here: your subscription page shows it once it has arrived.',
    button: 'Go to dashboard',
  },
  cancelled: {
    icon: CircleX,
    colour: 'text-warning',
    title: 'Payment cancelled',
    text: 'You cancelled the PayFast checkout. No charge was made. You can try again from your subscription page.',
    button: 'Back to subscription',
  },
  unknown: {
    icon: CircleHelp,
    colour: 'text-muted-foreground',
    title: 'Payment not confirmed',
    text: 'We can’t tell from here what became of it. Your subscription page shows the payments that have arrived.',
    button: 'Back to subscription',
  },
} satisfies Record<string, Outcome>

function outcomeOf(state: 'paid' | 'open' | 'unknown', amount: number | undefined, wasCancelled: boolean) {
  if (state === 'open') return wasCancelled ? 'cancelled' : 'waiting'
  return state === 'paid' && amount === 0 ? 'saved' : state
}

/** What the backend knows of a payment: the address alone says only what the browser was told. */
export function BillingResult({ wasCancelled = false }: { wasCancelled?: boolean }) {
  const [search] = useSearchParams()
  const reference = search.get('ref')
  const { data, error } = useQuery({
    queryKey: ['card_checkouts', reference],
    queryFn: () => callServerFunction('checkout-result', { reference: reference! }),
    enabled: reference !== null,
    refetchInterval: ({ state }) => !wasCancelled && state.data?.state === 'open' && ASK_AGAIN_MS,
  })
  const isKnown = data !== undefined || error !== null || reference === null
  const state = data?.state ?? 'unknown'
  const outcome = outcomeOf(state, data?.amount, wasCancelled)
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <Card className="grid w-full max-w-md justify-items-center gap-3 px-6 py-10 text-center">
        {isKnown ? (
          <Answer key={outcome} outcome={outcome} amount={data?.amount}>
            {/* Anybody could write something else into the address. */}
            {data && data.state !== 'unknown' && (
              <p className="wrap-anywhere text-muted-foreground text-xs">Reference: {reference}</p>
            )}
          </Answer>
        ) : (
          <div role="status" className="grid w-full justify-items-center gap-3">
            <span className="sr-only">Asking for your payment…</span>
            <Skeleton className="size-12 rounded-full" />
            <Skeleton className="h-7 w-48" />
            <Skeleton className="h-10 w-full" />
          </div>
        )}
      </Card>
    </main>
  )
}

interface AnswerProps {
  outcome: keyof typeof OUTCOMES
  amount?: number
  children: ReactNode
}

function Answer({ outcome, amount, children }: AnswerProps) {
  const navigate = useNavigate()
  const leave = () => navigate(SUBSCRIPTION)
  const leaveByItself = useEffectEvent(leave)
  useEffect(() => {
    if (outcome !== 'paid' && outcome !== 'saved') return
    const timer = setTimeout(leaveByItself, MOVE_ON_AFTER_MS)
    return () => clearTimeout(timer)
  }, [outcome])

  const { icon: Icon, colour, title, text, button } = OUTCOMES[outcome]
  return (
    <>
      <Icon aria-hidden className={cn('size-12', colour)} strokeWidth={1.5} />
      <PageHeading className="font-semibold text-xl">{title}</PageHeading>
      <p className="text-balance text-muted-foreground">
        {text}
        {outcome === 'paid' && amount ? ` ${money(amount)} was paid.` : ''}
        {outcome === 'paid' && ' You will receive your tax invoice by email.'}
      </p>
      {children}
      <Button className="mt-2" onClick={leave}>
        {button}
      </Button>
    </>
  )
}
