/*
 * Checks, reads and writes one employee, whose data lies in three tables: the person, the first
 * contract and the bank account. Reading joins the person and the current account into one flat
 * record, and saving splits a change of that record again by the names in ACCOUNT. The person is
 * written first and must succeed; the contract and the account are then tried one after the other,
 * and what failed is told in one error. Two schemas share the fields of the papers, and only the
 * larger one knows pay.
 */
import { backendClient } from '@/core/backendClient'
import { saveRow, updateExpected } from '@/core/writes'
import { failureText } from '@/shared/failures/failures'
import { validateSaIdNumber } from '@/shared/saIdNumber'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

const text = () => z.string().check(z.trim())
const needed = () => text().check(z.minLength(1))
/**
 * Null means that no amount is set, which is not the same as 0.
 */
const amount = () => z.nullable(z.number().check(z.minimum(0)))

/** What everybody who keeps the papers of staff sees and writes. */
const PAPERS = {
  title: z.string(),
  employee_number: needed(),
  first_name: needed(),
  middle_names: text(),
  last_name: needed(),
  preferred_name: text(),
  id_number: z
    .string()
    .check(
      z.refine(
        (typed) => !typed || validateSaIdNumber(typed).isValid,
        'ID number is invalid — fix it or clear the field',
      ),
    ),
  passport_number: text(),
  date_of_birth: z.string(),
  gender: z.string(),
  citizenship: z.string(),
  phone_mobile: text(),
  phone_home: text(),
  address_line1: text(),
  address_line2: text(),
  city: text(),
  province: z.string(),
  postal_code: text(),
  branch_id: z.string(),
  date_engaged: z.string(),
  employment_type: z.string(),
  employment_status: z.string(),
  date_terminated: z.string(),
  termination_reason: text(),
  department_id: z.string(),
  position_id: z.string(),
  cost_centre_id: z.string(),
  reports_to_employee_id: z.string(),
  notes: text(),
}

/**
 * These names do more than check: isOfAccount goes by them to decide what is written to
 * hr_banking_details and not to hr_employees. A new column of the account has to be added here, in
 * NEW_ACCOUNT and in the select of readEmployee.
 */
const ACCOUNT = {
  account_holder: text(),
  bank_name: z.string(),
  account_type: z.string(),
  branch_code: text(),
  account_number: text(),
}

/** Pay, whatever tells it, and what the equity returns need: for who pays these people. */
const PAY = {
  user_id: z.string(),
  // The payslips are sent there.
  email: text(),
  pay_frequency: z.string(),
  pay_method: z.string(),
  basic_salary: amount(),
  hourly_rate: amount(),
  time_source: z.string(),
  works_sundays: z.boolean(),
  tax_number: text(),
  tax_status: z.string(),
  directive_percent: z.nullable(z.number().check(z.minimum(0), z.maximum(100))),
  medical_members: z.number().check(z.minimum(0), z.maximum(30)),
  uif_status: z.string(),
  sdl_status: z.string(),
  race: z.string(),
  is_disabled: z.boolean(),
  is_foreign_national: z.boolean(),
  ...ACCOUNT,
}

/**
 * Shared by both schemas, so that it holds whoever saves. An end date without the status
 * 'terminated' passes.
 */
const hasLastDay = z.refine<{ employment_status: string; date_terminated: string }>(
  ({ employment_status, date_terminated }) => employment_status !== 'terminated' || date_terminated !== '',
  { path: ['date_terminated'], error: 'Enter the last day of work' },
)

export const papersSchema = z.object(PAPERS).check(hasLastDay)

/**
 * A directive of 0 % passes, as only null counts as missing. Holder and number need each other, so
 * both may be empty, but neither may stand alone.
 */
export const employeeSchema = z.object({ ...PAPERS, ...PAY }).check(
  hasLastDay,
  z.refine(({ tax_status, directive_percent }) => tax_status !== 'directive' || directive_percent !== null, {
    path: ['directive_percent'],
    error: 'Enter the percentage of the directive',
  }),
  z.refine(({ account_holder, account_number }) => !account_holder || account_number !== '', {
    path: ['account_number'],
    error: 'An account needs its number',
  }),
  z.refine(({ account_holder, account_number }) => !account_number || account_holder !== '', {
    path: ['account_holder'],
    error: 'An account needs its holder',
  }),
)

/**
 * Also stands in for the account of an employee who has none, so that the record has the same
 * fields either way.
 */
const NEW_ACCOUNT = {
  account_holder: null,
  bank_name: 'absa',
  account_type: 'cheque',
  branch_code: null,
  account_number: null,
}

/** What a new employee begins with. */
export const NEW_EMPLOYEE = {
  citizenship: 'sa_citizen',
  employment_type: 'permanent',
  employment_status: 'active',
  pay_frequency: 'monthly',
  pay_method: 'eft',
  time_source: 'manual',
  tax_status: 'normal',
  uif_status: 'contributor',
  sdl_status: 'contributor',
  medical_members: 0,
  ...NEW_ACCOUNT,
}

/** Nobody else's in the company, and easy to say. */
export function drawEmployeeNumber(colleagues: readonly { employee_number: string }[] = []): string {
  const taken = new Set(colleagues.map(({ employee_number }) => employee_number))
  // With four digits the numbers run from 1000 to 9999, as 1 + random * 9 lies from 1 up to but
  // not including 10. After 50 taken draws it goes on with 10000 to 99999, so the search ends
  // however many numbers are in use.
  for (let digits = 4; ; digits++) {
    // Beyond a few tries most numbers of this length are somebody's.
    for (let attempt = 0; attempt < 50; attempt++) {
      const drawn = `EMP-${Math.floor(10 ** (digits - 1) * (1 + Math.random() * 9))}`
      if (!taken.has(drawn)) return drawn
    }
  }
}

/** With the account that the salary goes to, as far as it is the reader's to see. */
export async function readEmployee(id: string) {
  // The filter on effective_to narrows the joined accounts and not the employees: whoever has no
  // current account still comes back, with an empty list.
  const { data } = await backendClient
    .from('hr_employees')
    .select('*, hr_banking_details(id, account_holder, bank_name, account_type, branch_code, account_number)')
    .is('hr_banking_details.effective_to', null)
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  if (!data) return null
  const { hr_banking_details: accounts, ...employee } = data
  // The account's id is set apart under another name, or it would overwrite the employee's own
  // when the two are spread into one record. It is null where there is no account, and
  // saveEmployee takes it in that form.
  const { id: account_id, ...account } = accounts[0] ?? { id: null, ...NEW_ACCOUNT }
  return { ...employee, ...account, account_id }
}

export type Employee = NonNullable<Awaited<ReturnType<typeof readEmployee>>>

type Change = RecordChange<z.output<typeof employeeSchema>>

const isOfAccount = (name: string) => name in ACCOUNT
/**
 * Works on names alone and keeps the values as they are, null and empty strings included.
 */
const pick = (values: object, keep: (name: string) => boolean) =>
  Object.fromEntries(Object.entries(values).filter(([name]) => keep(name)))

interface Structure {
  positions: readonly { id: string; title: string }[]
  departments: readonly { id: string; name: string }[]
}

/**
 * Writes an employee, the first contract and the account, in this order. Where a later one fails, the next try adds what is
 * missing: all ids are known before the first.
 */
export function saveEmployee(tenantId: string, accountId: string | null, structure: Structure) {
  return async (change: Change) => {
    const person = { ...change, changes: pick(change.changes, (name) => !isOfAccount(name)) }
    // Split in the same way as the changes, so that hr_employees is never compared with fields of
    // the account.
    const seen = pick(change.seen, (name) => !isOfAccount(name))
    // For an employee who exists already and whose own fields are unchanged, the row is left alone
    // and only the account is tried.
    const isOnlyAccount = !change.isNew && Object.keys(person.changes).length === 0
    if (!isOnlyAccount) {
      await saveRow('hr_employees', { tenant_id: tenantId })({ ...person, seen }).catch((error) => {
        throw error.code === ALREADY_THERE ? new Error(takenText(error.message, change.values)) : error
      })
    }

    const missing: string[] = []
    // Collects the failure instead of throwing it, so a contract that fails doesn't keep the
    // account from being written.
    const attempt = (what: string, work: Promise<unknown>) =>
      work.catch((error) => missing.push(`${what} (${failureText(error)})`))
    // Depends on isNew, so a retry has to hand over the same change, still marked as new, for a
    // missing contract to be added.
    if (change.isNew) await attempt('the contract', addContract(tenantId, change, structure))
    await attempt('the bank account', saveAccount(tenantId, accountId, change))
    if (missing.length > 0) {
      throw new Error(
        `${change.values.first_name} is saved, but not ${missing.join(' and ')}. Save again to add what is missing.`,
      )
    }
    // The rest of the row is read again with the lists.
    return {}
  }
}

/**
 * PostgreSQL's code for a broken unique constraint.
 */
const ALREADY_THERE = '23505'

/**
 * Two constraints are told apart by the name in the message; whatever else is not unique is put
 * down to the employee number.
 */
const takenText = (message: string, { employee_number }: Change['values']) =>
  message.includes('hr_employees_one_job')
    ? 'Another employee signs in as this person already'
    : `Another employee has the number ${employee_number}`

async function addContract(tenantId: string, { id, values }: Change, { positions, departments }: Structure) {
  // Title and department go in as words, looked up in the lists handed over. An id that isn't in
  // them gives null.
  const { error } = await backendClient.from('hr_employment_contracts').insert({
    // The first one has the employee's own id, so that there is one however often it is sent.
    id,
    tenant_id: tenantId,
    employee_id: id,
    contract_type: values.employment_type,
    start_date: values.date_engaged || sastDateString(),
    position_title: positions.find((position) => position.id === values.position_id)?.title ?? null,
    department_name: departments.find((department) => department.id === values.department_id)?.name ?? null,
    basic_salary: values.basic_salary,
    hourly_rate: values.hourly_rate,
    pay_frequency: values.pay_frequency,
    reason_for_change: 'new_hire',
  })
  // A contract that is there already comes from an earlier try and counts as done.
  if (error && error.code !== ALREADY_THERE) throw error
}

async function saveAccount(tenantId: string, accountId: string | null, change: Change) {
  const { id, values } = change
  const changes = pick(change.changes, isOfAccount)
  // Changes made with papersSchema have no fields of the account, so they end here and the bank
  // details stay untouched.
  if (Object.keys(changes).length === 0) return
  // The account is closed with today's date and not deleted. readEmployee takes only accounts
  // without an end, so it no longer finds this one.
  if (!values.account_number) {
    // Whoever empties the fields wants no more money to go there.
    if (accountId)
      await updateExpected('hr_banking_details', accountId, {}, { effective_to: sastDateString() })
    return
  }
  // A first account takes the employee's id, so a repeated save meets the same row. It is sent
  // whole from the values, since the changes may hold only some of its fields, while a known
  // account gets just what changed.
  await saveRow('hr_banking_details', { tenant_id: tenantId, employee_id: id, is_primary: true })({
    id: accountId ?? id,
    isNew: accountId === null,
    // An account that was emptied before may stand under this id.
    changes: accountId === null ? { ...pick(values, isOfAccount), effective_to: null } : changes,
    seen: pick(change.seen, isOfAccount),
  })
}
