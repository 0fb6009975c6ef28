import { Star } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { HELP_PORTAL_LABELS } from './portalLabels'
import { type PastConversation, pastConversations } from './sessions'

interface ChatHistoryProps {
  userId: string
  onChoose: (id: string) => void
  onBack: () => void
}

export function ChatHistory({ userId, onChoose, onBack }: ChatHistoryProps) {
  const [past, setPast] = useState<PastConversation[] | null>(null)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    pastConversations(userId).then(setPast, () => {
      setFailed(true)
      notify.error('Failed to load history')
    })
  }, [userId])
  return (
    <div className="flex min-h-0 grow flex-col">
      <div className="flex items-center justify-between border-b py-1 pr-1 pl-3">
        <h3 className="font-semibold text-sm">Chat History</h3>
        <Button variant="ghost" size="sm" onClick={onBack}>
          Back to Chat
        </Button>
      </div>
      <div className="min-h-0 grow overflow-y-auto p-1">
        {!past && (
          <p className="p-2 text-muted-foreground text-sm">
            {failed ? 'Nothing could be read' : 'Loading...'}
          </p>
        )}
        {past?.length === 0 && <p className="p-2 text-muted-foreground text-sm">No past conversations yet</p>}
        {past?.map(({ id, created_at, portal_type, rating, messages }) => (
          <button
            key={id}
            type="button"
            className="focus-ring pressable grid w-full gap-0.5 rounded-md px-2 py-1.5 text-left text-sm hover:bg-muted"
            onClick={() => onChoose(id)}
          >
            <span className="truncate">{messages.find(({ role }) => role === 'user')?.content}</span>
            <span className="flex items-center gap-2 text-muted-foreground text-xs">
              <span>{HELP_PORTAL_LABELS[portal_type ?? ''] ?? portal_type}</span>
              <span>{new Date(created_at).toLocaleDateString()}</span>
              <span>{messages.length} messages</span>
              {rating && (
                <span role="img" aria-label={`${rating} of 5`} className="flex">
                  {Array.from({ length: rating }, (_, at) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: all alike
                    <Star key={at} aria-hidden className="size-3 fill-current" />
                  ))}
                </span>
              )}
            </span>
          </button>
        ))}
      </div>
    </div>
  )
}
