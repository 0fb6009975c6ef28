import { History, Mail, MessageSquarePlus, Minus, Ticket, X } from 'lucide-react'
import { type Dispatch, type ReactNode, type SetStateAction, useEffect, useRef } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Badge } from '@/ui/figures/Badge'
import { ChatHistory } from './ChatHistory'
import { MessageList } from './MessageList'
import { ANALYTICS_SUGGESTED_PROMPTS, type Mode } from './messages'
import { type Draft, NO_DRAFT, QuestionForm } from './QuestionForm'
import { RatingPanel } from './RatingPanel'
import { rateSession } from './sessions'
import type { useConversation } from './useConversation'

export type HelpView = 'chat' | 'rating' | 'history'

const MODES: { value: Mode; label: string }[] = [
  { value: 'help', label: 'Help' },
  { value: 'analytics', label: 'Analytics' },
]

/** Above the shortcuts of a phone, and above what stands at a page's foot: what waits to be saved, or the total of a list. */
export const CORNER = [
  'fixed right-3 bottom-[calc(var(--foot)+0.75rem)] z-30 print:hidden',
  'in-[body:has([data-fills-page]_tfoot)]:bottom-[calc(var(--foot)+3.5rem)]',
  'in-[body:has([data-foot-bar])]:bottom-18',
].join(' ')

interface HelpPanelProps {
  userId: string
  actions: ReturnType<typeof useConversation>
  view: HelpView
  setView: (view: HelpView) => void
  draft: Draft
  setDraft: Dispatch<SetStateAction<Draft>>
  onSize: (size: 'closed' | 'small') => void
}

export function HelpPanel({ userId, actions, view, setView, draft, setDraft, onSize }: HelpPanelProps) {
  const { conversation, ask, restart, reopen, mailTranscript, openTicket } = actions
  const { mode, messages, isAnswering, sessionId } = conversation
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
          <MessageList
            messages={messages}
            isAnswering={isAnswering}
            // On a phone the panel covers the page that it leads to.
            onFollow={() => window.matchMedia('(width < 40rem)').matches && onSize('small')}
          />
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

export const Tool = ({ label, icon, onClick }: { label: string; icon: ReactNode; onClick: () => void }) => (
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
