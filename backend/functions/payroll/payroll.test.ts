/*
 * Takes one monthly pay run through the payroll functions against a test backend: open it, work it
 * out, mail the payslips, hand over the bank file. The steps share one run and build on each
 * other, so their order matters. Two employees differ on purpose: Thandi has an e-mail address and
 * later a bank account, Sipho has neither, so each step shows a success beside a gap.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../../testing'

let backend: Backend
let tenant: Tenant
let manager: Client
const employees: Record<string, string> = {}

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  manager = await clientFor(backend, tenant.people.branch_manager)
  await rows('select seed_payroll_defaults($1)', tenant.id)
  for (const [name, email] of [
    ['Thandi', 'thandi@example.co.za'],
    ['Sipho', null],
  ]) {
    // $3 is used twice, so the first name also serves as the employee number.
    const [employee] = await rows<{ id: string }>(
      `insert into hr_employees (tenant_id, branch_id, employee_number, first_name, last_name, email, basic_salary)
       values ($1, $2, $3, $3, 'Nkosi', $4, 20000) returning id`,
      tenant.id,
      tenant.branchId,
      name,
      email,
    )
    employees[name!] = employee!.id
  }
})
afterAll(() => backend.close())

/**
 * Only an HTTP failure is reduced to its status. A refusal that arrives as an ordinary reply
 * passes through whole, so that its `ok` and `error` can be checked.
 */
const ask = async (client: Client, name: string, body: object) => {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { status: error.context.status } : data
}

async function openRun(): Promise<string> {
  const [frequency] = await rows<{ id: string }>(
    `select id from hr_pay_frequencies where tenant_id = $1 and code = 'monthly'`,
    tenant.id,
  )
  const id = randomUUID()
  const { error } = await manager.rpc('create_pay_run', {
    ...{ _id: id, _tenant_id: tenant.id, _branch_id: tenant.branchId, _frequency_id: frequency!.id },
    ...{ _period_start: '2027-01-01', _pay_date: '2027-01-25', _description: '' },
  })
  expect(error).toBeNull()
  return id
}

it('pays a store once, mails each his payslip, and hands the bank its payments', async () => {
  const pay_run_id = await openRun()
  // Both calls start together, to show that a double press yields one set of payslips: two
  // salaries of 20,000 give a gross of 40,000 in both replies, not 80,000.
  const replies = await Promise.all([
    ask(manager, 'payroll-process-run', { pay_run_id }),
    ask(manager, 'payroll-process-run', { pay_run_id }),
  ])
  expect(replies[0]).toMatchObject({ payslip_count: 2, tax_year: 2027, totals: { gross: 40_000 } })
  expect(replies[1]).toEqual(replies[0])
  const waiter = await clientFor(backend, tenant.people.waiter)
  // The waiter sends an empty list of payslips and still gets 403, because the right is checked
  // before the list.
  for (const [name, body] of [
    ['payroll-process-run', { pay_run_id }],
    ['payroll-bank-file', { pay_run_id }],
    ['payroll-send-payslip', { payslip_ids: [] }],
    ['hr-leave-accrue', { tenant_id: tenant.id }],
  ] as const)
    expect(await ask(waiter, name, body), name).toEqual({ status: 403 })

  const slips = await rows<{ id: string }>(
    'select id from hr_payslips where pay_run_id = $1 order by payslip_number',
    pay_run_id,
  )
  const payslip_ids = slips.map(({ id }) => id)
  // Sipho has no address, so his payslip counts as failed while Thandi's goes out.
  expect(await ask(manager, 'payroll-send-payslip', { payslip_ids })).toMatchObject({
    sent: 1,
    failed: 1,
    results: expect.arrayContaining([
      expect.objectContaining({ ok: true, recipient: 'thandi@example.co.za' }),
    ]),
  })
  const [mail] = await rows<{ attachments: { filename: string; content: string }[] }>(
    `select attachments from internal.outbox where recipient = 'thandi@example.co.za'`,
  )
  expect(mail!.attachments[0]!.filename).toMatch(/^PS-2027-\d{6}\.pdf$/)
  expect(atob(mail!.attachments[0]!.content)).toMatch(/^%PDF/)

  // Only Thandi gets an account, which leaves Sipho for `missing` in the bank file.
  const { error } = await manager.from('hr_banking_details').insert({
    ...{
      tenant_id: tenant.id,
      employee_id: employees.Thandi!,
      account_holder: 'Thandi',
      account_number: '62001',
    },
  })
  expect(error).toBeNull()
  expect(await ask(manager, 'payroll-bank-file', { pay_run_id })).toMatchObject({
    rows: [{ employee_name: 'Thandi Nkosi', account_number: '62001', amount: 17_707.88 }],
    missing: ['Sipho Nkosi'],
  })
  // The bank file has been taken by now, so the run may not be worked out again.
  expect(await ask(manager, 'payroll-process-run', { pay_run_id })).toMatchObject({
    ok: false,
    error: expect.stringContaining('is paid'),
  })

  // Others set a manager's pay, and the payslip is still his.
  await rows(
    'update hr_employees set user_id = $1 where id = $2',
    tenant.people.branch_manager.id,
    employees.Thandi,
  )
  // Thandi's record now belongs to the manager's own account. One payslip is sent as before, and
  // Sipho's still has no address.
  expect(await ask(manager, 'payroll-send-payslip', { payslip_ids })).toMatchObject({ sent: 1 })
})
