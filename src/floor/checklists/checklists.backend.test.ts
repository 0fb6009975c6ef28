import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { saveTicks, tasksOfShift, withTicks } from './checklists'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const tenant = await newTenant(backend)
core.backendClient = await clientFor(backend, tenant.people.waiter)

const of = { branchId: tenant.branchId, date: '2027-01-01' }
const read = (shift: 'morning' | 'evening') => tasksOfShift({ ...of, shift }).queryFn()
const placesDone = (tasks: { done: boolean }[]) => tasks.flatMap(({ done }, place) => (done ? place : []))

it('keeps what several people tick on one list, also when none was saved before', async () => {
  const list = { ...of, shift: 'evening' as const, tasks: await read('evening') }
  const tick = (...places: number[]) =>
    saveTicks({ ...list, ticks: new Map(places.map((place) => [place, true])) })
  expect(placesDone(list.tasks)).toEqual([])

  await Promise.all([tick(0, 1, 2), tick(3, 4, 5)])
  expect(placesDone(await read('evening'))).toEqual([0, 1, 2, 3, 4, 5])

  expect(await tick(6, 7)).toMatchObject({ isCompleted: true })
  const opened = await saveTicks({ ...list, ticks: new Map([[2, false]]) })
  expect(opened.isCompleted).toBe(false)
  expect(placesDone(opened.tasks)).toEqual([0, 1, 3, 4, 5, 6, 7])
})

it('ticks a stored list of bare words, and no task that the page has not shown', async () => {
  await backend.context.db.query(
    `insert into shift_checklists (tenant_id, branch_id, shift_type, checklist_date, items)
     values ($1, $2, 'morning', $3, '["Sweep", "Mop"]')`,
    [tenant.id, of.branchId, of.date],
  )
  const tasks = await read('morning')
  expect(withTicks(tasks, new Map([[1, true]]))).toEqual([
    { text: 'Sweep', done: false },
    { text: 'Mop', done: true },
  ])
  const shown = [tasks[0]!, { text: 'Dust', done: false }]
  const ticks = new Map([
    [0, true],
    [1, true],
  ])
  expect(placesDone((await saveTicks({ ...of, shift: 'morning', tasks: shown, ticks })).tasks)).toEqual([0])
})
