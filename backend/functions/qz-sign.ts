import { z } from 'zod'
import { importSigningKey, signText } from '../../src/shared/signingKey'
import type { Sql } from '../db/database'
import type { Caller } from '../identity'
import { Refusal, serverFunction } from './runtime/define'
import { terminalAuth, trustedTerminal } from './runtime/terminals'

/**
 * GET answers the site's certificate, which is public. POST signs a text with the site's key: every terminal's print
 * service obeys that signature without asking, so it is for the company's people and its terminals alone.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({ request: z.string().optional(), terminalAuth: terminalAuth.nullish() }),
  async run({ input, request, sql, caller, setting }) {
    if (request.method === 'GET') return new Response(setting('QZ_SIGNING_CERTIFICATE') ?? '')
    if (!input.request) throw new Refusal('There is nothing to sign.')
    if (!(await worksHere(sql, caller))) {
      if (!input.terminalAuth) throw new Refusal('Please sign in first.', {}, 401)
      await trustedTerminal(sql, input.terminalAuth)
    }
    const key = setting('QZ_SIGNING_KEY')
    if (!key) throw new Error('QZ_SIGNING_KEY is not set')
    return new Response(await signText(await importSigningKey(key), input.request))
  },
})

/** Members of a loyalty programme can sign in too; only people who work with the system have a role. */
async function worksHere(sql: Sql, { userId }: Caller): Promise<boolean> {
  if (!userId) return false
  return (await sql.query('select from user_roles where user_id = $1', [userId])).rows.length > 0
}
