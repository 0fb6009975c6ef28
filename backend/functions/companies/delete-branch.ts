import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'

/**
 * Deletes a branch part by part: while one call runs, nobody else is served. The first switches the branch off, so that
 * nothing is added any more, and whoever asks goes on until `done`.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ branch_id: z.uuid() }),
  async run({
    sql,
    caller,
    input: { branch_id: id },
  }): Promise<{ ok: true; done: boolean; salesLeft: number }> {
    const isServer = caller.role === 'service_role'
    const { rows } = await sql.query<{ customer_id: string; name: string; isBegun: boolean }>(
      `select customer_id, name, deleting_since is not null as "isBegun" from branches
       where id = $1 and ($2 or customer_id = any (access.tenants('admin', '{manage_branches}')))
       for update`,
      [id, isServer],
    )
    const [branch] = rows
    if (!branch) {
      // The last answer may have been lost. Whose branch it was nobody knows any more.
      const { rows: others } = await sql.query('select from branches where id = $1', [id])
      if (others.length === 0) return { ok: true, done: true, salesLeft: 0 }
      throw new Refusal('You have no right to delete this branch. Ask who runs the whole company.')
    }
    await mustLeaveNothingBehind(sql, id)
    if (!branch.isBegun) {
      await sql.query('update branches set is_active = false, deleting_since = now() where id = $1', [id])
      await sql.query(
        `select internal.note_risk($1, null, 'branch_deleted', 'branch', access.caller(), null, $2, now())`,
        [branch.customer_id, `Branch ${branch.name}`],
      )
    }
    const { rows: cleared } = await sql.query<{ more: boolean }>('select internal.clear_branch($1) as more', [
      id,
    ])
    if (cleared[0]!.more) {
      const { rows: sales } = await sql.query<{ count: number }>(
        'select count(*)::integer as count from sales where branch_id = $1',
        [id],
      )
      return { ok: true, done: false, salesLeft: sales[0]!.count }
    }
    await sql.query('delete from branches where id = $1', [id])
    return { ok: true, done: true, salesLeft: 0 }
  },
})

/** The law keeps a firearms register for ever, and people without a place of work stand on no list. */
async function mustLeaveNothingBehind(sql: Sql, branchId: string): Promise<void> {
  const { rows: registers } = await sql.query(
    `select from fc_register_entries where branch_id = $1
     union all select from fc_cfr_returns where branch_id = $1
     union all select from fc_certification_packs where branch_id = $1
     limit 1`,
    [branchId],
  )
  if (registers.length > 0) {
    throw new Refusal(
      'This branch has a firearms register, which has to be kept. Deactivate the branch instead.',
    )
  }
  const { rows: people } = await sql.query<{ name: string }>(
    `select coalesce(full_name, email, 'Somebody') as name
     from user_assignments a join profiles on profiles.id = a.user_id
     where a.branch_id = $1
       and not exists (select from user_assignments b where b.user_id = a.user_id and b.branch_id is distinct from $1)
     order by 1`,
    [branchId],
  )
  if (people.length === 0) return
  const named = people.slice(0, 3).map(({ name }) => name)
  if (people.length > 3) named.push(`${people.length - 3} more`)
  throw new Refusal(
    `${named.join(', ')} ${people.length === 1 ? 'works' : 'work'} only here. Give them another branch or delete them first.`,
  )
}
