/*
 * Shows the product tour in a full-screen dialog, one slide at a time. The keys, the marks, the
 * buttons and the autoplay timer all send a Move to one reducer, which alone decides the slide and
 * whether autoplay runs. What is on show follows from that state: the index picks an entry of
 * TOUR_SLIDES, which brings its texts, its icon and its drawn screen. The parent owns whether the
 * dialog is open and is asked to close it through onClose.
 */
import { ChevronLeft, ChevronRight, Compass, Pause, Play } from 'lucide-react'
import { useEffect, useReducer, useRef } from 'react'
import { SiteLink } from '@/core/site/SiteLink'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Progress } from '@/ui/figures/Progress'
import { Dialog, DialogTitle, DialogWindow } from '@/ui/layers/Dialog'
import { siteButton } from '../siteButton'
import { TOUR_SLIDES } from './tourSlides'

interface GuidedProductTourProps {
  open: boolean
  onClose: () => void
}

/** A story in six slides. Each opening begins it anew. */
export default function GuidedProductTour({ open, onClose }: GuidedProductTourProps) {
  // Only closing is passed on, because opening is up to the parent. The window stays until the
  // parent turns open to false.
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogWindow
        data-theme="navy"
        aria-describedby={undefined}
        className="inset-0 overflow-y-auto border-0 bg-background/90 p-3 text-foreground backdrop-blur-md sm:p-6 [&>button:last-child]:fixed"
        // All around the slides is this window's own ground.
        onClick={({ target, currentTarget }) => target === currentTarget && onClose()}
      >
        <Tour onClose={onClose} />
      </DialogWindow>
    </Dialog>
  )
}

/**
 * The highest index, not the number of slides: with six slides it is 5.
 */
const LAST = TOUR_SLIDES.length - 1
const AUTOPLAY_MS = 6000

/**
 * Everything the tour remembers. The index stays between 0 and LAST, which move sees to.
 */
interface Place {
  index: number
  isPlaying: boolean
  /** The first slide stands there at once; the others fade in. */
  hasMoved: boolean
}

/**
 * A number is the index of a slide to jump to. A tick goes forward as next does, but on the last
 * slide it ends autoplay.
 */
type Move = 'next' | 'back' | 'play' | 'tick' | number

/**
 * Being a reducer, it gets the current place with each move, so the key listener and the timer can
 * be set up once and still never work from an old index.
 */
function move(place: Place, how: Move): Place {
  if (how === 'play') return { ...place, isPlaying: !place.isPlaying }
  // Autoplay stops one tick after the last slide has come, not on arrival. Started on the first of
  // six slides, it reaches the last after 30 seconds and switches itself off after 36.
  if (how === 'tick' && place.index === LAST) return { ...place, isPlaying: false }
  const wanted = typeof how === 'number' ? how : place.index + (how === 'back' ? -1 : 1)
  // Keeps the index within the slides: back on the first one wants -1 and gets 0, next on the last
  // wants 6 and gets 5.
  const index = Math.min(LAST, Math.max(0, wanted))
  // Handing back the same object tells React that nothing changed. It also leaves hasMoved alone,
  // so an arrow pressed in vain on the first slide starts no fading.
  return index === place.index ? place : { ...place, index, hasMoved: true }
}

/**
 * Partial, so that looking up any other key has to reckon with undefined.
 */
const KEYS: Partial<Record<string, Move>> = { ArrowRight: 'next', ArrowLeft: 'back' }

/**
 * It stands apart from the dialog so that its state lives only as long as the window's contents.
 * Closing drops the slide and the autoplay, and the next opening starts from the values given
 * here.
 */
function Tour({ onClose }: { onClose: () => void }) {
  const [{ index, isPlaying, hasMoved }, go] = useReducer(move, {
    index: 0,
    isPlaying: false,
    hasMoved: false,
  })
  // The id goes into the keys of both panels below, so each slide gets new elements. The fade
  // needs that, since starting styles apply only when an element first appears, and so do screens
  // with timers of their own, which begin again on every visit.
  const { id, title, description, valueProp, icon: Icon, Screen } = TOUR_SLIDES[index]!

  const top = useRef<HTMLDivElement>(null)
  // On phones the buttons stand far below the picture.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the slide
  useEffect(() => {
    // It is the dialog window that scrolls, not this element, hence the climb to it. Tour must
    // therefore be rendered inside an element with the dialog role.
    top.current!.closest('[role="dialog"]')!.scrollTop = 0
  }, [index])

  // Listens on the window, so the arrows work wherever the focus is. The empty list of
  // dependencies is enough because React keeps go the same for the life of the component.
  useEffect(() => {
    function press({ key, altKey, ctrlKey, metaKey }: KeyboardEvent) {
      const how = KEYS[key]
      // With the others the arrows belong to the browser.
      if (how && !altKey && !ctrlKey && !metaKey) go(how)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])

  useEffect(() => {
    // Only starting and stopping touch the timer. Moves by hand leave it running, so its beat is
    // counted from the press on Auto-play and not from the latest slide.
    if (!isPlaying) return
    const timer = setInterval(() => go('tick'), AUTOPLAY_MS)
    return () => clearInterval(timer)
  }, [isPlaying])

  return (
    <div className="wrap-anywhere m-auto grid w-full max-w-6xl grid-cols-1 gap-4">
      <div ref={top} className="flex flex-wrap items-center gap-2 pr-11 sm:gap-3 xl:pr-0">
        <Badge>
          <Compass aria-hidden className="max-sm:hidden" /> Guided Demo
        </Badge>
        <p className="text-muted-foreground text-sm">
          Step {index + 1} of {TOUR_SLIDES.length}
        </p>
        <button
          type="button"
          onClick={() => go('play')}
          className={siteButton('ghost', 'small', 'ml-auto max-sm:px-2')}
        >
          {isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
          {isPlaying ? 'Pause' : 'Auto-play'}
        </button>
      </div>
      <Progress
        label="Progress of the tour"
        value={index + 1}
        max={TOUR_SLIDES.length}
        className="h-1 bg-foreground/15"
      />
      <Dots index={index} onChoose={go} />

      <div className="grid grid-cols-1 gap-4 lg:grid-cols-5">
        <div
          key={`${id} screen`}
          className={cn(
            'grid min-h-100 grid-cols-1 content-center lg:min-h-110 gap-4 rounded-2xl border bg-card p-4 sm:p-6 lg:col-span-3',
            hasMoved && [
              'transition-[opacity,scale] delay-400 duration-500',
              'motion-safe:starting:scale-98 motion-safe:starting:opacity-0',
            ],
          )}
        >
          <Screen />
        </div>
        <div className="flex flex-col rounded-2xl border bg-card lg:col-span-2">
          <div
            key={`${id} text`}
            className={cn(
              'grid grow grid-cols-1 content-center gap-4 p-4 sm:p-6',
              hasMoved && [
                'transition-[opacity,translate] delay-400 duration-300',
                'motion-safe:starting:translate-y-2 motion-safe:starting:opacity-0',
              ],
            )}
          >
            <div className="flex items-center gap-3">
              <Icon aria-hidden className="size-7 shrink-0 text-primary" />
              <DialogTitle className="text-2xl leading-tight">{title}</DialogTitle>
            </div>
            <p className="text-lg text-muted-foreground">{description}</p>
            <div className="rounded-lg border border-primary/40 bg-primary/10 p-4">
              <p className="mb-1 font-semibold text-primary">💡 Why this matters</p>
              <p>{valueProp}</p>
            </div>
          </div>
          <div className="sticky -bottom-3 flex flex-wrap justify-between gap-2 rounded-b-2xl border-t bg-card p-3 sm:-bottom-6 sm:px-6">
            <button
              type="button"
              disabled={index === 0}
              onClick={() => go('back')}
              className={siteButton('ghost', 'small', 'disabled:opacity-50')}
            >
              <ChevronLeft aria-hidden /> Back
            </button>
            {index < LAST ? (
              <button type="button" onClick={() => go('next')} className={siteButton('filled', 'small')}>
                Next <ChevronRight aria-hidden />
              </button>
            ) : (
              <SiteLink href="/auth?mode=signup" onClick={onClose} className={siteButton('filled', 'small')}>
                Start Your Free Trial <ChevronRight aria-hidden />
              </SiteLink>
            )}
          </div>
        </div>
      </div>
    </div>
  )
}

/**
 * One mark for each slide: those already passed are half coloured, the current one is larger and
 * fully coloured, the later ones are grey. The number given to onChoose is the slide's index from
 * 0, though the label counts from 1, so the fourth mark sends 3.
 */
const Dots = ({ index, onChoose }: { index: number; onChoose: (index: number) => void }) => (
  <ol className="flex flex-wrap justify-center">
    {TOUR_SLIDES.map(({ id, title }, place) => (
      <li key={id}>
        <button
          type="button"
          aria-label={`${place + 1}: ${title}`}
          aria-current={place === index ? 'step' : undefined}
          onClick={() => onChoose(place)}
          className="focus-ring grid size-9 place-items-center rounded-full"
        >
          <span
            className={cn(
              'size-2.5 rounded-full',
              place < index && 'bg-primary/50',
              place === index && 'scale-125 bg-primary',
              place > index && 'bg-foreground/25',
            )}
          />
        </button>
      </li>
    ))}
  </ol>
)
