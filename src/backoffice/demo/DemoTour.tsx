import { X } from 'lucide-react'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { TOUR_PENDING } from './demonstrations'
import { CARD_WIDTH, DEMO_TOUR_STEPS, placeCard } from './tour'

const COMPLETED = 'demo_tour_completed'
/** The page opens first. */
const START_MS = 800

/** Whoever has just made a demonstration is led through it, once on each browser. */
export function DemoTour() {
  const [isRunning, setRunning] = useState(false)
  useEffect(() => {
    if (sessionStorage.getItem(TOUR_PENDING) !== 'true' || localStorage.getItem(COMPLETED) === 'true') return
    const timer = setTimeout(() => {
      sessionStorage.removeItem(TOUR_PENDING)
      setRunning(true)
    }, START_MS)
    return () => clearTimeout(timer)
  }, [])
  const finish = useCallback(() => {
    localStorage.setItem(COMPLETED, 'true')
    setRunning(false)
  }, [])
  return isRunning && <Steps onFinish={finish} />
}

/** Null where the page lacks it, or a phone hides it. */
function boxOf(name: string): DOMRect | null {
  const element = document.querySelector(`[data-tour="${name}"]`)
  element?.scrollIntoView({ block: 'center', inline: 'nearest' })
  const box = element?.getBoundingClientRect()
  return box && box.width > 0 && box.height > 0 ? box : null
}

function Steps({ onFinish }: { onFinish: () => void }) {
  const [step, setStep] = useState(0)
  const [box, setBox] = useState<DOMRect | null>(null)
  const card = useRef<HTMLDivElement>(null)
  const { target, title, text, position } = DEMO_TOUR_STEPS[step]!
  const isLast = step === DEMO_TOUR_STEPS.length - 1
  const goOn = () => (isLast ? onFinish() : setStep(step + 1))

  const show = useEffectEvent(() => {
    const found = boxOf(target)
    setBox(found)
    if (!found) goOn()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step looks for its own target
  useEffect(() => {
    show()
    window.addEventListener('resize', show)
    return () => window.removeEventListener('resize', show)
  }, [step])
  useEffect(() => {
    if (box) card.current?.focus()
  }, [box])

  if (!box) return null
  return createPortal(
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the keyboard has the card's buttons */}
      <div className="fixed inset-0 z-50" onClick={onFinish} />
      {/* Its shadow dims the rest of the page. */}
      <div
        aria-hidden
        className="pointer-events-none fixed z-50 rounded-md shadow-[0_0_0_100vmax_rgb(0_0_0/30%)] ring-2 ring-warning ring-offset-2"
        style={{ top: box.top, left: box.left, width: box.width, height: box.height }}
      />
      <div
        ref={card}
        role="dialog"
        aria-label={title}
        tabIndex={-1}
        className="fixed z-50 grid gap-3 rounded-lg border bg-popover p-4 text-popover-foreground shadow-lg outline-none"
        style={{ width: CARD_WIDTH, ...placeCard(box, position, window) }}
        onKeyDown={({ key }) => key === 'Escape' && onFinish()}
      >
        <div className="flex items-center gap-2">
          <Badge variant="warning">
            {step + 1}/{DEMO_TOUR_STEPS.length}
          </Badge>
          <h2 className="grow font-semibold">{title}</h2>
          <Button variant="ghost" size="icon" aria-label="Close the tour" className="-m-1" onClick={onFinish}>
            <X />
          </Button>
        </div>
        <p className="text-sm">{text}</p>
        <div className="flex justify-between">
          <Button variant="outline" size="sm" disabled={step === 0} onClick={() => setStep(step - 1)}>
            Back
          </Button>
          <Button size="sm" onClick={goOn}>
            {isLast ? 'Got it!' : 'Next'}
          </Button>
        </div>
      </div>
    </>,
    document.body,
  )
}
