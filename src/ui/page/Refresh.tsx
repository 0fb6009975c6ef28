import { RefreshCw } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

export interface RefreshProps {
  isLoading: boolean
  onRefresh: () => unknown
  label?: string
}

/** For what changes while it is open, and nobody tells the page. */
export function Refresh({ isLoading, onRefresh, label = 'Refresh' }: RefreshProps) {
  return (
    <Button variant="outline" size="sm" disabled={isLoading} onClick={() => void onRefresh()}>
      <RefreshCw className={cn(isLoading && 'animate-spin')} />
      {label}
    </Button>
  )
}
