import { z } from 'zod'
import { serverFunction } from '../runtime/define'

/** Puts a notice into the bell of everybody who can sign in. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({
    /** Made when somebody confirms it: asked again after a lost answer, nobody gets a second notice. */
    broadcast_id: z.uuid(),
    title: z.string().trim().min(1, 'Title is required').max(200),
    body: z.string().trim().max(2_000).optional(),
    type: z.enum(['info', 'success', 'warning', 'error']),
    action_url: z.string().trim().max(2_000).optional(),
    scope: z.literal('all'),
  }),
  async run({ sql, input }) {
    const { broadcast_id, title, body, type, action_url } = input
    const { rows } = await sql.query<{ sent: number }>(
      'select internal.notify_people($1, $2, $3, $4, $5) as sent',
      [broadcast_id, title, body || null, type, action_url || null],
    )
    return { success: true, sent: rows[0]!.sent }
  },
})
