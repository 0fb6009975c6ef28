import { act, renderHook } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { shownText } from './messages'
import { useConversation } from './useConversation'

interface Saved {
  id?: string
  messages: { role: string; content: string }[]
}

const backend = vi.hoisted(() => ({
  saved: [] as Saved[],
  replies: [] as ReadableStreamDefaultController<Uint8Array>[],
}))

vi.mock('@/core/portal/PortalProvider', () => ({
  usePortalContext: () => ({ context: { type: 'branch', tenantId: 'c1', branchId: 'b1' } }),
}))
vi.mock('@/frame/navigation/useNavigation', () => ({ useCanOpen: () => () => true }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ userRole: 'branch_manager' }) }))
vi.mock('@/core/backendClient', () => ({
  backendClient: {
    auth: { getSession: async () => ({ data: { session: { access_token: 'token' } } }) },
    from: () => ({
      insert: (row: Saved) => {
        const id = `s${backend.saved.push({ ...row, id: undefined })}`
        return { select: () => ({ single: async () => ({ data: { id } }) }) }
      },
      update: (row: Saved) => ({
        eq: (_: string, id: string) => ({ select: async () => backend.saved.push({ ...row, id }) }),
      }),
    }),
  },
}))

const asked = vi.fn()
beforeEach(() => {
  backend.saved = []
  backend.replies = []
  asked.mockReset()
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    asked(address.split('/').at(-1), JSON.parse(body))
    return new Response(new ReadableStream({ start: (reply) => void backend.replies.push(reply) }))
  })
})

const say = (reply: number, content: string) =>
  act(async () =>
    backend.replies[reply]!.enqueue(
      new TextEncoder().encode(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n`),
    ),
  )
const end = (reply: number) => act(async () => backend.replies[reply]!.close())

const open = () => renderHook(() => useConversation('u1'), { wrapper: MemoryRouter }).result
const textsOf = (opened: ReturnType<typeof open>) =>
  opened.current.conversation.messages.slice(1).map(shownText)

it('keeps a late reply out of the conversation that was opened since', async () => {
  const opened = open()
  await act(async () => void opened.current.ask('First?'))
  await say(0, 'The')
  act(() => opened.current.restart('analytics'))
  await act(async () => void opened.current.ask('Second?'))
  await say(0, ' first')
  await end(0)
  await say(1, 'The second')
  expect(textsOf(opened)).toEqual(['Second?', 'The second'])
  expect(opened.current.conversation).toMatchObject({ sessionId: null, isAnswering: true })
  await end(1)
  expect(backend.saved.map(({ id, messages }) => [id, messages[1]!.content])).toEqual([
    [undefined, 'The first'],
    [undefined, 'The second'],
  ])
  expect(opened.current.conversation).toMatchObject({ sessionId: 's2', isAnswering: false })
  expect(asked.mock.calls.map(([name]) => name)).toEqual(['zippie-help', 'ask-tillora'])
})

it('lets somebody else speak while a reply grows, and sends a picture once', async () => {
  const opened = open()
  await act(async () => void opened.current.ask('', 'data:image/png;base64,AAAA'))
  await say(0, 'I')
  act(() => opened.current.add({ role: 'assistant', content: 'Hello from Tillora' }))
  await say(0, ' see')
  await end(0)
  const about = 'Please look at this screenshot and help me.'
  expect(textsOf(opened)).toEqual([about, 'I see', 'Hello from Tillora'])
  expect(backend.saved[0]!.messages.map(({ content }) => content)).toEqual([about, 'I see'])

  await act(async () => void opened.current.ask('And now?'))
  const [first, second] = asked.mock.calls.map(([, body]) => JSON.stringify(body.messages))
  expect(first).toContain('AAAA')
  expect(second).not.toContain('AAAA')
  expect(second).toContain('Hello from Tillora')
})
