/*
 * Runs the payroll code against a test backend, from opening a run to its payslip mails and bank
 * file. Only the edges are replaced: the backend client is one the tests can swap, and the confirm
 * question and the file download are mocks. The first test compares the dates worked out in the
 * client with those the backend returns; the second follows one large run through a lost
 * connection and a repeated download. Both share one tenant, so runs opened earlier still exist
 * later on.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { mailPayslips, payslipsOf } from '../payslips/payslips'
import { exportPayRunEft } from './bankFile'
import {
  createdText,
  createPayRun,
  nextPeriodStart,
  type PayFrequency,
  payFrequenciesOf,
  payRunSchema,
  periodEnd,
  processPayRun,
  readPayRun,
} from './payRuns'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory could not reach an ordinary
 * constant. The object is filled later, and assigning to it swaps the client for the code under
 * test.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)
/**
 * Each answer is queued by the test just before the call that asks for it.
 */
const { confirm } = vi.hoisted(() => ({ confirm: vi.fn() }))
vi.mock('@/ui/layers/confirm', () => ({ confirm }))
const { downloadCsv } = vi.hoisted(() => ({ downloadCsv: vi.fn() }))
vi.mock('@/shared/files', () => ({ downloadCsv }))

const backend = await startTestBackend()
afterAll(() => backend.close())
const { db } = backend.context

let tenant: Tenant
let manager: Client
let frequencies: readonly PayFrequency[]
// The client has to be in place before the frequencies are read, since payFrequenciesOf goes
// through it. Where it finds none, it has the usual ones set up first.
beforeAll(async () => {
  tenant = await newTenant(backend)
  manager = await clientFor(backend, tenant.people.branch_manager)
  core.backendClient = manager
  frequencies = await payFrequenciesOf(tenant.id).queryFn()
})

const idOf = (code: string) => frequencies.find((each) => each.code === code)!.id

/**
 * Opens a run the way the form does. createPayRun does not send the period end, so the one in
 * opened is the backend's own and can be compared with periodEnd.
 */
async function openRun(code: string, period_start: string, pay_date = '2027-01-25') {
  const id = crypto.randomUUID()
  const period_end = periodEnd(code, period_start)
  const values = { frequency_id: idOf(code), period_start, period_end, pay_date, description: '' }
  const change = { id, isNew: true, values, changes: values, seen: {} }
  return { id, opened: await createPayRun(tenant.id, tenant.branchId)(change) }
}

it('shows the days that a run will cover before it is opened', async () => {
  expect(frequencies.map(({ code }) => code)).toEqual(['monthly', 'four_weekly', 'fortnightly', 'weekly'])
  // Each row holds a frequency, a first day and the first day of the period after it. From
  // 2026-01-31 the next month has only 28 days, so the next period starts on 2026-02-28 and this
  // one ends on the 27th; in the leap year 2028 both fall a day later.
  for (const [code, start, next] of [
    ['monthly', '2026-12-01', '2027-01-01'],
    ['monthly', '2026-01-31', '2026-02-28'],
    ['monthly', '2028-01-31', '2028-02-29'],
    ['weekly', '2026-12-28', '2027-01-04'],
    ['fortnightly', '2026-12-28', '2027-01-11'],
    ['four_weekly', '2026-12-28', '2027-01-25'],
  ] as const) {
    const { id, opened } = await openRun(code, start)
    expect(opened.period_end, `${code} ${start}`).toBe(periodEnd(code, start))
    // Only this run is passed on. With the others of its frequency in the list, the latest end of
    // them all would decide.
    const runs = [(await readPayRun(id))!]
    const frequency = frequencies.find((each) => each.code === code)
    expect(nextPeriodStart(runs, frequency)).toBe(next)
  }
  const weekly = frequencies.find(({ code }) => code === 'weekly')
  // With no run to follow, weekly periods start on the Monday of the current week: 2027-01-03 is a
  // Sunday, so it goes back six days. Monthly ones start on the first of the month.
  expect(nextPeriodStart([], weekly, '2027-01-03')).toBe('2026-12-28')
  expect(nextPeriodStart([], frequencies[0], '2027-01-03')).toBe('2027-01-01')

  const days = {
    frequency_id: idOf('monthly'),
    period_start: '2027-02-01',
    pay_date: '2027-02-25',
    description: '',
  }
  const schema = payRunSchema(frequencies)
  expect(schema.safeParse({ ...days, period_end: '2027-02-28' }).success).toBe(true)
  expect(schema.safeParse({ ...days, period_end: '2027-02-20' }).error?.issues).toMatchObject([
    { path: ['period_end'], message: 'Paid monthly, these days end on 28 Feb 2027' },
  ])

  // The first row of the loop already opened this period with the pay date 2027-01-25. That date
  // wins over the one typed here, and the message has to say so.
  const { opened } = await openRun('monthly', '2026-12-01', '2026-12-31')
  expect(createdText(opened, '2026-12-31')).toMatch(/ends on 31 Dec 2026 and is paid on 25 Jan 2027\.$/)
})

it('mails a large store in portions, and hands each payment out once', async () => {
  // Thirty employees, E1 to E30, where all but E30 get a bank account.
  await db.query(
    `with hired as (
       insert into hr_employees (tenant_id, branch_id, employee_number, first_name, last_name, email, basic_salary)
       select $1, $2, 'E' || number, 'Thandi', 'Nkosi', format('e%s@example.co.za', number), 9000
       from generate_series(1, 30) as number
       returning id, employee_number)
     insert into hr_banking_details (tenant_id, employee_id, account_number)
     select $1, id, '62000' from hired where employee_number <> 'E30'`,
    [tenant.id, tenant.branchId],
  )
  const { id } = await openRun('monthly', '2027-01-01')
  const draft = (await readPayRun(id))!
  await processPayRun(draft)
  const payslips = await payslipsOf(id).queryFn()
  const ids = payslips.map((payslip) => payslip.id)

  // The first call fails and later ones reach the real function. The first portion of 25 is
  // therefore lost, and the remaining 5 payslips are still sent.
  const invoke = vi
    .fn((name: string, options: object) => manager.functions.invoke(name, options))
    .mockRejectedValueOnce(new Error('Connection lost'))
  core.backendClient = { functions: { invoke } }
  const { sent, failed } = await mailPayslips(ids)
  core.backendClient = manager
  expect(sent).toBe(5)
  expect(failed.map((payslip) => payslip.id)).toEqual(ids.slice(0, 25))

  const run = (await readPayRun(id))!
  // E30 has no account, so 29 payments are made and that employee is reported by name.
  expect(await exportPayRunEft(run, 'fnb')).toEqual({ payments: 29, missing: ['Thandi Nkosi'] })
  expect(downloadCsv).toHaveBeenCalledWith(
    `EFT_${run.run_number}.csv`,
    expect.stringMatching(/^AccountNumber,BranchCode,Amount,/),
  )
  // Forgets the first download, so the checks below count only the repeated ones.
  downloadCsv.mockClear()
  // The payments are already handed out, so the export asks first. A no gives null and no file; a
  // yes fetches the same 29 again.
  confirm.mockResolvedValueOnce(false)
  expect(await exportPayRunEft(run, 'fnb')).toBeNull()
  expect(downloadCsv).not.toHaveBeenCalled()
  confirm.mockResolvedValueOnce(true)
  expect(await exportPayRunEft(run, 'fnb')).toMatchObject({ payments: 29 })
  expect(downloadCsv).toHaveBeenCalledOnce()
})
