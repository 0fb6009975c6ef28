import { z } from 'zod'
import { newSecret } from '../codes/secrets'
import { Refusal, serverFunction } from '../runtime/define'
import { sealSecret } from './secret'

/**
 * Sets the secret with which a platform signs the orders of a company, or makes one. Null takes it away, and orders are
 * refused until there is another. Nobody reads it back: one that was made is told this once.
 */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ platform_id: z.uuid(), secret: z.string().min(1).max(1000).nullish() }),
  async run({ sql, setting, input }): Promise<{ ok: true; made?: string }> {
    const { platform_id: id, secret = newSecret() } = input
    const { rows } = await sql.query(
      'update delivery_platforms set webhook_secret = $2 where id = $1 returning id',
      [id, secret && (await sealSecret(setting, id, secret))],
    )
    if (!rows[0]) throw new Refusal('This platform is no longer set up.')
    return { ok: true, ...(input.secret === undefined && secret && { made: secret }) }
  },
})
