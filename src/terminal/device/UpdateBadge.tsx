/*
 * Floats a small notice about a desktop update in a lower corner of the page. It starts as a pill
 * with a short status and opens into a panel with version, progress and messages. Whether it is
 * open is the only state here; the update comes from the parent. Once the download is complete,
 * the body of the panel becomes the way to the install dialog.
 */
import { Download, X } from 'lucide-react'
import { useState } from 'react'
import type { DesktopUpdateState } from '@/core/shell/bridge'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Progress } from '@/ui/figures/Progress'
import { Tooltip } from '@/ui/layers/Tooltip'
import { formatMegabytes, percentOf } from './desktopUpdate'

/**
 * Shared by the badge and its panel, which each add the one prop they need on top.
 */
interface UpdateBadgeProps {
  update: DesktopUpdateState
  onOpenDialog: () => void
}

/** A till has its button for card payments in the right corner. */
export function UpdateBadge({ update, onOpenDialog, atTill }: UpdateBadgeProps & { atTill: boolean }) {
  // Kept outside the update, so new progress reports do not close the panel. It starts closed
  // again whenever the badge is mounted anew.
  const [open, setOpen] = useState(false)
  // The z-40 stays below the z-100 of InstallingScreen, which has to cover the badge.
  return (
    <div className={cn('fixed bottom-3 z-40', atTill ? 'left-9' : 'right-3')}>
      {open ? (
        <UpdateDetails update={update} onOpenDialog={onOpenDialog} onClose={() => setOpen(false)} />
      ) : (
        <UpdatePill update={update} onOpen={() => setOpen(true)} />
      )}
    </div>
  )
}

function UpdatePill({ update, onOpen }: { update: DesktopUpdateState; onOpen: () => void }) {
  // An error comes first, then "Ready", then the percentage: a finished download with an error
  // reads "Update error". The hidden text tells screen readers what the bare percentage is about.
  const { error, downloaded, downloading, progress } = update
  return (
    <Tooltip content="Tillora update in progress — click for details">
      <Button
        variant="outline"
        size="sm"
        className={cn('rounded-full bg-card tabular-nums shadow-popup', error && 'text-destructive')}
        onClick={onOpen}
      >
        <Download className={cn(downloading && 'animate-bounce motion-reduce:animate-none')} />
        {error ? 'Update error' : downloaded ? 'Ready' : `${percentOf(progress)}%`}
        {downloading && !downloaded && <span className="sr-only">Downloading update</span>}
      </Button>
    </Tooltip>
  )
}

function UpdateDetails({ update, onOpenDialog, onClose }: UpdateBadgeProps & { onClose: () => void }) {
  // The body is a button that stays disabled until `downloaded` is set, because the dialog it
  // opens offers an update that is ready to install. Beside the version, "Ready" takes precedence
  // over the percentage, and with neither flag set nothing is shown.
  const { downloaded, downloading, version, progress } = update
  return (
    <section
      aria-label="Tillora Update"
      className="w-72 rounded-lg border bg-card text-card-foreground shadow-popup"
    >
      <div className="flex items-center justify-between border-b pl-4">
        <h2 className="font-semibold text-sm">Tillora Update</h2>
        <Button variant="ghost" size="icon" aria-label="Close update details" onClick={onClose}>
          <X />
        </Button>
      </div>
      <button
        type="button"
        disabled={!downloaded}
        onClick={onOpenDialog}
        className="focus-ring grid w-full gap-2 rounded-b-lg p-4 text-left text-sm enabled:hover:bg-accent"
      >
        <span className="flex justify-between gap-2 font-medium tabular-nums">
          <span>Tillora v{version}</span>
          {downloaded ? (
            <span className="text-success">Ready</span>
          ) : (
            downloading && <span>{percentOf(progress)}%</span>
          )}
        </span>
        <UpdateStatus update={update} />
      </button>
    </section>
  )
}

function UpdateStatus({ update }: { update: DesktopUpdateState }) {
  // The order of the returns decides what is shown: an error hides everything else, and a finished
  // download hides the progress.
  const { error, downloaded, progress, downloadedBytes, totalBytes, statusText } = update
  if (error) return <span className="break-words text-destructive">{error}</span>
  if (downloaded) return <span className="text-muted-foreground">Click to install now</span>
  // Loaded and total size are joined by a slash, and a status text, if there is one, follows after
  // a dash.
  const loaded = `${formatMegabytes(downloadedBytes)} / ${formatMegabytes(totalBytes)}`
  return (
    <>
      <Progress value={percentOf(progress)} label="Download" />
      <span className="text-muted-foreground text-xs tabular-nums">
        {statusText ? `${loaded} — ${statusText}` : loaded}
      </span>
    </>
  )
}
