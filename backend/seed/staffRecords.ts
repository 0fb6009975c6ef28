import type { Sql } from '../db/database'
import { DEMO_TENANT_ID, RESTAURANT } from './company'
import { SEEDED_PEOPLE, staffOf } from './people'
import { at, day, idOf, insertRows } from './rows'

const tenant_id = DEMO_TENANT_ID

/** By role: the job, its level in the equity returns, its department and the monthly salary. */
const JOBS: Record<string, [title: string, level: string, department: string, salary: number]> = {
  branch_manager: ['Branch manager', 'professional', 'Front of house', 32_000],
  branch_user: ['Supervisor', 'skilled', 'Front of house', 18_500],
  cashier: ['Cashier', 'semi_skilled', 'Front of house', 9200],
  waiter: ['Waiter', 'semi_skilled', 'Front of house', 8400],
  kitchen_user: ['Cook', 'skilled', 'Kitchen', 14_800],
}

export async function seedStaffRecords(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'hr_departments',
    [...new Set(Object.values(JOBS).map(([, , department]) => department))].map((name) => ({
      id: idOf('hr department', name),
      tenant_id,
      name,
    })),
  )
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
  const employees = SEEDED_PEOPLE.filter(({ tenantId, role }) => tenantId === tenant_id && JOBS[role])
  await insertRows(
    sql,
    'hr_employees',
    employees.map(({ id, name, role, branch }, index) => {
      const [title, , department, basic_salary] = JOBS[role]!
      const [first_name, ...rest] = name.split(' ')
      const manager = staffOf(branch!, 'branch_manager')[0]
      return {
        id: idOf('employee', id),
        tenant_id,
        branch_id: branch!.id,
        user_id: id,
        reports_to_employee_id: manager && manager.id !== id ? idOf('employee', manager.id) : null,
        employee_number: `E${String(index + 1).padStart(3, '0')}`,
        first_name,
        last_name: rest.join(' '),
        department_id: idOf('hr department', department),
        position_id: idOf('position', title),
        date_engaged: day(-700 + index * 40),
        basic_salary,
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

  await sql.query(
    `insert into waiter_commissions (
       branch_id, user_id, period_start, period_end, total_sales, commission_rate, commission_amount,
       tips_collected
     )
     select branch_id, waiter_id, $2, $3, sum(total_amount), 2, round(sum(total_amount) * 0.02, 2), sum(tip_amount)
     from sales
     where branch_id = $1 and payment_status = 'completed' and trading_date between $2 and $3
       and waiter_id in (select user_id from user_roles where role = 'waiter')
     group by branch_id, waiter_id`,
    [RESTAURANT.id, day(-30), day(-17)],
  )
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
