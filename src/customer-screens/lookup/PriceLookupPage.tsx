/*
 * Runs a price check for customers: a code from the one field is asked of the till, and the answer
 * takes the place of the last one. The outer component holds in the query cache whether the
 * station is enabled, and each reply to a lookup refreshes that. The inner one owns the field and
 * the outcome, which goes from 'looking' to a product, an unknown code or a failure.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ScanBarcode } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { askAtTill } from '@/device/terminalProxy'
import { normalizeBarcode } from '@/shared/barcodes'
import { failureText, isNoReply } from '@/shared/failures/failures'
import { useFollowKind } from '@/terminal/session/useFollowKind'
import { usePOSSession } from '@/terminal/session/usePOSSession'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Skeleton } from '@/ui/page/Skeleton'
import { useTillDensity } from '@/ui/touch/density'
import { keepAwake } from '@/ui/touch/keepAwake'
import { useKeptFocus } from '@/ui/touch/useKeptFocus'
import { PricedProduct, type PricedProductProps } from './PricedProduct'

/** Nobody can reload a page that fills the screen of a shop's aisle. */
const ASK_AGAIN_MS = 60_000

const ASK_STAFF = 'Please ask a member of staff.'

/** Shows customers what an item costs and whether there is more of it. */
export function PriceLookupPage() {
  useTillDensity()
  useEffect(keepAwake, [])
  const { session, officeSettings } = usePOSSession()
  useFollowKind(officeSettings?.kind)
  // Render this only where a session exists: a null one throws here.
  const branchId = session!.branch_id!
  const client = useQueryClient()
  const option = { queryKey: ['price-check', branchId] }
  const { data: isEnabled } = useQuery({
    ...option,
    // The empty barcode asks for the flag alone; the rest of the reply goes unused.
    queryFn: async () => (await askAtTill('check_price', branchId, { barcode: '' })).isEnabled,
    // Asks each minute while the flag is false or still unknown. Once it is true this yields
    // false, which ends the polling.
    refetchInterval: ({ state }) => state.data !== true && ASK_AGAIN_MS,
  })

  async function check(barcode: string) {
    const reply = await askAtTill('check_price', branchId, { barcode })
    // With polling over, this is how a station that was switched off closes: the next lookup
    // writes false here, which also starts the polling again.
    client.setQueryData(option.queryKey, reply.isEnabled)
    return reply.product
  }

  // Before the first answer the flag is undefined, which counts as enabled, so the field doesn't
  // wait for it.
  return isEnabled === false ? <Disabled /> : <Station check={check} />
}

function Disabled() {
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center gap-3 bg-card p-12 text-center">
      <h1 className="font-semibold text-3xl">Lookup station disabled</h1>
      <p className="text-muted-foreground text-xl">
        Ask support to enable “Lookup-Only Terminals” for your company to use this screen.
      </p>
    </main>
  )
}

type Outcome =
  { product: PricedProductProps['product'] } | { unknown: string } | { failure: string } | 'looking'

interface StationProps {
  check: (barcode: string) => Promise<PricedProductProps['product'] | null>
}

export function Station({ check }: StationProps) {
  const field = useRef<HTMLInputElement>(null)
  // A ref and not state, because a lookup still waiting has to see the newest code, not the one
  // its own render knew.
  const latest = useRef('')
  const [text, setText] = useState('')
  const [isTypedByHand, setTypedByHand] = useState(false)
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  useKeptFocus(field)
  const isLooking = outcome === 'looking'

  async function look(typed: string) {
    const barcode = normalizeBarcode(typed)
    // Blank input leaves the last outcome standing.
    if (!barcode) return
    // At once, for the next customer scans while the line still hangs on this one.
    setText('')
    // Back to no on-screen keyboard, so that it doesn't cover the answer.
    setTypedByHand(false)
    setOutcome('looking')
    latest.current = barcode
    // Both ways a lookup can end become a value, so a failed one can't leave the screen on
    // 'looking'.
    const found = await check(barcode).then(
      (product) => (product ? { product } : { unknown: barcode }),
      // Its reader can't mend the line.
      (error) => ({ failure: isNoReply(error) ? ASK_STAFF : failureText(error, ASK_STAFF) }),
    )
    // Scan A, then B: the ref holds B, so A's answer is dropped even if it comes last.
    if (latest.current === barcode) setOutcome(found)
  }

  return (
    <main
      className="flex min-h-dvh flex-col gap-[min(2.5rem,4vh)] bg-card p-[min(3rem,4vh)] text-card-foreground"
      // Whoever leans on the screen while he scans must not take the focus away from the code.
      onMouseDown={(event) => {
        if (event.target === field.current) return
        // Stops the press from moving the focus, yet the click still fires, so the Check button
        // works.
        event.preventDefault()
        field.current?.focus()
      }}
    >
      <div className="flex flex-wrap items-end justify-between gap-x-8 gap-y-6">
        <div>
          <h1 className="font-semibold text-[min(2.25rem,5vh)] leading-tight">Price Check</h1>
          <p className="mt-[min(0.5rem,1vh)] text-muted-foreground text-xl">
            Scan any item to see its price and availability.
          </p>
        </div>
        <div className="flex grow basis-80 gap-2">
          <Input
            ref={field}
            aria-label="Barcode"
            placeholder="Scan a barcode…"
            autoComplete="off"
            // A keyboard on the screen would cover the price. It comes for whoever taps the field.
            inputMode={isTypedByHand ? 'numeric' : 'none'}
            className="h-16 px-5 text-2xl"
            value={text}
            onValueChange={setText}
            onPointerDown={() => setTypedByHand(true)}
            onEnter={look}
          />
          <Button
            className="h-16 px-8 text-xl"
            disabled={isLooking || !normalizeBarcode(text)}
            onClick={() => look(text)}
          >
            Check
          </Button>
        </div>
      </div>
      <div role="status" className="flex grow flex-col">
        <Found outcome={outcome} />
      </div>
    </main>
  )
}

function Found({ outcome }: { outcome: Outcome | null }) {
  if (outcome === null)
    return <ScanBarcode aria-hidden className="m-auto size-48 text-foreground/12" strokeWidth={1} />
  if (outcome === 'looking') return <Skeleton className="h-40 w-full rounded-lg" />
  // Null and 'looking' have to be ruled out above: `in` throws on null and on a string.
  if ('product' in outcome) return <PricedProduct product={outcome.product} />
  const [title, text] =
    'unknown' in outcome ? ['No product found', outcome.unknown] : ['Lookup failed', outcome.failure]
  return (
    <div className="m-auto text-center">
      <h2 className="font-semibold text-5xl">{title}</h2>
      <p className={`mt-4 text-3xl text-muted-foreground ${'unknown' in outcome ? 'font-mono' : ''}`}>
        {text}
      </p>
    </div>
  )
}
