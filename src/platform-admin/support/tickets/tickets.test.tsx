import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { expect, it, vi } from 'vitest'
import { ServerFunctionError } from '@/core/serverFunctions'
import { FormDialog } from '@/ui/record/FormDialog'
import { OpenedTicket } from './OpenedTicket'
import type { SupportTicket } from './tickets'

const outside = vi.hoisted(() => ({ callServerFunction: vi.fn(), upload: vi.fn() }))
vi.mock('@/core/serverFunctions', async (actual) => ({
  ...(await actual<object>()),
  callServerFunction: outside.callServerFunction,
}))
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))
vi.mock('@/core/useTableNews', () => ({ useTableNews() {} }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'agent' } }) }))
vi.mock('./attachments', async (actual) => ({
  ...(await actual<object>()),
  uploadAttachment: outside.upload,
}))

// Left on the public pages: the address alone says that somebody waits for an answer.
const TICKET = {
  id: 't1',
  source: 'website',
  email_from: 'thandi@example.co.za',
  status: 'open',
  created_at: '2026-03-02T08:00:00Z',
} as SupportTicket
const onClose = vi.fn()

const Page = () => (
  <FormDialog open onClose={onClose}>
    <OpenedTicket ticket={TICKET} />
  </FormDialog>
)

function open() {
  vi.clearAllMocks()
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  client.setQueryData(['support_messages', TICKET.id], [])
  render(
    <QueryClientProvider client={client}>
      <RouterProvider router={createMemoryRouter([{ path: '/', Component: Page }])} />
    </QueryClientProvider>,
  )
  return screen.getByLabelText('Your answer')
}

it('sends an answer again as the same one, and corrected as another', async () => {
  const answer = open()
  outside.callServerFunction.mockRejectedValue(new ServerFunctionError('No answer', 'connection', null, {}))
  await userEvent.type(answer, 'Switch it on{Enter}{Enter}')
  expect(answer).toHaveValue('Switch it on')
  outside.callServerFunction.mockResolvedValue({ ok: true, stored: true, isMailed: true })
  await userEvent.type(answer, ' again{Enter}')
  await vi.waitFor(() => expect(answer).toHaveValue(''))
  const sent = outside.callServerFunction.mock.calls.map(([, body]) => body)
  expect(sent.map(({ message }) => message)).toEqual(['Switch it on', 'Switch it on', 'Switch it on again'])
  expect(sent[1].messageId).toBe(sent[0].messageId)
  expect(sent[2].messageId).not.toBe(sent[0].messageId)
})

it('sends no answer without the file that is on its way, and throws none away unasked', async () => {
  const answer = open()
  let arrive = (_path: string) => {}
  outside.upload.mockReturnValue(new Promise((resolve) => (arrive = resolve)))
  await userEvent.upload(screen.getByLabelText('Files'), new File(['x'], 'slip.png', { type: 'image/png' }))
  await userEvent.type(answer, 'See the picture{Enter}')
  expect(outside.callServerFunction).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  await userEvent.click(await screen.findByRole('button', { name: 'Keep editing' }))
  expect(onClose).not.toHaveBeenCalled()

  arrive('messages/t1/1-a.png')
  await screen.findByRole('button', { name: /^Remove/ })
  outside.callServerFunction.mockResolvedValue({ ok: true, stored: true, isMailed: true })
  await userEvent.type(answer, '{Enter}')
  expect(outside.callServerFunction.mock.lastCall?.[1]).toMatchObject({
    message: 'See the picture',
    attachments: ['messages/t1/1-a.png'],
  })
})
