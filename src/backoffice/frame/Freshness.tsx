import { RefreshCw } from 'lucide-react'
import { sastTimeString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { State } from '@/ui/figures/State'

interface FreshnessProps {
  /** Of the figures on the screen. Zero before there are any. */
  updatedAt: number
  /** The last try to read them again has failed. */
  failed: boolean
}

/** How old the figures are. Old ones stay when the line is gone, but they must not pass for new ones. */
export function Freshness({ updatedAt, failed }: FreshnessProps) {
  if (updatedAt === 0) return null
  const minutes = Math.max(0, Math.round((Date.now() - updatedAt) / 60_000))
  return (
    <span className="text-muted-foreground text-xs tabular-nums">
      {failed ? (
        <State needs="soon">Not refreshed since {sastTimeString(updatedAt)}</State>
      ) : (
        `Updated ${minutes < 1 ? 'just now' : `${minutes}m ago`}`
      )}
    </span>
  )
}

export function RefreshButton({ isFetching, onRefresh }: { isFetching: boolean; onRefresh: () => unknown }) {
  return (
    <Button variant="outline" size="sm" disabled={isFetching} onClick={onRefresh}>
      <RefreshCw className={cn(isFetching && 'animate-spin')} />
      <span className="max-sm:sr-only">Refresh</span>
    </Button>
  )
}
