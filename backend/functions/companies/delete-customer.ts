/*
 * Takes a company out of the database over many calls, each doing one step and telling the caller
 * through done whether to ask again. A call locks the company's row, refuses if there is a
 * firearms register, marks the company as being deleted and then goes on with the first thing
 * still there: its demonstration, a part of the company, or at last the company itself. Progress
 * is read from the rows alone, so a repeated call picks up where the last one stopped.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { deleteDemonstrationPart } from '../demonstration/deletion'
import { Refusal, serverFunction } from '../runtime/define'
import { deletePart } from './deletePart'

interface Deletion {
  success: true
  /** Until then whoever asks goes on. */
  done: boolean
  salesLeft: number
  /** What this call has brought to an end. */
  deletion_log: string[]
  errors: string[]
  verification: { is_clean: boolean; remaining_records: Record<string, number> }
}

const goOn = (salesLeft: number, ...deletion_log: string[]): Deletion => ({
  success: true,
  done: false,
  salesLeft,
  deletion_log,
  errors: [],
  verification: { is_clean: false, remaining_records: {} },
})

/**
 * Deletes a company part by part: while one call runs, nobody else is served. Where it trains goes first.
 */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ customer_id: z.uuid() }),
  async run({ sql, input: { customer_id: id } }): Promise<Deletion> {
    const { rows } = await sql.query<{ name: string; isBegun: boolean }>(
      'select name, deleting_since is not null as "isBegun" from customers where id = $1 for update',
      [id],
    )
    const [company] = rows
    // The last answer may have been lost.
    if (!company) return verified(sql, id)
    // Asked again on each call, so a register begun between two calls still stops the rest.
    await mustHaveNoRegister(sql, id)
    // Later calls leave deleting_since as it is, so it keeps the moment of the first one.
    if (!company.isBegun) {
      await sql.query('update customers set is_active = false, deleting_since = now() where id = $1', [id])
    }
    const { rows: trainings } = await sql.query<{ id: string }>(
      'select id from customers where demo_tenant_id = $1 and is_demo limit 1',
      [id],
    )
    if (trainings[0]) {
      const isGone = !(await deleteDemonstrationPart(sql, trainings[0].id))
      return goOn(0, ...(isGone ? ['Demonstration deleted'] : []))
    }
    // A part with salesLeft 0 may still be followed by others, as after a branch is switched off.
    // Only null leads on to the company itself.
    const part = await deletePart(sql, id)
    return part ? goOn(part.salesLeft, ...part.log) : deleteCompany(sql, id, company.name)
  },
})

/** The law keeps it for ever. */
async function mustHaveNoRegister(sql: Sql, companyId: string): Promise<void> {
  // Only the number of rows counts, so no columns are selected. The limit holds for the whole
  // union: one row in one table is enough to refuse.
  const { rows } = await sql.query(
    `select from fc_register_entries where tenant_id = $1
     union all select from fc_cfr_returns where tenant_id = $1
     union all select from fc_certification_packs where tenant_id = $1
     limit 1`,
    [companyId],
  )
  if (rows.length > 0) {
    throw new Refusal(
      'This company has a firearms register, which has to be kept. Deactivate its branches instead.',
    )
  }
}

async function deleteCompany(sql: Sql, companyId: string, name: string): Promise<Deletion> {
  await sql.query('select internal.delete_cleared_company($1)', [companyId])
  return verified(sql, companyId, `${name} deleted with its products, books and people`)
}

async function verified(sql: Sql, companyId: string, ...deletion_log: string[]): Promise<Deletion> {
  const { rows } = await sql.query<{ left: Record<string, number> }>(
    'select internal.rows_left_of_company($1) as left',
    [companyId],
  )
  const remaining_records = rows[0]!.left
  // An empty object from the database means nothing is left; done is true either way.
  return {
    success: true,
    done: true,
    salesLeft: 0,
    deletion_log,
    errors: [],
    verification: { is_clean: Object.keys(remaining_records).length === 0, remaining_records },
  }
}
