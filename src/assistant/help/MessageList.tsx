import { Check, Copy } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { paletteItems } from '@/frame/navigation/paletteItems'
import { useNavigation } from '@/frame/navigation/useNavigation'
import { cn } from '@/ui/cn'
import { notify } from '@/ui/layers/toast'
import { InlineBoldText } from './InlineBoldText'
import { type Message, pictureOf, shownText } from './messages'
import type { Conversation } from './useConversation'

const COPIED_MS = 2_000

interface MessageListProps extends Pick<Conversation, 'messages' | 'isAnswering'> {
  /** A link was followed. */
  onFollow: () => void
}

export function MessageList({ messages, isAnswering, onFollow }: MessageListProps) {
  const pathOf = usePagePaths()
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is new is seen, and the buttons below take their room
  useEffect(() => {
    list.current!.scrollTop = list.current!.scrollHeight
  }, [messages, isAnswering])
  return (
    <div
      ref={list}
      role="log"
      aria-label="Conversation"
      className="flex min-h-0 grow flex-col gap-3 overflow-y-auto p-3"
    >
      {messages.map((message, at) => (
        // Messages are only ever added at the end.
        // biome-ignore lint/suspicious/noArrayIndexKey: see above
        <Bubble key={at} message={message} pathOf={pathOf} onFollow={onFollow} />
      ))}
      {isAnswering && messages.at(-1)?.role === 'user' && (
        <p className="text-muted-foreground text-sm">Zippi is thinking...</p>
      )}
    </div>
  )
}

interface BubbleProps {
  message: Message
  pathOf: (way: string) => string | undefined
  onFollow: () => void
}

function Bubble({ message, ...links }: BubbleProps) {
  const text = shownText(message)
  const picture = pictureOf(message)
  const isOwn = message.role === 'user'
  return (
    <div className={cn('group flex max-w-[88%] gap-1', isOwn ? 'self-end' : 'self-start')}>
      <div
        className={cn(
          'min-w-0 rounded-lg px-3 py-2 text-sm',
          isOwn ? 'bg-foreground text-background' : 'bg-muted',
        )}
      >
        {picture && <img src={picture} alt="Uploaded screenshot" className="mb-2 max-h-40 rounded-md" />}
        <InlineBoldText text={text} {...links} />
      </div>
      {!isOwn && text && <CopyButton text={text} />}
    </div>
  )
}

function CopyButton({ text }: { text: string }) {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const Icon = copied ? Check : Copy
  return (
    <button
      type="button"
      title="Copy response"
      aria-label="Copy response"
      className="focus-ring self-end rounded-sm p-1 text-muted-foreground hover:text-foreground pointer-fine:opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      onClick={() =>
        navigator.clipboard.writeText(text).then(
          () => setCopied(true),
          () => notify.error('Failed to copy'),
        )
      }
    >
      <Icon aria-hidden className="size-3.5" />
    </button>
  )
}

/** The pages of the menu by their names. */
function usePagePaths() {
  const { entries } = useNavigation()
  return useMemo(() => {
    const paths = new Map(paletteItems(entries).map(({ title, path }) => [title.toLowerCase(), path]))
    // "Admin → Users" is the way to a page.
    return (way: string) => paths.get(way.split('→').at(-1)!.trim().toLowerCase())
  }, [entries])
}
