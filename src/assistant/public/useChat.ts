/*
 * Keeps the public chat's messages, visitor and conversation id, and exchanges them with the
 * server. begin must come first, as it sets the visitor and the greeting; ask then adds a question
 * and lets the reply grow piece by piece; end reports what was said. The messages are held in a
 * ref for requests and in state for drawing, and show changes both.
 */
import { useRef, useState } from 'react'
import { fragmentsOf } from '@/shared/replyStream'
import { OPERATOR_DETAILS } from '@/site/operator'
import { askAssistant } from '../askAssistant'
import { greetingFor, type Visitor } from './visitor'

export interface ChatMessage {
  role: 'user' | 'assistant'
  content: string
}

const APOLOGY = `Sorry, I'm having a moment! Please try again or reach out to us at ${OPERATOR_DETAILS.email}.`

/** A visitor's conversation. It lasts as long as the page. */
export function useChat() {
  const [visitor, setVisitor] = useState<Visitor | null>(null)
  const [waiting, setWaiting] = useState(false)
  const said = useRef<ChatMessage[]>([])
  const [messages, draw] = useState(said.current)
  // Null until a reply brings an id; the server then gets it back with each request.
  const id = useRef<string | null>(null)

  function show(next: ChatMessage[]) {
    said.current = next
    draw(next)
  }

  // Reads said.current and not messages, which inside ask would still lack the question just
  // added.
  const request = (more: object = {}) =>
    askAssistant('zippie-chat', {
      ...more,
      messages: said.current,
      conversation_id: id.current,
      visitor_info: visitor,
    })

  async function ask(typed: string) {
    if (!typed.trim() || waiting) return
    show([...said.current, { role: 'user', content: typed.trim() }])
    setWaiting(true)
    try {
      const response = await request()
      // Read before the status is checked, so a refused reply can set the id as well. Without the
      // header the old one stays.
      id.current = response.headers.get('X-Conversation-Id') ?? id.current
      if (!response.ok || !response.body) throw new Error(`status ${response.status}`)
      // Ends with the question. Each piece is drawn as this list plus all the text so far, so the
      // growing reply replaces itself.
      const before = said.current
      let content = ''
      for await (const fragment of fragmentsOf(response.body)) {
        content += fragment
        show([...before, { role: 'assistant', content }])
      }
    } catch (error) {
      console.error('The chat got no answer:', error)
      // Added to said.current, so a reply that broke off midway stays above the apology.
      show([...said.current, { role: 'assistant', content: APOLOGY }])
    } finally {
      setWaiting(false)
    }
  }

  return {
    visitor,
    messages,
    waiting,
    ask,
    begin(known: Visitor) {
      setVisitor(known)
      show([{ role: 'assistant', content: greetingFor(known) }])
    },
    /** Tells the people who sell the product what was said. The visitor doesn't wait for it, nor need he know that it failed. */
    end() {
      // Nothing is sent if no reply ever brought an id, or if there is only the greeting.
      if (id.current && said.current.length > 1) void request({ action: 'end_conversation' }).catch(() => {})
    },
  }
}
