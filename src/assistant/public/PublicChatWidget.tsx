/*
 * Draws the floating chat button of the public site and the panel it opens. The panel first shows
 * a form for the visitor's details; once they pass the check, chat.begin sets the visitor and the
 * conversation takes the form's place. The hook and the typed details belong to the outer
 * component, so they outlast the panel: closing it removes only what is drawn, and opening it
 * again goes on where it stopped. Every closing also calls chat.end, which reports the
 * conversation.
 */
import { Bot, LoaderCircle, MessageCircle, Send, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { useChat } from './useChat'
import { problemOf, type Visitor } from './visitor'

const NOBODY: Visitor = { name: '', email: '', phone: '' }

/** The assistant of the public site: it answers whoever says how he can be reached. */
export default function PublicChatWidget() {
  const [open, setOpen] = useState(false)
  // Kept here and not in VisitorForm, which goes away when the panel closes, so a half-filled form
  // is still there on the next opening.
  const [typed, setTyped] = useState(NOBODY)
  const chat = useChat()
  const launcher = useRef<HTMLButtonElement>(null)
  // Remembers the state before the last change, so that the first drawing, when the panel is also
  // closed, doesn't pull the focus to the button.
  const wasOpen = useRef(false)
  useEffect(() => {
    // The button isn't on the page while the panel is open. By the time the effect runs it has
    // been drawn again, so the ref is set. Without this the keyboard focus would be lost along
    // with the panel.
    if (wasOpen.current && !open) launcher.current!.focus()
    wasOpen.current = open
  }, [open])

  // Serves both the close button and Escape. The panel goes at once; the report of the
  // conversation isn't waited for.
  function close() {
    setOpen(false)
    chat.end()
  }

  // Button and panel are never on the page together.
  if (!open) {
    return (
      <button
        ref={launcher}
        type="button"
        data-theme="navy"
        aria-label="Chat with Zippi"
        className="focus-ring pressable fixed right-4 bottom-4 z-40 grid size-14 place-items-center rounded-full bg-primary text-primary-foreground shadow-popup"
        onClick={() => setOpen(true)}
      >
        <MessageCircle aria-hidden className="size-6" />
        <span className="absolute top-0.5 right-0.5 size-3 rounded-full bg-green-500 motion-safe:animate-pulse" />
      </button>
    )
  }
  return (
    <section
      data-theme="white"
      aria-label="Zippi"
      onKeyDown={({ key }) => key === 'Escape' && close()}
      className="fixed right-4 bottom-4 z-40 flex h-130 max-h-[calc(100dvh-4rem)] w-95 max-w-[calc(100vw-2rem)] flex-col overflow-hidden rounded-lg border border-border bg-card text-foreground shadow-popup"
    >
      <header data-theme="navy" className="flex items-center gap-3 bg-background p-3 text-foreground">
        <Bot aria-hidden className="size-6 text-primary" />
        <h2 className="grow font-semibold text-sm leading-tight">
          Zippi
          <span className="block font-normal text-muted-foreground text-xs">Tillora Assistant</span>
        </h2>
        <Button variant="ghost" size="icon" aria-label="Close chat" onClick={close}>
          <X />
        </Button>
      </header>
      {chat.visitor ? (
        <Chat {...chat} />
      ) : (
        <VisitorForm typed={typed} onType={setTyped} onStart={chat.begin} />
      )}
    </section>
  )
}

/**
 * Being constant, each name is known to be a key of Visitor, which lets the form read and write
 * typed[name] without a cast. What stands beside name and label is handed to Input as it is, so a
 * new property here must be one that Input takes.
 */
const FIELDS = [
  {
    name: 'name',
    label: 'Full Name *',
    type: 'text',
    placeholder: 'Thandi Nkosi',
    autoComplete: 'name',
    maxLength: 100,
  },
  {
    name: 'email',
    label: 'Email *',
    type: 'email',
    placeholder: 'thandi@example.co.za',
    autoComplete: 'email',
    maxLength: 254,
  },
  {
    name: 'phone',
    label: 'Phone Number *',
    type: 'tel',
    placeholder: '+27 82 555 0100',
    autoComplete: 'tel',
  },
] as const

interface VisitorFormProps {
  typed: Visitor
  onType: (typed: Visitor) => void
  /**
   * Called only with details in which problemOf found nothing.
   */
  onStart: (visitor: Visitor) => void
}

/**
 * The browser's own checks are turned off by noValidate, so that problemOf alone decides and its
 * words appear in the form. The details themselves belong to the parent; only the problem is kept
 * here.
 */
function VisitorForm({ typed, onType, onStart }: VisitorFormProps) {
  const [problem, setProblem] = useState<string | null>(null)
  function start(event: FormEvent) {
    event.preventDefault()
    const found = problemOf(typed)
    // Also clears the last problem when nothing is found. Typing alone doesn't clear it.
    setProblem(found)
    if (!found) onStart(typed)
  }
  return (
    <form noValidate className="flex min-h-0 grow flex-col gap-3 overflow-y-auto p-4" onSubmit={start}>
      <div>
        <h3 className="font-semibold">Welcome! 👋</h3>
        <p className="text-muted-foreground text-sm">
          Please share your details so we can assist you better.
        </p>
      </div>
      {FIELDS.map(({ name, label, ...field }) => (
        <div key={name} className="grid gap-1">
          <Label htmlFor={`chat-${name}`}>{label}</Label>
          <Input
            id={`chat-${name}`}
            autoFocus={name === 'name'}
            value={typed[name]}
            onValueChange={(text) => onType({ ...typed, [name]: text })}
            {...field}
          />
        </div>
      ))}
      {problem && (
        <p role="alert" className="text-destructive text-sm">
          {problem}
        </p>
      )}
      <Button type="submit">Start Chat</Button>
      <p className="text-muted-foreground text-xs">Your info helps our team follow up if needed.</p>
    </form>
  )
}

/**
 * Shows the conversation and takes the next message. The turning icon appears only while the last
 * message is the visitor's own: the first piece of a reply adds an assistant message, which takes
 * its place although waiting is still true.
 */
function Chat({ messages, waiting, ask }: Pick<ReturnType<typeof useChat>, 'messages' | 'waiting' | 'ask'>) {
  const [text, setText] = useState('')
  const list = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is new is seen
  useEffect(() => {
    // Each piece of a reply makes a new messages array, so the list keeps following the end while
    // the text grows.
    list.current!.scrollTop = list.current!.scrollHeight
  }, [messages])
  useEffect(() => {
    // Runs on the first drawing and after each answer. The field is disabled while waiting and
    // can't hold the focus then, so it has to be given back.
    if (!waiting) field.current?.focus()
  }, [waiting])
  return (
    <>
      <div
        ref={list}
        role="log"
        aria-label="Conversation"
        className="flex min-h-0 grow flex-col gap-3 overflow-y-auto p-4 text-sm"
      >
        {messages.map(({ role, content }, at) => (
          <p
            // Messages are only ever added at the end.
            // biome-ignore lint/suspicious/noArrayIndexKey: see above
            key={at}
            className={cn(
              'max-w-[85%] whitespace-pre-wrap rounded-lg px-3 py-2 wrap-anywhere',
              role === 'user' ? 'self-end bg-primary text-primary-foreground' : 'self-start bg-muted',
            )}
          >
            {content}
          </p>
        ))}
        {waiting && messages.at(-1)?.role === 'user' && (
          <p className="self-start rounded-lg bg-muted px-3 py-2">
            <LoaderCircle aria-label="Zippi is answering" className="size-4 motion-safe:animate-spin" />
          </p>
        )}
      </div>
      <form
        className="grid gap-2 border-border border-t p-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew, which
          // would end the conversation.
          event.preventDefault()
          // Only the next drawing sees the empty field; text in this call is still what was typed,
          // so ask gets the full message. ask catches its own failures, hence no handling here.
          setText('')
          void ask(text)
        }}
      >
        <div className="flex gap-2">
          <Input
            ref={field}
            aria-label="Message"
            autoComplete="off"
            maxLength={2000}
            placeholder="Type your message..."
            value={text}
            onValueChange={setText}
            disabled={waiting}
          />
          <Button type="submit" size="icon" aria-label="Send" disabled={waiting || !text.trim()}>
            <Send />
          </Button>
        </div>
        <p className="text-muted-foreground text-xs">
          Zippi may not always be accurate. Contact us for detailed info.
        </p>
      </form>
    </>
  )
}
