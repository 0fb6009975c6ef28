/*
 * Gives the demonstration company its staff records: departments, positions, employees, an
 * emergency contact and an alert about a waiter. Jobs and personal details come from the two
 * tables below, matched to the seeded people by role and by full name. Ids are derived with idOf,
 * so an employee can name a department, position or manager without a query. Commissions are a
 * separate step, because they are computed from sales and paid only after the journals exist.
 */
import { validateSaIdNumber } from '../../src/shared/saIdNumber'
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID, RESTAURANT } from './company'
import { SEEDED_PEOPLE, staffOf } from './people'
import { at, day, idOf, insertRows } from './rows'

/**
 * Spelled like the column, so that the rows below can use it in shorthand.
 */
const tenant_id = DEMO_TENANT_ID

/** By role: the job, its level in the equity returns, its department and the monthly salary; below a thousand it is a rate an hour. */
const JOBS: Record<string, [title: string, level: string, department: string, salary: number]> = {
  customer_admin: ['Managing director', 'top_management', 'Head office', 68_000],
  regional_manager: ['Regional manager', 'senior_management', 'Head office', 46_000],
  hr_manager: ['HR manager', 'professional', 'Head office', 34_000],
  branch_manager: ['Branch manager', 'professional', 'Front of house', 32_000],
  branch_user: ['Supervisor', 'skilled', 'Front of house', 18_500],
  cashier: ['Cashier', 'semi_skilled', 'Front of house', 7200],
  waiter: ['Waiter', 'semi_skilled', 'Front of house', 42],
  kitchen_user: ['Cook', 'skilled', 'Kitchen', 14_800],
}

/**
 * The keys must match the seeded names exactly. Anyone who becomes an employee needs an entry, or
 * the seed stops with an error when it unpacks the missing one.
 */
const PERSONS: Record<string, [gender: 'female' | 'male', race: string, birthday: string]> = {
  'Naledi Khumalo': ['female', 'african', '1979-04-11'],
  'Lerato Dlamini': ['female', 'african', '1988-09-02'],
  'Johan Botha': ['male', 'white', '1961-02-20'],
  'Ayanda Maseko': ['female', 'african', '1994-12-05'],
  'Fatima Davids': ['female', 'coloured', '1999-07-23'],
  'Sipho Ndlovu': ['male', 'african', '2003-03-14'],
  'Riaan Jacobs': ['male', 'coloured', '1985-10-30'],
  'Priya Naidoo': ['female', 'indian', '1983-06-17'],
  'Tebogo Mahlangu': ['male', 'african', '1990-01-08'],
  'Chantelle Adams': ['female', 'coloured', '2001-05-27'],
  'Themba Nkosi': ['male', 'african', '2000-11-19'],
  'Zanele Mthembu': ['female', 'african', '2002-08-06'],
  'Luyanda Gqirana': ['male', 'african', '1996-02-12'],
  'Bongani Zulu': ['male', 'african', '2004-04-25'],
  'Ayesha Patel': ['female', 'indian', '2001-09-09'],
  'Kobus Steyn': ['male', 'white', '1998-12-28'],
}

/** An identity number that passes its own check, and belongs to nobody. */
function identityNumber(gender: string, birthday: string, index: number): string {
  // Twelve digits before the check digit: a woman born on 1988-09-02 with index 1 gets 880902, 0,
  // 001 and 08. The index keeps two people with the same birthday and gender apart, and has room
  // for three digits.
  const start = `${birthday.slice(2).replaceAll('-', '')}${gender === 'female' ? '0' : '9'}${String(index).padStart(3, '0')}08`
  // Tries the ten digits until the shared validator accepts one, so the rule for the check digit
  // is kept in one place.
  const digit = [...'0123456789'].find((last) => validateSaIdNumber(start + last).isValid)
  return start + digit
}

export async function seedStaffRecords(sql: Sql): Promise<void> {
  // Several roles share a department, so the set reduces the names to one row each; repeated names
  // would give the same id twice.
  await insertRows(
    sql,
    'hr_departments',
    [...new Set(Object.values(JOBS).map(([, , department]) => department))].map((name) => ({
      id: idOf('hr department', name),
      tenant_id,
      name,
    })),
  )
  // One row for each role, which requires every title in JOBS to be different, as the id is made
  // from it.
  await insertRows(
    sql,
    'hr_positions',
    Object.values(JOBS).map(([title, occupational_level]) => ({
      id: idOf('position', title),
      tenant_id,
      title,
      occupational_level,
    })),
  )
  // People of other companies and roles without a job are dropped before the index is counted, so
  // employee numbers run on without gaps.
  const employees = SEEDED_PEOPLE.filter(({ tenantId, role }) => tenantId === tenant_id && JOBS[role])
  await insertRows(
    sql,
    'hr_employees',
    employees.map(({ id, name, role, branch, email }, index) => {
      const [title, , department, basic_salary] = JOBS[role]!
      const [first_name, ...rest] = name.split(' ')
      const [gender, race, birthday] = PERSONS[name]!
      // Staff of a branch report to its first manager and all others to the managing director.
      // Someone who would report to himself gets null below.
      const manager = branch
        ? staffOf(branch, 'branch_manager')[0]
        : employees.find((one) => one.role === 'customer_admin')
      // Tells a rate from a salary by its size: 42 is paid by the hour and clocked, 7200 by the
      // month. Just one of the two pay columns is filled.
      const isHourly = basic_salary < 1000
      // Engagement dates are 40 days apart, so index 0 started 700 days ago and index 5 started
      // 500 days ago. Internal addresses are not passed on as contact details.
      return {
        id: idOf('employee', id),
        tenant_id,
        branch_id: branch?.id ?? null,
        user_id: id,
        reports_to_employee_id: manager && manager.id !== id ? idOf('employee', manager.id) : null,
        employee_number: `E${String(index + 1).padStart(3, '0')}`,
        first_name,
        last_name: rest.join(' '),
        department_id: idOf('hr department', department),
        position_id: idOf('position', title),
        date_engaged: day(-700 + index * 40),
        basic_salary: isHourly ? null : basic_salary,
        hourly_rate: isHourly ? basic_salary : null,
        time_source: isHourly ? 'clock' : 'manual',
        works_sundays: isHourly,
        gender,
        race,
        date_of_birth: birthday,
        id_number: identityNumber(gender, birthday, index),
        tax_number: `0${String(100_000_000 + index)}`,
        email: email.endsWith('.internal') ? null : email,
      }
    }),
  )
  await insertRows(sql, 'hr_emergency_contacts', [
    {
      employee_id: idOf('employee', staffOf(RESTAURANT, 'waiter')[0]!.id),
      name: 'Nokuthula Ndlovu',
      relationship: 'Mother',
      phone: '+27600000501',
    },
  ])

  // Takes the second waiter, so the restaurant must have at least two.
  await insertRows(sql, 'waiter_fraud_alerts', [
    {
      branch_id: RESTAURANT.id,
      waiter_id: staffOf(RESTAURANT, 'waiter')[1]!.id,
      alert_type: 'high_void_rate',
      severity: 'medium',
      details: { voids: 3, usual: 1 },
      created_at: at(-2, '22:40'),
    },
  ])
}

/** Two fortnights, the first of them paid out. After the journals, which owe the tips. */
export async function seedCommissions(sql: Sql): Promise<void> {
  // The arrays are read side by side and give the periods -30 to -17 and -16 to -3, each of 14
  // days. Revenue and tips come from the same report functions for both. The commission is 2
  // percent, so sales of 10 000 earn 200. Only card tips are counted, and a waiter without any
  // keeps his row with zero, thanks to the left join.
  await sql.query(
    `insert into waiter_commissions (
       branch_id, user_id, period_start, period_end, total_sales, commission_rate, commission_amount, tips_collected
     )
     select $1, (sold ->> 'id')::uuid, first_day, last_day, revenue, 2, round(revenue * 0.02, 2), coalesce(card, 0)
     from unnest($2::date[], $3::date[]) as period(first_day, last_day)
     cross join lateral (
       select row(customer_id, array[id], first_day, last_day, '{}')::internal.report_scope as scope
       from branches where id = $1) as asked
     cross join lateral jsonb_array_elements(internal.report_staff_performance(scope)) as sold
     cross join lateral (select (sold ->> 'revenue')::numeric as revenue) as figures
     left join lateral (
       select (tips ->> 'card')::numeric as card from jsonb_array_elements(internal.report_waiter_tips(scope)) as tips
       where tips ->> 'waiter_id' = sold ->> 'id') as tipped on true
     where (sold ->> 'id')::uuid in (select user_id from user_roles where role = 'waiter')`,
    [RESTAURANT.id, [day(-30), day(-16)], [day(-17), day(-3)]],
  )
  // Picks the first fortnight by its last day, so this must be the same offset as in the query
  // above. The second stays unpaid.
  await sql.query(
    `select pay_waiter_commission(id, commission_amount, tips_collected) from waiter_commissions where period_end = $1`,
    [day(-17)],
  )
}
