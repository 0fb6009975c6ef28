import { Check, LoaderCircle } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'

const AREA_MS = 2_000

/** The service doesn't tell how far it is: the list walks on by the clock, and waits at its last area. */
export function TestProgress({ areas }: { areas: readonly string[] }) {
  const [current, setCurrent] = useState(0)
  const line = useRef<HTMLLIElement>(null)
  useEffect(() => {
    const timer = setInterval(() => setCurrent((at) => Math.min(at + 1, areas.length - 1)), AREA_MS)
    return () => clearInterval(timer)
  }, [areas.length])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another line holds the mark then
  useEffect(() => void line.current?.scrollIntoView({ block: 'nearest' }), [current])
  return (
    <Dialog open>
      <DialogContent className="[&>button]:hidden">
        <DialogHeader>
          <DialogTitle>Running Test Analysis</DialogTitle>
          <DialogDescription>Analyzing your application for issues...</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <ol className="max-h-80 overflow-y-auto">
            {areas.map((area, place) => (
              <li
                key={area}
                ref={place === current ? line : undefined}
                aria-current={place === current ? 'step' : undefined}
                className={cn(
                  'flex min-h-8 items-center gap-2',
                  place === current ? 'font-medium' : 'text-muted-foreground',
                )}
              >
                <span className="flex size-4 shrink-0">
                  {place < current && <Check className="size-4" />}
                  {place === current && <LoaderCircle className="size-4 animate-spin" />}
                </span>
                {area}
              </li>
            ))}
          </ol>
          <p role="status" className="pt-3 tabular-nums">
            Scanning {current + 1} of {areas.length} areas
          </p>
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
