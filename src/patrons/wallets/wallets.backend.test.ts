import { afterAll, expect, it, vi } from 'vitest'
import { insert as insertInto } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { saveAppSettings } from '../app/control/appSettings'
import { foundMembers, loadCredit, walletOf } from './memberWallets'
import { moveTicket, ticketsOf } from './walletOperations'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

const operator = await newPerson(backend, 'super_admin')
core.backendClient = await clientFor(backend, operator)

it('finds a member however he is typed, and loads one credit for one key', async () => {
  const { id: customer_id } = await newTenant(backend)
  await insert('patron_app_profiles', { customer_id, full_name: 'Anna (50%, ex)', phone: '+27821234567' })
  await insert('patron_app_profiles', { customer_id, full_name: 'Ben', phone: '0729999999' })
  const found = async (text: string) =>
    (await foundMembers(customer_id, text).queryFn()).map(({ full_name }) => full_name)
  const searches = ['082 123 4567', '(50%, EX)', '%,full_name.not.is.null', '+27729999999']
  expect(await Promise.all(searches.map(found))).toEqual([
    ['Anna (50%, ex)'],
    ['Anna (50%, ex)'],
    [],
    ['Ben'],
  ])

  const [anna] = await foundMembers(customer_id, 'anna').queryFn()
  expect(await walletOf(anna!).queryFn()).toBeNull()
  const load = { customerId: customer_id, profileId: anna!.id, amount: '12.5', reason: 'Paid', key: 'k1' }
  expect(await loadCredit(load)).toEqual({ balance: 12.5, replayed: false })
  expect(await loadCredit(load)).toEqual({ balance: 12.5, replayed: true })
  expect(await walletOf(anna!).queryFn()).toMatchObject({ balance: 12.5, status: 'active' })
  const { rows } = await backend.context.db.query(
    'select action_type, actor_id, metadata from internal.app_trail where customer_id = $1',
    [customer_id],
  )
  expect(rows).toEqual([
    { action_type: 'wallet.credited', actor_id: operator.id, metadata: { amount: 12.5, reason: 'Paid' } },
  ])
})

it('moves a ticket on from where it was seen, and notes each step', async () => {
  const { id: customer_id } = await newTenant(backend)
  const id = await insert('patron_support_tickets', { customer_id, subject: 'Help' })
  const move = (from: string, to: 'resolved' | 'closed', note = ' ') =>
    moveTicket({ ticket: { id, status: from }, to, note, by: operator.id })
  await move('open', 'resolved')
  await expect(move('open', 'closed')).rejects.toThrow('changed in the meantime')
  await move('resolved', 'closed', 'Told her ')
  const { rows } = await backend.context.db.query(
    `select from_status, to_status, note, actor_user_id, resolved_at is not null and closed_at is not null as "isDone"
     from patron_support_ticket_events join patron_support_tickets on patron_support_tickets.id = ticket_id
     where ticket_id = $1 order by patron_support_ticket_events.created_at`,
    [id],
  )
  const step = { actor_user_id: operator.id, isDone: true }
  expect(rows).toEqual([
    { ...step, from_status: 'open', to_status: 'resolved', note: null },
    { ...step, from_status: 'resolved', to_status: 'closed', note: 'Told her' },
  ])
  expect((await ticketsOf(customer_id, 'open')()).data).toEqual([])
})

it('says whose slug stands in the way, and keeps what somebody else has saved first', async () => {
  const [one, other] = [await newTenant(backend), await newTenant(backend)]
  const save = (customerId: string, tenant_slug: string) =>
    saveAppSettings(customerId)({
      id: crypto.randomUUID(),
      isNew: true,
      changes: { tenant_slug },
      seen: {},
    })
  await save(one.id, 'rusks')
  await expect(save(other.id, 'rusks')).rejects.toThrow('Another customer has this slug already.')
  await expect(save(one.id, 'biltong')).rejects.toThrow('Somebody else has saved the first settings')
})
