import { Bot, History, Mail, Maximize2, MessageSquarePlus, Minus, Ticket, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { Badge } from '@/ui/Badge'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { SegmentedToggle } from '@/ui/SegmentedToggle'
import { notify } from '@/ui/toast'
import { ChatHistory } from './ChatHistory'
import { MessageList } from './MessageList'
import { ANALYTICS_SUGGESTED_PROMPTS, type Mode } from './messages'
import { HELP_PORTAL_LABELS } from './portalLabels'
import { type Draft, NO_DRAFT, QuestionForm } from './QuestionForm'
import { RatingPanel } from './RatingPanel'
import { portalOf, rateSession } from './sessions'
import { useConversation } from './useConversation'

const MODES: { value: Mode; label: string }[] = [
  { value: 'help', label: 'Help' },
  { value: 'analytics', label: 'Analytics' },
]

/** Above the shortcuts of a phone, and above what stands at a page's foot: what waits to be saved, or the total of a list. */
const CORNER = [
  'fixed right-3 bottom-[calc(var(--foot)+0.75rem)] z-30 print:hidden',
  'in-[body:has([data-fills-page]_tfoot)]:bottom-[calc(var(--foot)+3.5rem)]',
  'in-[body:has([data-foot-bar])]:bottom-18',
].join(' ')

/** The help that floats over every page of the back office. */
export default function ZippiHelpBubble() {
  const { user } = useAuth()
  return user && <Assistant key={user.id} userId={user.id} />
}

function Assistant({ userId }: { userId: string }) {
  const [size, setSize] = useState<'closed' | 'small' | 'open'>('closed')
  const actions = useConversation(userId)
  useOperatorMessages(userId, (from, text) => {
    actions.add({ role: 'assistant', content: `📣 **Message from ${from}:**\n\n${text}` })
    setSize('open')
    notify.info(`New message from ${from}`)
  })
  const { context } = usePortalContext()
  const isAnalytics = actions.conversation.mode === 'analytics'

  if (size === 'closed') {
    return (
      <button
        type="button"
        data-in-corner
        title="Ask Zippi"
        aria-label="Ask Zippi"
        className={cn(
          CORNER,
          'focus-ring pressable grid size-11 place-items-center rounded-full bg-foreground text-background shadow-popup',
        )}
        onClick={() => setSize('open')}
      >
        <Bot aria-hidden className="size-5" />
      </button>
    )
  }
  if (size === 'small') {
    return (
      <section
        data-in-corner
        aria-label="Zippi"
        className={cn(
          CORNER,
          'flex items-center gap-2 rounded-lg border bg-card py-1 pr-1 pl-3 shadow-popup',
        )}
      >
        <span className="font-semibold text-sm">Zippi</span>
        <Badge variant="secondary">{isAnalytics ? 'Analytics' : HELP_PORTAL_LABELS[portalOf(context)]}</Badge>
        <Tool label="Restore" icon={<Maximize2 />} onClick={() => setSize('open')} />
        <Tool label="Close" icon={<X />} onClick={() => setSize('closed')} />
      </section>
    )
  }
  return <Panel userId={userId} actions={actions} onSize={setSize} />
}

interface PanelProps {
  userId: string
  actions: ReturnType<typeof useConversation>
  onSize: (size: 'closed' | 'small') => void
}

function Panel({ userId, actions, onSize }: PanelProps) {
  const { conversation, ask, restart, reopen, mailTranscript, openTicket } = actions
  const { mode, messages, isAnswering, sessionId } = conversation
  const [view, setView] = useState<'chat' | 'rating' | 'history'>('chat')
  const [draft, setDraft] = useState(NO_DRAFT)
  const { branchId } = usePortalContext().context
  const field = useRef<HTMLInputElement>(null)
  const isBegun = messages.length > 1
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field was out of use while an answer came
  useEffect(() => {
    if (view !== 'history') field.current?.focus()
  }, [view, mode, isAnswering])

  function begin(next: Mode = mode) {
    restart(next)
    setView('chat')
    if (next !== mode) setDraft(NO_DRAFT)
  }

  function send({ text, picture }: Draft) {
    setDraft(NO_DRAFT)
    void ask(text, picture)
  }

  return (
    <section
      data-in-corner
      aria-label="Zippi"
      className={cn(
        CORNER,
        'flex h-140 max-h-[calc(100dvh-var(--foot)-4.5rem)] w-100 max-w-[calc(100vw-1.5rem)] flex-col rounded-lg border bg-card text-card-foreground shadow-popup',
      )}
    >
      <header className="flex items-center border-b py-1 pr-1 pl-3">
        <h2 className="grow font-semibold text-sm">Zippi</h2>
        <Tool
          label="Chat history"
          icon={<History />}
          onClick={() => setView(view === 'history' ? 'chat' : 'history')}
        />
        <Tool
          label="New chat"
          icon={<MessageSquarePlus />}
          onClick={() => (isBegun && view !== 'rating' ? setView('rating') : begin())}
        />
        <Tool label="Minimise" icon={<Minus />} onClick={() => onSize('small')} />
        <Tool label="Close" icon={<X />} onClick={() => onSize('closed')} />
      </header>
      <SegmentedToggle
        className="border-b px-3 py-2"
        options={MODES}
        value={mode}
        onChange={(next) => next !== mode && begin(next)}
      />
      {view === 'rating' && (
        <RatingPanel
          onSkip={() => begin()}
          onSubmit={(rating) => {
            if (sessionId) void rateSession(sessionId, rating)
            begin()
          }}
          onEmail={mailTranscript}
          onTicket={openTicket}
        />
      )}
      {view === 'history' && (
        <ChatHistory
          userId={userId}
          onBack={() => setView('chat')}
          onChoose={(id) => {
            setView('chat')
            void reopen(id)
          }}
        />
      )}
      {view === 'chat' && (
        <>
          <MessageList messages={messages} isAnswering={isAnswering} />
          {mode === 'analytics' && !isBegun && <Prompts onChoose={(text) => send({ text, picture: null })} />}
          {messages.length > 2 && !isAnswering && (
            <div className="flex gap-1 px-2 pb-1">
              <Button variant="ghost" size="sm" onClick={mailTranscript}>
                <Mail />
                Email
              </Button>
              <Button variant="ghost" size="sm" onClick={openTicket}>
                <Ticket />
                Support Ticket
              </Button>
            </div>
          )}
          <QuestionForm
            mode={mode}
            draft={draft}
            onDraft={(change) => setDraft((current) => ({ ...current, ...change }))}
            onSend={() => send(draft)}
            isAnswering={isAnswering}
            field={field}
          />
          {mode === 'analytics' && (
            <div className="flex gap-1.5 px-3 pb-2">
              <Badge variant="secondary">Governed metrics</Badge>
              <Badge variant="secondary">Row-level secure</Badge>
              {branchId && <Badge variant="secondary">Branch-scoped</Badge>}
            </div>
          )}
        </>
      )}
    </section>
  )
}

const Tool = ({ label, icon, onClick }: { label: string; icon: ReactNode; onClick: () => void }) => (
  <Button
    variant="ghost"
    size="icon"
    title={label}
    aria-label={label}
    className="text-muted-foreground"
    onClick={onClick}
  >
    {icon}
  </Button>
)

const Prompts = ({ onChoose }: { onChoose: (prompt: string) => void }) => (
  <div className="grid justify-items-start gap-1 px-3 pb-2">
    <p className="text-muted-foreground text-xs">Try asking:</p>
    {ANALYTICS_SUGGESTED_PROMPTS.map((prompt) => (
      <Button key={prompt} variant="outline" size="sm" onClick={() => onChoose(prompt)}>
        {prompt}
      </Button>
    ))}
  </div>
)

interface OperatorMessage {
  message?: string
  from_name?: string
}

/** Only operators can speak on a person's own channel. */
function useOperatorMessages(userId: string, onMessage: (from: string, text: string) => void) {
  const latest = useRef(onMessage)
  latest.current = onMessage
  useEffect(() => {
    const channel = backendClient
      .channel(`zippi-dm-${userId}`, { config: { private: true } })
      .on('broadcast', { event: 'admin_message' }, ({ payload }: { payload?: OperatorMessage }) => {
        if (payload?.message) latest.current(payload.from_name || 'Tillora team', payload.message)
      })
      .subscribe()
    return () => void backendClient.removeChannel(channel)
  }, [userId])
}
