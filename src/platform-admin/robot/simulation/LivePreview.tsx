import { useQuery } from '@tanstack/react-query'
import { Globe, Maximize2, Minimize2, MousePointer2 } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { pathAt } from '@/core/portal/addressedPlace'
import { siteDomain } from '@/platform-admin/insights/siteDomain'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { demonstrationPlace, previewPath } from './previewPath'

/** A page that has just arrived stays this long: the robot changes places faster than pages open. */
const LOOK_MS = 3_000

interface LivePreviewProps {
  title: string
  route: string
  badge: ReactNode
  /** What the robot is doing there. */
  children: ReactNode
}

/** The application itself in a small window, at the page that the robot is trying. */
export function LivePreview({ route, ...props }: LivePreviewProps) {
  const { data: place, isPending } = useQuery(demonstrationPlace)
  return isPending ? null : <PreviewWindow path={previewPath(route, place)} {...props} />
}

function PreviewWindow({ path, title, badge, children }: Omit<LivePreviewProps, 'route'> & { path: string }) {
  const { shown, onLoad } = useUnhurried({ path, badge })
  const [isLarge, setLarge] = useState(false)
  const box = useRef<HTMLElement>(null)
  // Above the dialog, which would hold a fixed box inside itself, and without loading the page again.
  useLayoutEffect(() => {
    if (isLarge) box.current?.showPopover()
  }, [isLarge])
  return (
    <figure
      ref={box}
      popover={isLarge ? 'manual' : undefined}
      className={cn(
        'flex flex-col overflow-hidden rounded-lg border bg-card text-card-foreground',
        isLarge ? 'fixed inset-4 m-0 h-auto w-auto p-0 shadow-popup' : 'relative h-[min(25rem,38dvh)]',
      )}
    >
      <figcaption className="flex items-center gap-2 border-b bg-muted px-3 py-1.5">
        <span aria-hidden className="flex gap-1.5 *:size-2.5 *:rounded-full">
          <span className="bg-destructive" />
          <span className="bg-warning" />
          <span className="bg-success" />
        </span>
        <span className="flex min-w-0 grow items-center gap-1.5 rounded-sm bg-card px-2 py-0.5 font-mono text-xs">
          <Globe aria-hidden className="size-3.5 shrink-0" />
          <span className="truncate">
            {siteDomain()}
            {pathAt(shown.path, {})}
          </span>
        </span>
        <Badge variant="secondary" className="max-sm:hidden">
          <MousePointer2 aria-hidden />
          {shown.badge}
        </Badge>
        <Button
          size="sm"
          variant="ghost"
          aria-label={isLarge ? 'Show in the dialog' : 'Show in the full window'}
          onClick={() => setLarge(!isLarge)}
        >
          {isLarge ? <Minimize2 /> : <Maximize2 />}
        </Button>
      </figcaption>
      {/* Replaced for each page: the browser's Back would else lead through all of them. It is only looked at, and must
          not take the focus. */}
      <div className="relative min-h-0 grow overflow-hidden">
        <iframe
          key={shown.path}
          title={title}
          src={shown.path}
          onLoad={onLoad}
          inert
          className={cn(
            'absolute top-0 left-0 origin-top-left',
            isLarge ? 'size-full' : 'size-[150%] scale-[calc(2/3)]',
          )}
        />
      </div>
      <p className="absolute bottom-3 left-1/2 flex max-w-[90%] -translate-x-1/2 items-center gap-2 rounded-full bg-foreground px-3 py-1 text-background text-xs shadow-popup">
        {children}
      </p>
    </figure>
  )
}

type Preview = { path: string; badge: ReactNode }

/** The newest page, as soon as the one before it could be seen. */
function useUnhurried(newest: Preview) {
  const [before, setBefore] = useState(newest)
  const [isSeen, setSeen] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const isSame = newest.path === before.path
  if (isSeen && !isSame) {
    setBefore(newest)
    setSeen(false)
  }
  function onLoad() {
    timer.current = setTimeout(() => setSeen(true), LOOK_MS)
  }
  return { shown: isSame ? newest : before, onLoad }
}
