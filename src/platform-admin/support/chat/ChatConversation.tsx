import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, Send } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { useTableNews } from '@/core/useTableNews'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Card } from '@/ui/page/Card'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { ago } from '../ago'
import { ChatState } from './ChatState'
import { type Chat, endChat, joinChat, nameOf, readChat, readMessages, sendMessage } from './chats'
import { SupportVideoCall } from './SupportVideoCall'

/** One chat: who it is, what was said, and the answer. */
export function ChatConversation({ id, onClose }: { id: string; onClose: () => void }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['chat_sessions', 'one', id],
    queryFn: () => readChat(id),
  })
  return (
    <Card className="flex min-h-0 flex-col">
      {error && !data && <LoadError what="The chat" error={error} onRetry={refetch} />}
      {data === undefined && !error && <Skeleton className="m-4 h-40" />}
      {data === null && (
        <EmptyState title="This chat no longer exists" action={{ label: 'All chats', onClick: onClose }} />
      )}
      {data && (
        <>
          <ChatHead chat={data} onClose={onClose} />
          <Messages chatId={id} />
          {data.status !== 'ended' && <Composer chatId={id} />}
        </>
      )}
    </Card>
  )
}

function ChatHead({ chat, onClose }: { chat: Chat; onClose: () => void }) {
  const { id, session_code, status, profiles, admin_profile } = chat
  const { user } = useAuth()
  const refresh = ['chat_sessions']
  const joining = useSave(
    async () => {
      if (!user) throw new Error('You are signed out')
      await joinChat(id, user.id)
    },
    {
      success: { title: 'Success', description: 'Joined chat session' },
      failure: { title: 'Error', description: 'Failed to join session' },
      refresh,
    },
  )
  const ending = useSave(() => endChat(id), {
    success: { title: 'Success', description: 'Chat session ended' },
    failure: { title: 'Error', description: 'Failed to end session' },
    refresh,
    onSaved: onClose,
  })
  return (
    <header className="flex flex-wrap items-center gap-x-4 gap-y-2 border-b px-4 py-3">
      <div className="min-w-0 grow basis-60">
        <h2 className="flex items-center gap-2 font-semibold">
          <Button
            variant="ghost"
            size="icon"
            aria-label="All chats"
            className="-ml-3 md:hidden"
            onClick={onClose}
          >
            <ChevronLeft aria-hidden />
          </Button>
          Chat: {session_code}
        </h2>
        <p className="flex flex-wrap items-baseline gap-x-3 text-muted-foreground text-sm">
          <span>{profiles?.full_name || 'Unknown'}</span>
          {profiles?.email && <span className="break-all">{profiles.email}</span>}
          <ChatState status={status} />
          {admin_profile && <span>Agent: {nameOf(admin_profile)}</span>}
        </p>
      </div>
      {status === 'waiting' && (
        <Button disabled={joining.isPending} onClick={() => joining.mutate()}>
          Join Chat
        </Button>
      )}
      {status === 'active' && user && <SupportVideoCall sessionId={id} isAgent={chat.admin_id === user.id} />}
      {status === 'active' && (
        <Button variant="destructive" disabled={ending.isPending} onClick={() => ending.mutate()}>
          End Chat
        </Button>
      )}
    </header>
  )
}

function Messages({ chatId }: { chatId: string }) {
  useTableNews(`chat-messages-${chatId}`, [{ table: 'chat_messages', filter: `session_id=eq.${chatId}` }])
  const { user } = useAuth()
  const { data, error, refetch } = useQuery({
    queryKey: ['chat_messages', chatId],
    queryFn: () => readMessages(chatId),
  })
  const list = useRef<HTMLOListElement>(null)
  const newest = data?.at(-1)?.id
  const wasRead = useRef(false)
  useLayoutEffect(() => {
    if (!newest) return
    // The list alone: the browser would scroll the whole page along.
    const { current } = list
    current?.scrollTo({ top: current.scrollHeight, behavior: wasRead.current ? 'smooth' : 'instant' })
    wasRead.current = true
  }, [newest])
  if (error && !data) return <LoadError what="The conversation" error={error} onRetry={refetch} />
  return (
    <ol ref={list} className="grid min-h-0 grow content-start gap-3 overflow-y-auto overscroll-contain p-4">
      {data?.map(({ id, user_id, message, profiles, created_at }) => {
        const isOwn = user_id === user?.id
        return (
          <li key={id} className={cn('max-w-[85%] sm:max-w-[70%]', isOwn && 'justify-self-end')}>
            <p className={cn('text-muted-foreground text-xs', isOwn && 'text-right')}>
              {profiles?.full_name || 'Unknown'} · {ago(created_at)}
            </p>
            <p
              className={cn(
                'mt-1 w-fit whitespace-pre-wrap break-words rounded-lg px-3 py-2',
                isOwn ? 'ml-auto bg-primary text-primary-foreground' : 'bg-muted',
              )}
            >
              {message}
            </p>
          </li>
        )
      })}
    </ol>
  )
}

type Sent = { id: string; message: string; user_id: string }

function Composer({ chatId }: { chatId: string }) {
  const { user } = useAuth()
  const [text, setText] = useState('')
  const failed = useRef<Sent>(null)
  const sending = useSave((sent: Sent) => sendMessage({ session_id: chatId, ...sent }), {
    failure: { title: 'Error', description: 'Failed to send message' },
    refresh: ['chat_messages'],
  })
  const message = text.trim()
  async function send() {
    if (!message || !user || sending.isPending) return
    // The same words after a lost answer are the same message.
    const id = failed.current?.message === message ? failed.current.id : newId()
    const sent = { id, message, user_id: user.id }
    // Whoever types fast is at the next line before this one has landed.
    setText('')
    if (await sending.attempt(sent)) return
    failed.current = sent
    setText((typed) => (typed ? `${message} ${typed}` : message))
  }
  return (
    // Help floats in the corner, and would lie on the button.
    <div className="flex items-center gap-2 border-t p-3 in-[body:has([data-in-corner])]:pr-14">
      <Input
        aria-label="Your message"
        placeholder="Type your message..."
        autoComplete="off"
        value={text}
        onValueChange={setText}
        onEnter={() => void send()}
      />
      <Button
        size="icon"
        aria-label="Send"
        disabled={!message || sending.isPending}
        onClick={() => void send()}
      >
        <Send aria-hidden />
      </Button>
    </div>
  )
}
