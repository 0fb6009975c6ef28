import { Skeleton } from '@/ui/page/Skeleton'

export function ListSkeleton({ className = 'h-12' }: { className?: string }) {
  return (
    <div role="status" className="grid gap-3">
      <span className="sr-only">Loading...</span>
      {['first', 'second', 'third'].map((place) => (
        <Skeleton key={place} className={className} />
      ))}
    </div>
  )
}
