import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { memberCsv } from './MemberExport'
import { MemberSheet } from './MemberSheet'
import { filterTimeline, type MemberEvent, WHOLE_TIMELINE } from './timeline'

const app = vi.hoisted(() => ({ invokeAppOperations: vi.fn() }))
vi.mock('../app/appOperations', () => ({ ...app, centreKey: (...key: unknown[]) => key }))

const memberNamed = (name: string) => ({
  patron: { id: name, name, email: null, loyalty_points: 0 },
  profile: { id: `profile-${name}`, member_code: null, email: null, status: 'active' },
  wallet: { postedBalanceCents: 0, availableBalanceCents: 0 },
  deletionRequests: [],
  tickets: [],
  consents: [],
  purchases: { summary: {}, topItems: [] },
  orders: { app: [], inStore: [] },
  timeline: [],
  mayMoveMoney: true,
})

it('forgets the credit that was typed for one member when the next is opened', async () => {
  app.invokeAppOperations.mockImplementation(async (_action, _company, { patronId }) => memberNamed(patronId))
  const sheet = (patronId: string) => (
    <QueryClientProvider client={client}>
      <MemberSheet customerId="shop" patronId={patronId} onClose={() => {}} />
    </QueryClientProvider>
  )
  const client = new QueryClient()
  const { rerender } = render(sheet('Anna'))
  const amount = async () => {
    await userEvent.click(await screen.findByRole('button', { name: 'Top up wallet' }))
    return screen.findByLabelText(/^Amount/)
  }
  await userEvent.type(await amount(), '500')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(await amount()).toHaveValue('500')
  rerender(sheet('Ben'))
  await screen.findByText('Ben')
  expect(await amount()).toHaveValue('')
})

const event = (id: string, more: Partial<MemberEvent>): MemberEvent => ({
  ...{ id, kind: 'wallet', title: 'Paid', detail: null, at: null, source: 'Ledger', amountCents: null },
  ...more,
})
const EVENTS = [
  event('late', { at: '2026-03-31T22:00:00Z', detail: 'EFT 12' }),
  event('in time', { at: '2026-03-31T21:59:59Z', kind: 'topup' }),
  event('undated', {}),
]

it.each([
  ['all', {}, ['late', 'in time', 'undated']],
  ['until a day of South Africa', { to: '2026-03-31' }, ['in time', 'undated']],
  ['from a day, which drops what has none', { from: '2026-04-01' }, ['late']],
  ['by kind', { kind: 'topup' }, ['in time']],
  ['by a text across title and detail', { search: ' paid eft ' }, ['late']],
])('filters a timeline: %s', (_what, filter, left) => {
  expect(filterTimeline(EVENTS, { ...WHOLE_TIMELINE, ...filter }).map(({ id }) => id)).toEqual(left)
})

it('writes names into a file so that no spreadsheet runs them', () => {
  const rows = [{ id: '1', name: '=HYPERLINK("http://x")' }] as unknown as Parameters<typeof memberCsv>[0]
  expect(memberCsv(rows)).toBe('\uFEFFid,name\r\n"1","\'=HYPERLINK(""http://x"")"')
  expect(memberCsv([])).toBe('\uFEFFid,name')
})
