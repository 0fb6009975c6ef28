/*
 * Screens that tell one story in turn: a store's profit drops, the cause is found in a recipe, the
 * recipe is locked, and the money comes back. Figures that occur on several screens are constants,
 * so they can't drift apart between slides. All the screens are still pictures except FixAndLock,
 * whose badges change by timers that start when it appears.
 */
import { ChevronRight, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '@/ui/cn'
import { Table } from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import { MockBox, MockHeading, MockJournal, MockPath, MockPoints, MockTile, TONES, type Tone } from './mock'

/*
 * Drawn pictures of the product, with invented figures that agree with each other from slide to slide.
 */

const STORE = 'Harbour View'
/**
 * The burger that the root cause names, whose recipe is compared and then locked.
 */
const BURGER = 'Classic Cheeseburger'
const STORES = 26
/**
 * The two margins lie 8.2 points apart, which the texts of the screens round to 8%. Those texts
 * are written by hand and have to be changed along with these.
 */
const USUAL_PROFIT = '62.4%'
const LOW_PROFIT = '54.2%'
/**
 * In rand. It is the stock variance, the cost of over-portioning, the weekly savings and both
 * sides of the journal entry, so the whole story hangs on this one amount.
 */
const LOST_A_WEEK = 4230
const WEEKS = 52

/**
 * For whole amounts: 4230 becomes R 4,230, with no decimals. The journal formats its own amounts
 * with cents.
 */
const rand = (amount: number) => `R ${amount.toLocaleString('en-US')}`

/**
 * The opening picture. Its first alert is about the store that the later screens look into; the
 * other one is there only for the overview and isn't followed up.
 */
export const CommandCentre = () => (
  <>
    <MockHeading>
      Command Center <Badge className="bg-emerald-500/20 text-emerald-400">Live</Badge>
    </MockHeading>
    <div className="grid gap-3 sm:grid-cols-3">
      <MockTile label="Today’s Revenue" value="R 582,490" trend="↑ 12% on last week" tone="good" />
      <MockTile label="Active Stores" value={`24 / ${STORES}`} trend="2 alerts" tone="warning" />
      <MockTile label="Average GP %" value={USUAL_PROFIT} trend="↑ 1.2% this month" tone="good" />
    </div>
    <h4 className="flex items-center gap-2 font-semibold">
      <TriangleAlert aria-hidden className={cn('size-4', TONES.warning)} /> Alerts Requiring Attention
    </h4>
    <ul className="grid gap-2">
      <Alert tone="bad" store={STORE} text="GP dropped 8% this week, and stock is missing" />
      <Alert tone="warning" store="Kloof Street" text="Cash variance at the end of the day" />
    </ul>
  </>
)

/**
 * The tone sets the text colour, and the border, the dot and the arrow take theirs from it. The
 * store's name alone goes back to the normal colour. Only a bad alert pulses, and not for people
 * who have asked for less motion.
 */
const Alert = ({ tone, store, text }: { tone: Tone; store: string; text: string }) => (
  <li className={cn('flex items-center gap-3 rounded-lg border border-current p-3 text-sm', TONES[tone])}>
    <span
      aria-hidden
      className={cn(
        'size-2.5 shrink-0 rounded-full bg-current',
        tone === 'bad' && 'animate-pulse motion-reduce:animate-none',
      )}
    />
    <span className="grow">
      <strong className="text-foreground">{store}</strong> {text}
    </span>
    <ChevronRight aria-hidden className="size-4 shrink-0" />
  </li>
)

/**
 * The 23% in the first point is the beef patty's figure from INGREDIENTS, typed out here, so the
 * two have to be changed together.
 */
export const StoreInDetail = () => (
  <>
    <MockPath>{['Command Center', STORE]}</MockPath>
    <MockHeading>{STORE} — Performance Deep Dive</MockHeading>
    <div className="grid gap-3 sm:grid-cols-2">
      <MockTile label="Gross Profit" value={LOW_PROFIT} trend="↓ 8% below target" tone="bad" />
      <MockTile label="Stock Variance" value={rand(LOST_A_WEEK)} trend="Unaccounted usage" tone="warning" />
    </div>
    <MockBox title="🔍 Root Cause Analysis">
      <MockPoints
        points={[
          { tone: 'bad', text: `Recipe variance on ${BURGER} (over-portioning 23%)` },
          { tone: 'warning', text: 'Unauthorised price override by a staff member' },
          { tone: 'info', text: '3 items sold below cost price' },
        ]}
      />
    </MockBox>
  </>
)

/**
 * The variance is written down and not computed, so it must be kept in step with the amounts
 * beside it: 221 g against 180 g is 41 g too much, or 22.8%, given as 23. The cheddar has 6 g over
 * 30, which is 20%.
 */
const INGREDIENTS = [
  { name: 'Beef patty', standard: '180 g', actual: '221 g', over: 23 },
  { name: 'Cheddar', standard: '30 g', actual: '36 g', over: 20 },
  { name: 'Burger sauce', standard: '25 ml', actual: '30 ml', over: 20 },
  { name: 'Bun', standard: '1', actual: '1', over: 0 },
]

/**
 * Rows over the standard get a red ground and a signed figure, while the bun with 0 stays plain
 * and green. The yearly loss is multiplied out from the weekly one: 4230 times 52 gives R 219,960.
 */
export const RecipeVariance = () => (
  <>
    <MockPath>{[STORE, 'Recipe Variance']}</MockPath>
    <MockHeading>Recipe: {BURGER}</MockHeading>
    <Table className="wrap-normal text-sm">
      <thead className="text-left text-muted-foreground">
        <tr className="border-b">
          {['Ingredient', 'Standard', 'Actual', 'Variance'].map((name) => (
            <th key={name} scope="col" className="p-2 font-medium">
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody className="tabular-nums">
        {INGREDIENTS.map(({ name, standard, actual, over }) => (
          <tr key={name} className={cn('border-b', over > 0 && 'bg-red-500/15')}>
            <td className="p-2">{name}</td>
            <td className="p-2">{standard}</td>
            <td className="p-2">{actual}</td>
            <td className={cn('p-2 font-semibold', TONES[over ? 'bad' : 'good'])}>
              {over ? `+${over}%` : '0%'}
            </td>
          </tr>
        ))}
      </tbody>
    </Table>
    <div className="rounded-lg border border-red-400 bg-red-500/15 p-4">
      <p className="font-semibold">Cost impact: {rand(LOST_A_WEEK)} a week lost to over-portioning</p>
      <p className="mt-1 text-sm">{rand(LOST_A_WEEK * WEEKS)} a year if uncorrected</p>
    </div>
  </>
)

/** True once the screen has been shown for so long. */
function useAfter(ms: number): boolean {
  // Starts as false with every mount and never goes back while the screen stays, unless it is
  // mounted anew.
  const [isOver, setIsOver] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsOver(true), ms)
    // Leaving the slide early cancels the timer, so nothing is set on a screen that is gone.
    return () => clearTimeout(timer)
  }, [ms])
  return isOver
}

/**
 * Both times count from the moment the screen appears and not from each other, so the second
 * change follows one second after the first. The second has to stay the longer one for the story
 * to make sense: first the recipe is locked, then it goes out to the stores.
 */
const LOCKED_AFTER_MS = 800
const UPDATED_AFTER_MS = 1800

/**
 * Plays out two actions before the visitor's eyes. Each flag changes both the words of a badge and
 * the look of its row, so they turn at the same moment. The third action is done from the start
 * and has no timer.
 */
export function FixAndLock() {
  const isLocked = useAfter(LOCKED_AFTER_MS)
  const isUpdated = useAfter(UPDATED_AFTER_MS)
  return (
    <>
      <MockHeading>🔒 Governance Actions</MockHeading>
      <ul className="grid gap-3">
        <Action
          title={`Lock Recipe: ${BURGER}`}
          text="Prevents store-level modifications"
          badge={isLocked ? '✓ Locked' : 'Pending...'}
          isDone={isLocked}
        />
        <Action
          title={`Push to All ${STORES} Stores`}
          text="Corrected recipe deployed instantly"
          badge={isUpdated ? `✓ ${STORES}/${STORES} Updated` : 'Queued...'}
          isDone={isUpdated}
        />
        <Action
          title="Override Permission Revoked"
          text="Staff member can no longer change prices without manager approval"
          badge="Auto-applied"
          warns
        />
      </ul>
    </>
  )
}

/**
 * The badge is plain text and doesn't decide the look: isDone turns the row green, and warns adds
 * the triangle. With neither, the row stays neutral.
 */
interface ActionProps {
  title: string
  text: string
  badge: string
  isDone?: boolean
  warns?: boolean
}

/**
 * The row remains the same element when isDone turns true, which lets its colours glide over
 * instead of jumping.
 */
const Action = ({ title, text, badge, isDone, warns }: ActionProps) => (
  <li
    className={cn(
      'flex flex-wrap items-center gap-3 rounded-lg border bg-background p-4 transition-colors duration-300',
      isDone && 'border-emerald-400 bg-emerald-500/15',
    )}
  >
    {warns && <TriangleAlert aria-hidden className={cn('size-5 shrink-0', TONES.warning)} />}
    <div className="min-w-[min(10rem,100%)] flex-1">
      <p className="font-semibold">{title}</p>
      <p className="text-muted-foreground text-sm">{text}</p>
    </div>
    <Badge variant="outline" className={cn(isDone && 'border-emerald-400 text-emerald-400')}>
      {badge}
    </Badge>
  </li>
)

/**
 * Closes the circle: the margin is back at the figure the first screen gave as the average, and
 * the weekly savings equal the loss found earlier. The single credit equals the debit, so the
 * entry balances.
 */
export const FinancialImpact = () => (
  <>
    <MockHeading>📊 Financial Impact — Real-Time</MockHeading>
    <div className="grid gap-3 sm:grid-cols-2">
      <MockTile
        label="GP% (Projected)"
        value={USUAL_PROFIT}
        trend={`↑ Recovered from ${LOW_PROFIT}`}
        tone="good"
      />
      <MockTile label="Weekly Savings" value={rand(LOST_A_WEEK)} trend="↑ Cost leak eliminated" tone="good" />
    </div>
    <MockJournal
      title="Auto-Generated Journal Entry"
      head="12 May · JE-20418"
      debit={{ account: 'Cost of Sales Adjustment', amount: LOST_A_WEEK }}
      credits={[{ account: 'Stock Variance', amount: LOST_A_WEEK }]}
      foot={`${STORE} · Franchise Operations`}
    />
  </>
)
