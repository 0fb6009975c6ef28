import { z } from 'zod'
import { importSigningKey, signText } from '../../../src/shared/signingKey'
import type { Sql } from '../../db/database'
import type { Caller } from '../../identity'
import { Refusal, serverFunction } from '../runtime/define'
import { terminalAuth, trustedTerminal } from '../runtime/terminals'

/**
 * GET answers the site's certificate, which is public. POST signs a text with the site's key: every terminal's print
 * service obeys that signature without asking, so it is for the people and terminals of companies that we know. Anybody can
 * open a company: while it is on trial it gets no signature, and its print service asks each time.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({ request: z.string().optional(), terminalAuth: terminalAuth.nullish() }),
  async run({ input, request, sql, caller, setting }) {
    if (request.method === 'GET') return new Response(setting('QZ_SIGNING_CERTIFICATE') ?? '')
    if (!input.request) throw new Refusal('There is nothing to sign.')
    if (!(await isServed(sql, caller, input.terminalAuth))) return new Response('')
    const key = setting('QZ_SIGNING_KEY')
    if (!key) throw new Error('QZ_SIGNING_KEY is not set')
    return new Response(await signText(await importSigningKey(key), input.request))
  },
})

/** Refuses who belongs to no company. Members of a loyalty programme can sign in too; only who works here has a role. */
async function isServed(sql: Sql, { userId }: Caller, auth: z.infer<typeof terminalAuth> | null | undefined) {
  const { rows } = await sql.query<{ isServed: boolean }>(
    `select coalesce(bool_or(not internal.is_on_trial(customer_id)), true) as "isServed"
     from user_roles left join user_assignments using (user_id) where user_id = $1 having count(*) > 0`,
    [userId],
  )
  if (rows[0]) return rows[0].isServed
  if (!auth) throw new Refusal('Please sign in first.', {}, 401)
  return !(await isOnTrial(sql, (await trustedTerminal(sql, auth)).tenantId))
}

export async function isOnTrial(sql: Sql, tenantId: string): Promise<boolean> {
  const { rows } = await sql.query<{ isOnTrial: boolean }>('select internal.is_on_trial($1) as "isOnTrial"', [
    tenantId,
  ])
  return rows[0]!.isOnTrial
}
