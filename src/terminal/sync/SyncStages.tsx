/*
 * Draws one row for each stage of a complete sync, with its state, its words and sometimes a bar.
 * The run reports only one current phase, so the state of every row is worked out from its place
 * before or after that phase. What a stage left undone then turns a finished row into an
 * incomplete one, and the state picks icon, colour and text.
 */
import {
  Check,
  CloudUpload,
  History,
  Image,
  Layers,
  type LucideIcon,
  Package,
  TriangleAlert,
} from 'lucide-react'
import { counted } from '@/shared/counted'
import { cn } from '@/ui/cn'
import { Progress } from '@/ui/figures/Progress'
import { EXTRAS_COUNT } from '../catalogue/offlineExtras'
import { type CompleteSyncProgress, SYNC_STAGES, type SyncStage, uploadText } from './completeSync'

interface StageText {
  title: string
  Icon: LucideIcon
  active: (progress: CompleteSyncProgress) => string
  /**
   * Undefined as long as the run has no result to tell of; the row then falls back to its idle
   * words.
   */
  finished: (progress: CompleteSyncProgress) => string | undefined
}

/**
 * Keyed by stage, so a stage added to SyncStage doesn't compile without its texts. The order of
 * the rows comes from SYNC_STAGES, and the numbers in the titles have to agree with it.
 */
const STAGES: Record<SyncStage, StageText> = {
  products: {
    title: '1. Catalog, modifiers, printers, waiters',
    Icon: Package,
    active: ({ done, total }) => `Downloading products… ${done}/${total}`,
    finished: ({ result }) =>
      result && `${result.products} products · ${result.receiptTemplates} templates · ${result.users} users`,
  },
  images: {
    title: '2. Product images (thumb + original)',
    Icon: Image,
    // A total of 0 gets words of its own instead of 0/0.
    active: ({ done, total }) => (total === 0 ? 'No images to cache' : `Caching images… ${done}/${total}`),
    finished: ({ result }) => result && `${result.images} images cached`,
  },
  extras: {
    title: '3. Tables, combos, taxes, loyalty, patrons, themes',
    Icon: Layers,
    active: ({ done, total, label }) => `Caching ${label ?? 'extras'}… ${done}/${total}`,
    finished: ({ result }) => {
      if (!result) return undefined
      const skipped = result.extrasErrors.length
      return `${result.extras} rows across ${EXTRAS_COUNT} entities${skipped > 0 ? ` · ${skipped} skipped` : ''}`
    },
  },
  history: {
    title: '4. Sales history (for cash-up, Z-report, day-end)',
    Icon: History,
    active: () => 'Pulling sales delta…',
    finished: ({ result }) => {
      if (!result) return undefined
      const { sales, payments, sessions, closures } = result.history
      return `${sales} sales · ${payments} payments · ${sessions} shifts · ${closures} closures`
    },
  },
  uploading: {
    title: '5. Upload queued sales, shifts, cash-ups, pay-outs',
    Icon: CloudUpload,
    active: () => 'Pushing queued offline data…',
    finished: ({ upload }) =>
      upload && `${uploadText(upload)} · ${upload.failed + upload.needsReview} failed`,
  },
}

/**
 * Keeps a long message from blowing up the row; the alert in the panel shows all of it.
 */
const ERROR_LENGTH = 120

type StageStatus = 'idle' | 'active' | 'done' | 'incomplete' | 'error'

/**
 * Only a stage that is through can be incomplete. An upload with 2 failed items and 1 to look at
 * leaves out 3, so its row warns instead of showing a check.
 */
function statusOf(stage: SyncStage, progress: CompleteSyncProgress): StageStatus {
  const status = placeOf(stage, progress)
  return status === 'done' && leftOut(stage, progress) > 0 ? 'incomplete' : status
}

/** What a stage that went through has not achieved. */
function leftOut(stage: SyncStage, { result, upload }: CompleteSyncProgress): number {
  // These errors don't stop the run, so without this count the stage would pass as done.
  if (stage === 'extras') return result?.extrasErrors.length ?? 0
  return stage === 'uploading' && upload ? upload.failed + upload.needsReview : 0
}

/**
 * The place of a stage in the run, without regard to what it left out. Idle and done hold for all
 * rows at once.
 */
function placeOf(stage: SyncStage, { phase, errorPhase }: CompleteSyncProgress): StageStatus {
  if (phase === 'idle' || phase === 'done') return phase
  // A failed run counts from the stage it stopped at, or from the first one if that isn't known.
  const current = phase === 'error' ? (errorPhase ?? 'products') : phase
  // In the order of the titles, while extras run, images are at -1 and so done, and history is at
  // 1 and so idle. If extras fail, the same holds for the neighbours, and only the row at 0 shows
  // the error.
  const distance = SYNC_STAGES.indexOf(stage) - SYNC_STAGES.indexOf(current)
  if (distance !== 0) return distance < 0 ? 'done' : 'idle'
  return phase === 'error' ? 'error' : 'active'
}

export function SyncStages({ progress, waiting }: { progress: CompleteSyncProgress; waiting?: number }) {
  return (
    <ol className="grid gap-3 md:grid-cols-2">
      {SYNC_STAGES.map((stage) => (
        <Stage key={stage} stage={stage} progress={progress} waiting={waiting} />
      ))}
    </ol>
  )
}

/**
 * Idle and active have no entry, so those rows keep the icon of their stage.
 */
const STATUS_ICONS: Partial<Record<StageStatus, LucideIcon>> = {
  done: Check,
  incomplete: TriangleAlert,
  error: TriangleAlert,
}

const BOX: Record<StageStatus, string> = {
  idle: 'bg-muted text-muted-foreground',
  active: 'bg-foreground text-background',
  done: 'bg-muted text-foreground',
  incomplete: 'bg-warning/15 text-warning',
  error: 'bg-destructive/10 text-destructive',
}

function Stage({
  stage,
  progress,
  waiting,
}: {
  stage: SyncStage
  progress: CompleteSyncProgress
  waiting?: number
}) {
  const { title, Icon, active, finished } = STAGES[stage]
  const status = statusOf(stage, progress)
  // All five are built at each render though one is shown, so `active` and `finished` must cope
  // with progress that belongs to another stage.
  const texts: Record<StageStatus, string | undefined> = {
    idle: undefined,
    active: active(progress),
    done: finished(progress),
    incomplete: finished(progress),
    error: `Failed — ${progress.error?.slice(0, ERROR_LENGTH)}`,
  }
  const StatusIcon = STATUS_ICONS[status] ?? Icon
  // History and uploading don't count their steps in their texts either, so they get no bar.
  const hasBar = status === 'active' && stage !== 'history' && stage !== 'uploading'
  return (
    <li
      aria-current={status === 'active' ? 'step' : undefined}
      className="flex items-center gap-3 py-1.5 last:md:col-span-2"
    >
      <span className={cn('grid size-10 shrink-0 place-content-center rounded-md', BOX[status])}>
        <StatusIcon aria-hidden className={cn('size-5', status === 'active' && 'animate-pulse')} />
      </span>
      <div className="grid min-w-0 flex-1 gap-1">
        <p className="font-medium text-sm">{title}</p>
        <p
          className={cn(
            'wrap-anywhere text-muted-foreground text-sm tabular-nums',
            status === 'error' && 'text-destructive',
          )}
        >
          {texts[status] ?? (stage === 'uploading' ? waitingText(waiting) : 'Ready')}
        </p>
        {hasBar && <Progress label={title} value={progress.done} max={progress.total} className="h-1.5" />}
      </div>
    </li>
  )
}

function waitingText(waiting: number | undefined): string {
  // Not counted yet is something else than 0: nothing queued may only be said once it is known.
  if (waiting === undefined) return 'Counting…'
  return waiting === 0 ? 'Nothing queued' : `${counted(waiting, 'item')} waiting`
}
