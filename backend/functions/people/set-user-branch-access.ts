import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { administeredPerson, mustMayPlace, settle } from './reach'

/** Says where in the company somebody works: at all of its branches, or at these. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    user_id: z.uuid(),
    customer_id: z.uuid(),
    customer_level: z.boolean(),
    branch_ids: z.array(z.uuid()).max(5000),
    /** Where he worked when the page was read, null for everywhere. Pages of an earlier release don't say it. */
    seen: z.array(z.uuid().nullable()).max(5000).nullish(),
  }),
  async run(call) {
    const { sql, input } = call
    const { user_id: userId, customer_id: tenantId } = input
    const places: (string | null)[] = input.customer_level ? [null] : [...new Set(input.branch_ids)]
    if (places.length === 0) {
      throw new Refusal('Select at least one branch. Whoever has left is removed with "Delete".')
    }
    await administeredPerson(call, userId)
    const { rows: theirs } = await sql.query(
      `select from unnest($2::uuid[]) as chosen (id)
       where id is not null and not exists (select from branches b where b.id = chosen.id and customer_id = $1)`,
      [tenantId, places],
    )
    if (theirs.length) throw new Refusal('You may not choose a branch of another company.')

    const { rows } = await sql.query<{ branchId: string | null }>(
      'select branch_id as "branchId" from user_assignments where user_id = $1 and customer_id = $2',
      [userId, tenantId],
    )
    const before = rows.map(({ branchId }) => branchId)
    // Where somebody works is decided as a whole: two halves may open more than either of them meant.
    const seen = new Set(input.seen ?? before)
    if (seen.size !== before.length || before.some((place) => !seen.has(place))) {
      throw new Refusal(
        'Somebody else has changed where this person works. It shows now, with your changes: check them, then save again.',
        { code: 'TL004' },
      )
    }
    const changed = [
      ...places.filter((place) => !before.includes(place)),
      ...before.filter((place) => !places.includes(place)),
    ]
    await mustMayPlace(call, tenantId, changed)
    await settle(sql, async () => {
      await sql.query(
        `insert into user_assignments (user_id, customer_id, branch_id) select $1, $2, unnest($3::uuid[])
         on conflict do nothing`,
        [userId, tenantId, places],
      )
      await sql.query(
        `delete from user_assignments where user_id = $1 and customer_id = $2
           and not exists (select from unnest($3::uuid[]) as kept (id) where id is not distinct from branch_id)`,
        [userId, tenantId, places],
      )
      // His own branch, where there is only one.
      await sql.query('update profiles set branch_id = $3 where id = $1 and customer_id = $2', [
        userId,
        tenantId,
        places.length === 1 ? places[0] : null,
      ])
    })
    return { success: true }
  },
})
