import { Skeleton } from '@/ui/page/Skeleton'

/** Waits a moment before it shows: most pages are there sooner, and a flash would only disturb. */
export function PageSkeleton() {
  return (
    <div
      role="status"
      aria-label="Loading"
      className="mx-auto grid max-w-5xl animate-fade-in gap-4 p-6 [animation-delay:200ms] [animation-fill-mode:backwards]"
    >
      <Skeleton className="h-8 w-1/3" />
      <Skeleton className="h-32" />
      <Skeleton className="h-64" />
    </div>
  )
}
