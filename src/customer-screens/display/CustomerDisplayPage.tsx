/*
 * Follows one till by its pairing code and picks the screen that fits the state of its sale.
 * `followTill` reports into the state of `PairedDisplay`, which shows a refusal, the wait for
 * pairing, or the display itself. From there `sceneOf` derives a scene from the latest snapshot,
 * `useCalmScene` may hold the cart a little longer, and `FollowingDisplay` renders the result.
 * Beside that, the page keeps the device awake, in fullscreen and installable for as long as it is
 * mounted.
 */
import { Monitor, TriangleAlert } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { isWebKit } from '@/core/shell/platform'
import type { CustomerDisplaySnapshot } from '@/pos/customer-display/messages'
import { Button } from '@/ui/Button'
import { askForFullscreen } from '@/ui/touch/fullscreen'
import { keepAwake } from '@/ui/touch/keepAwake'
import { CustomerDisplayCartView } from './CustomerDisplayCartView'
import { CustomerDisplaySlideshow, slidesOf, useSlideCount } from './CustomerDisplaySlideshow'
import { CustomerDisplayTenderOverlay } from './CustomerDisplayTenderOverlay'
import { DisplayScreen } from './DisplayScreen'
import { CUSTOMER_DISPLAY_IDLE_DELAY_MS } from './displayDefaults'
import { type FollowedTill, followTill, rememberedCode } from './followTill'
import { CustomerDisplayWelcomeOverlay, ThankYou } from './Greetings'

/** The customer's screen of one till, on any device. Nobody signs in, and nobody has to touch it. */
export default function CustomerDisplayPage() {
  // A code in the address goes before the remembered one, and ` ab12 ` counts as `AB12`. A blank
  // one falls through to the remembered code, which is why `||` is used below and not `??`.
  const typed = useSearchParams()[0].get('pair')?.trim().toUpperCase()
  const code = typed || rememberedCode()
  // Each of these three hands its return value to React as the cleanup, so they must return a
  // function or nothing.
  useEffect(keepAwake, [])
  useEffect(stayFullscreen, [])
  useEffect(beInstallable, [])
  // The key gives another code a fresh component, so nothing of the former till stays on the
  // screen.
  if (code) return <PairedDisplay key={code} code={code} />
  return (
    <NotPaired text="This screen needs a pairing code. Open Setup & Help → Customer Display in the back office to get the link." />
  )
}

function PairedDisplay({ code }: { code: string }) {
  const [till, setTill] = useState<FollowedTill | null>(null)
  // The line exists only inside the effect, so its `retry` is passed out through a ref. Until then
  // a click does nothing.
  const retry = useRef(() => {})
  useEffect(() => {
    const line = followTill(code, setTill)
    retry.current = line.retry
    // React calls this without a receiver, so `close` must work without `this`.
    return line.close
  }, [code])
  // Asked first: a refusal takes the screen even when a terminal is already known.
  if (till?.refusal) return <NotPaired text={till.refusal} onRetry={() => retry.current()} />
  if (!till?.terminalId) return <Pairing />
  return <FollowingDisplay till={till} />
}

function FollowingDisplay({ till }: { till: FollowedTill }) {
  const slides = slidesOf(till)
  // Both hooks have to stand above the early returns, as React needs them called in the same order
  // on each render.
  const count = useSlideCount(slides.length > 1)
  const scene = useCalmScene(sceneOf(till.sale))
  const { businessName, logoUrl, sale } = till
  if (scene === 'payment' && sale?.tender) {
    return <CustomerDisplayTenderOverlay businessName={businessName} tender={sale.tender} />
  }
  if (scene === 'thanks' && sale?.thanks) {
    return <ThankYou businessName={businessName} {...sale.thanks} />
  }
  if (scene === 'cart') return <CustomerDisplayCartView {...till} />
  if (scene === 'welcome') return <CustomerDisplayWelcomeOverlay {...{ businessName, logoUrl }} />
  return <CustomerDisplaySlideshow {...{ slides, count, businessName, logoUrl }} />
}

type Scene = 'payment' | 'cart' | 'thanks' | 'welcome' | 'idle'

/**
 * The order is the priority. During payment the cart is still filled, so `tender` must be asked
 * before it.
 */
function sceneOf(sale: CustomerDisplaySnapshot | null): Scene {
  if (!sale) return 'idle'
  if (sale.tender) return 'payment'
  // The next customer's goods end the thanks to the one before.
  if (sale.cart.length > 0) return 'cart'
  if (sale.thanks) return 'thanks'
  return sale.isWelcoming ? 'welcome' : 'idle'
}

/** An order whose last line was taken off stays for a moment, empty: the right one is often scanned next. */
function useCalmScene(scene: Scene): Scene {
  const [hadCart, setHadCart] = useState(false)
  const isCalm = scene === 'idle' || scene === 'welcome'
  // Set during rendering, so React renders again before anything is painted; the comparison keeps
  // this from looping. Payment and thanks clear the mark: cart, payment, idle goes straight to
  // idle, while cart, idle shows the empty cart first.
  if (!isCalm && hadCart !== (scene === 'cart')) setHadCart(scene === 'cart')
  useEffect(() => {
    if (!isCalm || !hadCart) return
    // The last argument is what `setHadCart` gets when the time is up. Goods that arrive sooner
    // end the calm, and the cleanup stops the timer.
    const timer = setTimeout(setHadCart, CUSTOMER_DISPLAY_IDLE_DELAY_MS, false)
    return () => clearTimeout(timer)
  }, [isCalm, hadCart])
  return isCalm && hadCart ? 'cart' : scene
}

const Pairing = () => (
  <DisplayScreen className="items-center justify-center gap-[0.6em]" role="status">
    <Monitor aria-hidden strokeWidth={1.25} className="size-[3em] motion-safe:animate-pulse" />
    Pairing…
  </DisplayScreen>
)

function NotPaired({ text, onRetry }: { text: string; onRetry?: () => void }) {
  return (
    <DisplayScreen className="cursor-auto items-center justify-center gap-[0.6em] text-center" role="alert">
      <TriangleAlert aria-hidden strokeWidth={1.25} className="size-[3em] text-warning" />
      <h1 className="font-semibold text-[1.4em]">Customer Display not paired</h1>
      <p className="max-w-[30em] text-balance text-muted-foreground">{text}</p>
      {onRetry && (
        <Button size="lg" onClick={onRetry}>
          Retry
        </Button>
      )}
    </DisplayScreen>
  )
}

/**
 * Browsers usually grant fullscreen only on a user's gesture, so the attempt at mounting may fail.
 * Any of these gestures then tries again.
 */
const ENTERED_BY = ['click', 'keydown', 'touchend'] as const
const LEFT_BY = ['Escape', 'F11']
const LEAVING_MS = 50

function stayFullscreen(): () => void {
  const enter = () => void (document.fullscreenElement || askForFullscreen())
  // Listens in the capture phase, and so before `enter` on the same `window`. Stopping the event
  // keeps `enter` from running at once, while the browser may still be in fullscreen and the call
  // would do nothing. It runs after `LEAVING_MS` instead.
  const onKey = (event: KeyboardEvent) => {
    if (!LEFT_BY.includes(event.key)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    setTimeout(enter, LEAVING_MS)
  }
  window.addEventListener('keydown', onKey, true)
  for (const sign of ENTERED_BY) window.addEventListener(sign, enter)
  enter()
  return () => {
    // The `true` has to be repeated, or the capturing listener would not be found and would stay.
    window.removeEventListener('keydown', onKey, true)
    for (const sign of ENTERED_BY) window.removeEventListener(sign, enter)
  }
}

/**
 * As an application of its own, which opens here and fills the screen. Icons of Safari open what a manifest names, and that
 * can't be the code of one display: without a manifest they open this address.
 */
function beInstallable(): () => void {
  const before = document.title
  document.title = 'Customer Display'
  const sign = isWebKit()
    ? Object.assign(document.createElement('meta'), { name: 'apple-mobile-web-app-capable', content: 'yes' })
    : Object.assign(document.createElement('link'), {
        rel: 'manifest',
        href: '/customer-display.webmanifest',
      })
  document.head.append(sign)
  return () => {
    document.title = before
    sign.remove()
  }
}
