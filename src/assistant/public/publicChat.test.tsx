/*
 * Walks once through the whole public chat: the details form and its refusals, a streamed answer,
 * a refused request, and closing. Only fetch and console.error are replaced, so widget, hook and
 * checks run together. The steps build on one another: the replies are used up in order, and the
 * requests compared at the end depend on everything before.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import PublicChatWidget from './PublicChatWidget'

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })

it('asks who is there, answers, apologises, and closes at once', async () => {
  const sent: Record<string, unknown>[] = []
  const replies = [
    new Response('data: {"choices":[{"delta":{"content":"Hello"}}]}\n', {
      headers: { 'X-Conversation-Id': 'c1' },
    }),
    Response.json({ error: 'Too many' }, { status: 429, headers: { 'X-Conversation-Id': 'c2' } }),
  ]
  // Records each body, then hands out the next prepared reply: first the stream, then the 429.
  vi.stubGlobal('fetch', (_: string, { body }: { body: string }) => {
    sent.push(JSON.parse(body))
    const reply = replies.shift()
    // The end of a conversation never gets an answer here.
    return reply ? Promise.resolve(reply) : new Promise(() => {})
  })
  // The refused request is logged by the hook, which would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  render(<PublicChatWidget />)
  press('Chat with Zippi')
  expect(screen.getByLabelText('Full Name *')).toHaveFocus()
  press('Start Chat')
  expect(screen.getByRole('alert').textContent).toBe('Please fill in all fields to continue.')
  type('Full Name *', 'Thandi Nkosi')
  type('Phone Number *', 'tomorrow')
  // The phone is wrong too, but the email is checked first, so its message is the one expected.
  for (const email of ['thandi', 'thandi@example', 'thandi@example.', 'a@b@c.za']) {
    type('Email *', email)
    press('Start Chat')
    expect(screen.getByRole('alert').textContent).toBe('Please enter a valid email address.')
  }
  type('Email *', 'thandi@example.co.za')
  press('Start Chat')
  expect(screen.getByRole('alert').textContent).toBe('Please enter a valid phone number.')
  type('Phone Number *', '082 555 0199')
  press('Start Chat')
  screen.getByText(/^Hi Thandi! 👋/)

  type('Message', ' Price? ')
  press('Send')
  await screen.findByText('Hello')
  type('Message', 'And now?')
  press('Send')
  await screen.findByText(/^Sorry, I'm having a moment!/)
  press('Close chat')
  expect(screen.getByRole('button', { name: 'Chat with Zippi' })).toHaveFocus()
  // The second request carries the id from the first reply. The third carries c2, which shows that
  // the id is taken even from a refused reply.
  expect(sent).toMatchObject([
    { conversation_id: null, messages: [{ role: 'assistant' }, { role: 'user', content: 'Price?' }] },
    { conversation_id: 'c1' },
    { action: 'end_conversation', conversation_id: 'c2', visitor_info: { phone: '082 555 0199' } },
  ])
  // Greeting, 'Price?', 'Hello', 'And now?' and the apology.
  expect(sent[2]!.messages).toHaveLength(5)
})
