import { RotateCw } from 'lucide-react'
import { Button } from '@/ui/Button'
import { useRetry } from './useSendNow'

export function RetryButton({ eventId }: { eventId: string }) {
  const retrying = useRetry()
  return (
    <Button
      size="sm"
      instantTouch={false}
      variant="outline"
      disabled={retrying.isPending}
      onClick={(event) => {
        // The row behind it opens the event.
        event.stopPropagation()
        retrying.mutate({ action: 'retry_event', event_id: eventId })
      }}
    >
      <RotateCw /> Retry
    </Button>
  )
}
