/*
 * Runs the open assistant conversation for a component: it asks questions, streams in replies,
 * saves, reopens, and sends transcripts or tickets. The current state lives in a ref, for code
 * that goes on after an await, and in React state, for drawing; open writes both. Each opened
 * conversation has its own key, and ask passes its changes through change with the key it began
 * with, so a reply that arrives late can't land in a newer conversation. A question goes from ask
 * through request to the server, and the finished reply to saveSession.
 */
import { useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { menuForRole, menusToText } from '@/frame/navigation/navigation'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { fragmentsOf } from '@/shared/replyStream'
import { notify } from '@/ui/layers/toast'
import { askAssistant } from '../askAssistant'
import { greetingOf, type Message, type Mode, sentMessages, transcriptOf, userMessage } from './messages'
import { portalOf, readSession, saveSession } from './sessions'

export interface Conversation {
  /** Tells apart what was opened one after the other: a late reply belongs to its own conversation. */
  key: number
  /**
   * Decides the greeting and which server function gets the questions.
   */
  mode: Mode
  messages: Message[]
  /** The row in which it is kept; null until its first save. */
  sessionId: string | null
  /**
   * True from the question until its reply has been saved or has failed; ask refuses new questions
   * meanwhile.
   */
  isAnswering: boolean
}

type Action = 'email_transcript' | 'create_ticket'

/**
 * The key defaults to 0 for the first conversation only. Later callers pass the current key plus
 * one, or late replies would be taken for their own.
 */
const begun = (mode: Mode, key = 0): Conversation => ({
  key,
  mode,
  messages: [greetingOf(mode)],
  sessionId: null,
  isAnswering: false,
})

/**
 * Asked anew for every request, since a token can be renewed while the page is open. Undefined
 * when nobody is signed in.
 */
const tokenNow = async () => (await backendClient.auth.getSession()).data.session?.access_token

/** Why a reply failed, in the server's own words where it has any. */
async function problemIn(response: Response): Promise<string> {
  // A body that isn't JSON gives 'Unknown error'; JSON without an error text gives 'Something went
  // wrong'.
  const reply = (await response.json().catch(() => ({ error: 'Unknown error' }))) as { error?: string }
  return reply.error || 'Something went wrong'
}

/** The one conversation that is open, with all that can be done with it. */
export function useConversation(userId: string) {
  const { context } = usePortalContext()
  const { userRole } = useAuth()
  const { pathname, search } = useLocation()
  const canOpen = useCanOpen()
  // The ref changes at once, the state only with the next drawing. Code that decides something
  // must read the ref.
  const latest = useRef(begun('help'))
  const [conversation, draw] = useState(latest.current)
  /** A second press would open a second ticket. */
  const isSending = useRef(false)

  function open(next: Conversation) {
    latest.current = next
    draw(next)
  }

  /** Does nothing once another conversation has been opened. */
  function change(key: number, update: (current: Conversation) => Partial<Conversation>) {
    // If a question was asked under key 3 and the person has since restarted, the current key is 4
    // and the update is dropped.
    const current = latest.current
    if (current.key === key) open({ ...current, ...update(current) })
  }

  const place = { customer_id: context.tenantId ?? null, branch_id: context.branchId ?? null }

  // Gives the name of the server function and its body, in the order in which askAssistant takes
  // them. Analytics questions go without page or menu; help questions describe where the person is
  // and what he can open.
  function request(mode: Mode, messages: readonly Message[]): [string, object] {
    const sent = sentMessages(messages)
    if (mode === 'analytics') {
      // Spreading an undefined tenant adds nothing, so tenant_id is then left out of the body
      // instead of being sent as null.
      const tenant = context.tenantId && { tenant_id: context.tenantId }
      return ['ask-tillora', { messages: sent, branch_id: place.branch_id, ...tenant }]
    }
    // The menu is narrowed to the entries that canOpen allows, so that the help describes pages
    // this person can reach.
    const portal_type = portalOf(context)
    const menu = menuForRole(portal_type, userRole).map((group) => ({
      ...group,
      items: group.items.filter(({ path }) => canOpen(path)),
    }))
    const navigation_context = menusToText(menu)
    return [
      'zippie-help',
      { messages: sent, page_context: pathname + search, ...place, portal_type, navigation_context },
    ]
  }

  async function ask(typed: string, picture: string | null = null) {
    // Taken once, before the first await. The key and the row id must stay those of the
    // conversation in which the question was asked, whatever is opened meanwhile.
    const { key, mode, sessionId, isAnswering, messages: before } = latest.current
    if (isAnswering || (!typed.trim() && !picture)) return
    const messages = [...before, userMessage(typed, picture)]
    // Comes before the first await, so a second call finds isAnswering already set in the ref.
    change(key, () => ({ messages, isAnswering: true }))
    try {
      const token = await tokenNow()
      // The early returns still pass through finally, which lets the person ask again. The
      // question stays on the screen.
      if (!token) return void notify.error('Please log in to use Zippi')
      const response = await askAssistant(...request(mode, messages), token)
      if (!response.ok) return void notify.error(await problemIn(response))
      if (!response.body) throw new Error('No response body')
      let reply: Message = { role: 'assistant', content: '' }
      for await (const fragment of fragmentsOf(response.body)) {
        // The message as it was last drawn, kept so that it can be found by identity. With 'Hel'
        // and then 'lo', the first fragment adds a message 'Hel', and the second swaps that very
        // object for 'Hello'. Anything added after it in the meantime keeps its place.
        const shorter = reply
        reply = { role: 'assistant', content: shorter.content + fragment }
        change(key, (current) => ({
          messages: shorter.content
            ? current.messages.map((message) => (message === shorter ? reply : message))
            : [...current.messages, reply],
        }))
      }
      // Reached only when the whole reply has come; a broken stream goes to catch and saves
      // nothing. It saves even if another conversation is open by now, but the new row id is then
      // ignored by change.
      const saved = await saveSession(sessionId, [...messages, reply], { userId, context })
      change(key, () => ({ sessionId: saved }))
    } catch (error) {
      console.error('Zippi error:', error)
      notify.error('Failed to get a response from Zippi')
    } finally {
      change(key, () => ({ isAnswering: false }))
    }
  }

  /** Sends the conversation to the person himself, or to the support desk; gives the reply, or null. */
  async function send(
    action: 'email_transcript' | 'create_ticket',
  ): Promise<{ ticket_number?: string } | null> {
    // A ref and not state, because two presses can come before the next drawing.
    if (isSending.current) return null
    isSending.current = true
    try {
      return await sendNow(action)
    } finally {
      isSending.current = false
    }
  }

  async function sendNow(action: Action): Promise<{ ticket_number?: string } | null> {
    const { messages, sessionId } = latest.current
    const token = await tokenNow()
    if (!token) return null
    const transcript = transcriptOf(messages)
    // Only a ticket needs the page and the place.
    const where = action === 'create_ticket' ? { page_context: pathname + search, ...place } : {}
    const response = await askAssistant(
      'zippie-help',
      { action, session_id: sessionId, transcript, ...where },
      token,
    )
    // Thrown so that the two callers show their own message of failure.
    if (!response.ok) throw new Error(await problemIn(response))
    return response.json()
  }

  return {
    conversation,
    ask,
    // Keeps the present mode unless another is given. Going through a new key also leaves a
    // running reply behind.
    restart: (mode: Mode = latest.current.mode) => open(begun(mode, latest.current.key + 1)),
    async reopen(id: string) {
      const { mode, key } = latest.current
      const messages = await readSession(id)
      // While the row was being read the person may have opened something else, which must not be
      // replaced. Messages that can't be read leave the present conversation as it is.
      if (!messages || latest.current.key !== key) return
      // Rows are stored without a greeting, so it is put back in front. The row id comes along,
      // and further questions update that row.
      open({ ...begun(mode, key + 1), messages: [greetingOf(mode), ...messages], sessionId: id })
    },
    /** A message that comes from somebody else than the assistant. */
    add: (message: Message) =>
      change(latest.current.key, ({ messages }) => ({ messages: [...messages, message] })),
    // Without a token, or while another sending is under way, send gives null and no message
    // appears.
    async mailTranscript() {
      try {
        if (await send('email_transcript')) notify.success('Chat transcript emailed to you!')
      } catch {
        notify.error('Failed to send email')
      }
    },
    async openTicket() {
      try {
        const ticket = await send('create_ticket')
        if (ticket) notify.success(`Support ticket ${ticket.ticket_number} created!`)
      } catch {
        notify.error('Failed to create support ticket')
      }
    },
  }
}
