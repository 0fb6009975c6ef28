import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Card } from '@/ui/page/Card'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { useAddress } from '@/ui/useAddress'
import { ago, useMinutes } from '../ago'
import { AiVoiceAgentDialog } from './AiVoiceAgentDialog'
import { ChatConversation } from './ChatConversation'
import { ChatState } from './ChatState'
import { type Chat, nameOf, readChats } from './chats'

const ENDED_AT_ONCE = 50

/** Where support answers people who write to it and wait. */
export default function LiveChatConsole() {
  const [address, change] = useAddress()
  const openedId = address.get('chat')
  const open = (id: string | null) =>
    change((params) => (id ? params.set('chat', id) : params.delete('chat')))
  useMinutes()
  useTableNews('chat-sessions-changes', [{ table: 'chat_sessions' }])
  return (
    <div data-fills-page className="flex h-full min-h-0 grow flex-col gap-3">
      <PageHeader title="Live Chat Support" actions={<AiVoiceAgentDialog />} />
      <div className="grid min-h-0 grow gap-4 pb-4 md:grid-cols-[20rem_1fr]">
        <ChatList openedId={openedId} onOpen={open} />
        {openedId ? (
          <ChatConversation key={openedId} id={openedId} onClose={() => open(null)} />
        ) : (
          <Card className="grid place-items-center max-md:hidden">
            <EmptyState icon={MessageCircle} title="Select a chat session to start messaging" />
          </Card>
        )}
      </div>
    </div>
  )
}

function ChatList({ openedId, onOpen }: { openedId: string | null; onOpen: (id: string) => void }) {
  const [endedShown, setEndedShown] = useState(ENDED_AT_ONCE)
  const { data, error, refetch } = useQuery({
    queryKey: ['chat_sessions', 'list', endedShown],
    queryFn: () => readChats(endedShown),
    placeholderData: keepPreviousData,
  })
  const active = data?.filter(({ status }) => status !== 'ended').length
  const hasMore = data !== undefined && data.length - active! >= endedShown
  return (
    <Card className={cn('flex min-h-0 flex-col', openedId && 'max-md:hidden')}>
      <h2 className="border-b px-4 py-3 font-semibold">Active Sessions{data && ` (${active})`}</h2>
      {error && !data && <LoadError what="The chats" error={error} onRetry={refetch} />}
      {!data && !error && <Skeleton className="m-4 h-40" />}
      {data?.length === 0 && <EmptyState icon={MessageCircle} title="No chats yet" />}
      <ul className="min-h-0 grow overflow-y-auto overscroll-contain empty:hidden">
        {data?.map((chat) => (
          <li key={chat.id} className="border-b">
            <ChatRow chat={chat} isOpened={chat.id === openedId} onOpen={() => onOpen(chat.id)} />
          </li>
        ))}
        {hasMore && (
          <li className="p-3 text-center">
            <Button variant="outline" onClick={() => setEndedShown((shown) => shown + ENDED_AT_ONCE)}>
              Show older chats
            </Button>
          </li>
        )}
      </ul>
    </Card>
  )
}

function ChatRow({ chat, isOpened, onOpen }: { chat: Chat; isOpened: boolean; onOpen: () => void }) {
  return (
    <button
      type="button"
      aria-current={isOpened}
      className="focus-ring grid w-full grid-cols-[1fr_auto] gap-x-3 px-4 py-3 text-left hover:bg-muted aria-[current=true]:bg-accent"
      onClick={onOpen}
    >
      <span className="truncate font-medium">{nameOf(chat.profiles) ?? 'Unknown User'}</span>
      <ChatState status={chat.status} />
      <span className="truncate text-muted-foreground text-sm">{chat.session_code}</span>
      <span className="text-muted-foreground text-sm">{ago(chat.started_at)}</span>
    </button>
  )
}
