import type { DemoBusinessType } from '../../../src/shared/businessTypes'
import type { Sql } from '../../db/database'
import { planOf } from './goods'

export interface Store {
  id: string
  code: string
  terminalId: string
  terminalCode: string
}

/** A company in which another one trains. */
export interface Demonstration {
  id: string
  businessType: DemoBusinessType
  bookId: string
  stores: Store[]
  /** People of the company that trains: they have rung up what was sold. */
  staff: { id: string; name: string }[]
}

const CODE_LENGTH = 5

/**
 * Opens it with its stores, tills and book. Nobody is led there yet: the company that trains doesn't name it before it is
 * complete.
 */
export async function openDemonstration(
  sql: Sql,
  homeId: string,
  businessType: DemoBusinessType,
  id: string = crypto.randomUUID(),
): Promise<string> {
  // Stores with the same code would count their orders together, whosever they are.
  const code = `DEMO-${id.slice(0, CODE_LENGTH).toUpperCase()}`
  await sql.query(
    `insert into customers (
       id, name, code, is_demo, demo_tenant_id, business_type, is_vat_registered, vat_number, address, created_at)
     select $1, name || ' (Demo)', $3, true, id, $4, true, '4000000000', '1 Practice Road, Cape Town, 8001', $5
     from customers where id = $2`,
    [id, homeId, code, businessType, new Date(Date.now() - 31 * DAY_MS)],
  )
  for (const [index, name] of planOf(businessType).stores.entries()) {
    await sql.query(
      `with store as (
         insert into branches (customer_id, name, code, is_demo, created_at)
         values ($1, $2, $3, true, $4) returning id
       )
       select internal.equip_branch(id) from store`,
      // The first is where training begins.
      [id, name, `${code}-${index + 1}`, new Date(Date.now() - 31 * DAY_MS + index * MINUTE_MS)],
    )
  }
  return id
}

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS

const MOST_STAFF = 6

export async function readDemonstration(sql: Sql, id: string): Promise<Demonstration> {
  const { rows } = await sql.query<Demonstration>(
    `select
       company.id, business_type as "businessType",
       (select id from accounting_books where customer_id = company.id) as "bookId",
       (select jsonb_agg(jsonb_build_object(
          'id', branches.id, 'code', code, 'terminalId', terminals.id, 'terminalCode', terminal_code) order by code)
        from branches join terminals on branch_id = branches.id where customer_id = company.id) as stores,
       (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', full_name)), '[]')
        from (
          select distinct person.id, full_name
          from user_assignments join profiles as person on person.id = user_id
          where user_assignments.customer_id = demo_tenant_id and blocked_at is null
          order by full_name, person.id limit $2
        ) as staff) as staff
     from customers as company where id = $1`,
    [id, MOST_STAFF],
  )
  return rows[0]!
}
