import { expect, it, vi } from 'vitest'
import { payrollFigures } from './analytics'
import { incomeCsv, incomeDifferential, profileCsv, workforceProfile } from './equity'
import type { Worker } from './workforce'

vi.mock('@/core/backendClient', () => ({}))

const worker = (more: Partial<Worker>): Worker => ({
  id: '',
  status: 'active',
  gender: 'female',
  race: 'african',
  is_disabled: false,
  is_foreign_national: false,
  occupational_level: 'semi_skilled',
  basic_salary: null,
  pay_frequency: 'monthly',
  annual_leave_balance: null,
  department_id: null,
  start_date: null,
  ...more,
})

it('counts everybody in the equity returns, and turns each salary into a monthly one', () => {
  const workers = [
    worker({ basic_salary: 12_000 }),
    worker({ basic_salary: 3000, pay_frequency: 'weekly', gender: 'male', is_disabled: true }),
    worker({ basic_salary: 0, race: null, gender: null, is_foreign_national: true }),
    worker({ occupational_level: 'skilled_technical', race: 'white', basic_salary: 24_000 }),
    worker({ occupational_level: null }),
  ]
  const semiSkilled = { id: 'semi_skilled', headcount: 3, total_annual: 300_000, avg_monthly: 12_500 }
  expect(incomeDifferential(workers)[4]).toEqual({ ...semiSkilled, min_monthly: 12_000, max_monthly: 13_000 })
  expect(workforceProfile(workers).map(({ total }) => total)).toEqual([0, 0, 0, 1, 3, 1])

  const profile = profileCsv(workers).split('\n')
  expect(profile).toHaveLength(7)
  expect(profile[0]).toMatch(
    /^Occupational Level,Headcount,Disabled,Foreign Nationals,AFRICAN M,.*,OTHER F,OTHER O$/,
  )
  expect(profile[5]).toBe('semi_skilled,3,1,1,1,1,0,0,0,0,0,0,0,0,0,0,0,0,1')
  expect(incomeCsv(workers).split('\n')[5]).toBe('semi_skilled,3,300000.00,12500.00,12000.00,13000.00')
})

it('works out what the people at work cost, and how they are spread', () => {
  const now = Date.parse('2027-01-02')
  const figures = payrollFigures(
    [
      worker({
        basic_salary: 10_000,
        department_id: 'd1',
        start_date: '2027-02-01',
        annual_leave_balance: 7.3,
      }),
      worker({ basic_salary: 20_000, pay_frequency: 'four_weekly', start_date: '2025-12-01' }),
      worker({ start_date: '2020-01-01' }),
      worker({ basic_salary: 90_000, status: 'on_leave', start_date: '2020-01-01' }),
    ],
    [{ id: 'd1', name: 'Kitchen' }],
    now,
  )
  expect(figures).toMatchObject({ headcount: 3, annualCost: 380_000, leaveDays: 7.3 })
  expect(figures.leaveLiability).toBeCloseTo(2400)
  expect(figures.departments.map(({ id, headcount }) => [id, headcount])).toEqual([
    ['Unassigned', 2],
    ['Kitchen', 1],
  ])
  expect(figures.bands.map(({ headcount }) => headcount)).toEqual([1, 1, 1, 0, 0])
  expect(figures.tenures.map(({ headcount }) => headcount)).toEqual([1, 1, 0, 1])
})
