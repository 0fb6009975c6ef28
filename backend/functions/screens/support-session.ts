import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { deviceKeyOf, screenIdentity } from './screen'

const request = z.object({
  ...screenIdentity.shape,
  sessionId: z.uuid(),
  /** `look` reads a request that has just come, `start` takes it up, `end` closes it. */
  step: z.enum(['look', 'start', 'end']),
  /** How it ended. */
  outcome: z.enum(['ended', 'declined', 'failed']).nullish(),
  reason: z.string().trim().max(200).nullish(),
})

interface SupportSession {
  mode: 'screen' | 'mirror'
  /** Who wants to see the screen. */
  agentName: string
  /** He may press buttons on it. */
  remoteControl: boolean
}

/** A message may be repeated days later, when nobody is there any more who asked. */
const REQUEST_LIVES = '2 minutes'

/** By which a screen takes up and ends what support has asked of it. It has no user who could read the sessions. */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<{ ok: true; session: SupportSession }> {
    const { sql, input } = call
    const device = await deviceKeyOf(call)
    const { rows } = await sql.query<SupportSession & { status: string; isFresh: boolean }>(
      `select session.status, mode, remote_control_enabled as "remoteControl",
         requested_at > now() - $3::interval as "isFresh",
         coalesce(nullif(full_name, ''), profiles.email, 'Global Support') as "agentName"
       from support_screen_sessions as session left join profiles on profiles.id = agent_user_id
       where session.id = $1 and device_key = $2 for no key update of session`,
      [input.sessionId, device, REQUEST_LIVES],
    )
    const found = rows[0]
    if (!found) throw new Refusal('Nobody has asked for this screen.', { code: 'NOT_FOUND' })
    const { status, isFresh, ...session } = found
    if (input.step === 'end') {
      await sql.query(
        `update support_screen_sessions set status = $2, ended_at = now(), decline_reason = $3
         where id = $1 and status in ('requested', 'active')`,
        [input.sessionId, input.outcome ?? 'ended', input.reason || null],
      )
      return { ok: true, session }
    }
    if (status !== 'requested' || !isFresh) {
      throw new Refusal('This request is over.', { code: 'CHANGED' })
    }
    if (input.step === 'start') {
      await sql.query(
        `update support_screen_sessions set status = 'active', accepted_at = now() where id = $1`,
        [input.sessionId],
      )
    }
    return { ok: true, session }
  },
})
