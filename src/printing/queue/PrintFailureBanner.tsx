/*
 * Shows the failed prints of a branch as one red bar with a summary, a mute switch and a retry for
 * all of them. Its data comes from usePrintFailures, whose subscription also keeps the watch
 * reading and ringing while the bar is mounted, even when it renders nothing. Details are left to
 * onManage, and further buttons come in as children.
 */
import { Bell, BellOff, TriangleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { isCritical, usePrintFailures } from './printFailures'
import { retryAll } from './seeToFailures'

export interface PrintFailureBannerProps {
  branchId: string
  onManage: () => void
  className?: string
  /** More that can be done at once, where there is room. */
  children?: ReactNode
}

/**
 * Nothing while every slip of the branch has come out. Where it stands, it also rings. The bar of a small till has room for what
 * has happened; what can be done about it is one tap away.
 */
export function PrintFailureBanner({ branchId, onManage, className, children }: PrintFailureBannerProps) {
  const { watch, jobs, isMuted } = usePrintFailures(branchId)
  const [isRetrying, setRetrying] = useState(false)
  // Stands after the hooks, because React needs them called in the same order whether or not there
  // are failures.
  if (jobs.length === 0) return null
  const critical = jobs.filter(isCritical).length
  // The empty array makes flatMap drop jobs without a printer name, and the Set drops repeats:
  // Bar, null, Bar, Grill becomes Bar, Grill. If no name is left, the text below falls back to
  // checking the connections.
  const printers = [...new Set(jobs.flatMap(({ printer_name }) => printer_name ?? []))]
  // The icon shows the present state, while the label names what a press will do.
  const BellIcon = isMuted ? BellOff : Bell
  const bell = isMuted ? 'Unmute alerts' : 'Mute alerts'

  async function retry() {
    setRetrying(true)
    // Takes the jobs as they were when the button was pressed; failures that join meanwhile wait
    // for another press.
    await retryAll(branchId, jobs)
    setRetrying(false)
  }

  return (
    <section
      role="alert"
      aria-label="Failed prints"
      className={cn(
        '@container flex min-w-0 flex-1 items-center gap-1 rounded-md bg-destructive p-1 text-destructive-foreground',
        className,
      )}
    >
      <button
        type="button"
        onClick={onManage}
        className="pressable focus-ring flex min-h-10 min-w-0 flex-1 items-center gap-2.5 rounded-md px-2 text-left @max-xs:px-1"
      >
        <TriangleAlert
          aria-hidden
          className="size-5 shrink-0 animate-pulse motion-reduce:animate-none @max-sm:hidden"
        />
        <span className="grid min-w-0 leading-tight">
          <span className="truncate font-semibold @max-xs:whitespace-normal @max-xs:text-sm">
            {counted(jobs.length, 'print job')} FAILED
            {critical > 0 && <span className="ml-2 font-normal @max-lg:sr-only">{critical} CRITICAL</span>}
          </span>
          <span className="truncate text-sm @max-xs:sr-only">
            {printers.length > 0 ? `${printers.join(', ')} — unreachable` : 'Check printer connections'} • Tap
            to manage
          </span>
        </span>
      </button>
      <Button
        variant="ghost"
        className="size-control-sm px-0 hover:bg-white/15"
        aria-label={bell}
        title={bell}
        onClick={() => watch.mute(!isMuted)}
      >
        <BellIcon aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="sm"
        className="bg-card text-card-foreground till:disabled:bg-card @max-xs:hidden"
        disabled={isRetrying}
        onClick={retry}
      >
        {isRetrying ? 'Retrying…' : 'Retry All'}
      </Button>
      {children}
    </section>
  )
}
