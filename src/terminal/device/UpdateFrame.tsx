/*
 * Draws the full view shown while an update runs, from props alone: it keeps no state and calls
 * nothing. From top to bottom it places the logo, the heading with an optional icon and version,
 * the caller's progress content, a message, the caller's buttons and a closing line. The message
 * is either an alert with the error or the request to leave the terminal on, not both.
 */
import type { ReactNode } from 'react'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { PageHeading } from '@/ui/page/PageHeading'

interface UpdateFrameProps {
  /**
   * The heading sets size and colour for an svg inside it, so an icon can come without classes of
   * its own.
   */
  icon?: ReactNode
  title: string
  /**
   * Given without the "v": '1.0.160' reads "Updating to v1.0.160". Null, undefined and an empty
   * string leave the line out.
   */
  version?: string | null
  /**
   * Non-empty text replaces the reassuring message by the alert. An empty string counts as no
   * error, and afterError is then not shown either.
   */
  error?: string | null
  /** Stands below the error. */
  afterError?: string
  /** How far the installer is. */
  children: ReactNode
  buttons: ReactNode
}

/** People look at it for a minute and wonder whether to pull the plug. */
export function UpdateFrame(props: UpdateFrameProps) {
  const { icon, title, version, error, afterError, children, buttons } = props
  return (
    <div className="grid min-h-full place-content-center p-6">
      <div className="grid w-[min(32rem,calc(100vw-3rem))] gap-5">
        <img src={FULL_LOGO_URL} alt="" width={141} height={36} />
        <div>
          <p className="text-muted-foreground text-sm">Tillora Desktop</p>
          <PageHeading className="flex items-center gap-2.5 font-semibold text-2xl leading-9 [&_svg]:size-6 [&_svg]:shrink-0 [&_svg]:text-primary">
            {icon}
            {title}
          </PageHeading>
          {version && (
            <p className="text-muted-foreground">
              Updating to <span className="font-medium text-foreground">v{version}</span>
            </p>
          )}
        </div>
        <div className="grid gap-2">{children}</div>
        {error ? (
          <div role="alert" className="rounded-md border border-destructive/30 bg-destructive/8 p-3">
            <p className="font-medium text-destructive">Update could not finish</p>
            <p className="break-words">{error}</p>
            {afterError && <p className="mt-1 text-muted-foreground text-sm">{afterError}</p>}
          </div>
        ) : (
          <p className="text-muted-foreground">
            Tillora is closing safely so the installer can replace the program files.
            <br />
            This window will close and Tillora will relaunch automatically when the update is finished.{' '}
            <strong className="text-foreground">Please do not turn off the terminal.</strong>
          </p>
        )}
        <div className="flex flex-wrap gap-2">{buttons}</div>
        <p className="flex items-center gap-2 text-muted-foreground text-sm">
          <span
            aria-hidden
            className="size-2 animate-pulse rounded-full bg-success motion-reduce:animate-none"
          />
          Safe to wait • Offline sales are protected
        </p>
      </div>
    </div>
  )
}
