import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import { ServerFunctionError } from '@/core/serverFunctions'
import { AiVoiceAgentDialog } from './AiVoiceAgentDialog'
import type { StartVoiceCall } from './voiceService'

const outside = vi.hoisted(() => ({
  ensurePermission: vi.fn(),
  callServerFunction: vi.fn(),
  startVoiceCall: vi.fn(),
  toast: vi.fn(),
}))
vi.mock('@/backoffice/devicePermissions/useDevicePermissions', () => ({
  useDevicePermissions: () => ({ ensurePermission: outside.ensurePermission }),
}))
vi.mock('@/core/serverFunctions', async (actual) => ({
  ...(await actual<object>()),
  callServerFunction: outside.callServerFunction,
}))
vi.mock('@/core/backendClient', () => ({}))
vi.mock('./voiceService', () => ({ startVoiceCall: outside.startVoiceCall }))
vi.mock('@/ui/layers/toast', () => ({ toast: outside.toast, notify: {} }))

const end = vi.fn(async () => {})
beforeEach(async () => {
  vi.clearAllMocks()
  outside.ensurePermission.mockResolvedValue(true)
  outside.callServerFunction.mockResolvedValue({ token: 'token' })
  outside.startVoiceCall.mockResolvedValue({ end })
  render(<AiVoiceAgentDialog />)
  await press('AI Support')
})

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const told = () => outside.toast.mock.calls.map(([{ title }]) => title)

it('shows what is said, and hangs up', async () => {
  await press('Start AI Call')
  await screen.findByText('Live')
  const [token, events] = outside.startVoiceCall.mock.lastCall as Parameters<StartVoiceCall>
  expect(token).toBe('token')
  events.onSpeaking(true)
  events.onLine({ role: 'agent', text: 'Good day' })
  events.onLine({ role: 'user', text: 'My printer is silent' })
  await screen.findByText('Agent is speaking...')
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toEqual([
    'You: My printer is silent',
    'AI: Good day',
  ])
  await press('End Call')
  expect(end).toHaveBeenCalledOnce()
  expect(screen.getByText('Ready')).toBeInTheDocument()
  expect(screen.queryByRole('listitem')).toBeNull()
})

it('hears nobody who has hung up while it was connecting', async () => {
  let connect = (_call: object) => {}
  outside.startVoiceCall.mockReturnValue(new Promise((resolve) => (connect = resolve)))
  await press('Start AI Call')
  await vi.waitFor(() => expect(outside.startVoiceCall).toHaveBeenCalled())
  await press('End Call')
  connect({ end })
  await vi.waitFor(() => expect(end).toHaveBeenCalledOnce())
  expect(screen.getByText('Ready')).toBeInTheDocument()

  let answer = (_token: object) => {}
  outside.callServerFunction.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await press('Start AI Call')
  await press('End Call')
  answer({ token: 'late' })
  await Promise.resolve()
  expect(outside.startVoiceCall).toHaveBeenCalledOnce()
  expect(told()).toEqual([])
})

it('says why there is no call', async () => {
  outside.ensurePermission.mockResolvedValueOnce(false)
  await press('Start AI Call')
  expect(outside.callServerFunction).not.toHaveBeenCalled()

  const refusal = new ServerFunctionError('Not configured', 'refused', 200, {})
  outside.callServerFunction.mockRejectedValueOnce(refusal)
  await press('Start AI Call')
  await screen.findByText('Error')

  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  outside.startVoiceCall.mockRejectedValueOnce(new Error('No way through'))
  await press('Start AI Call')
  await vi.waitFor(() =>
    expect(told()).toEqual(['Microphone Required', 'AI Voice Agent Not Configured', 'Connection Failed']),
  )
})
