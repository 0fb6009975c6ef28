import { useQuery } from '@tanstack/react-query'
import { MessageList } from '@/assistant/help/MessageList'
import { readSession } from '@/assistant/help/sessions'
import { dateTime } from '@/shared/officeText'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Skeleton } from '@/ui/page/Skeleton'

interface ConversationDialogProps {
  conversation: { id: string; user_name: string; created_at: string }
  onClose: () => void
}

/** All that somebody has asked the assistant, with its answers. */
export function ConversationDialog({ conversation, onClose }: ConversationDialogProps) {
  const { id, user_name, created_at } = conversation
  const { data: messages } = useQuery({
    queryKey: ['zippie_help_sessions', 'one', id],
    queryFn: () => readSession(id),
  })
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>{user_name}</DialogTitle>
          <DialogDescription>{dateTime(created_at)}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {messages && <MessageList messages={messages} isAnswering={false} onFollow={onClose} />}
          {messages === null && <p>This conversation can’t be read just now.</p>}
          {messages === undefined && <Skeleton className="h-60" />}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
