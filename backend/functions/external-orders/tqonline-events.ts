import { z } from 'zod'
import { PARTNER, US } from '../../partner/events'
import { digestOf } from '../codes/secrets'
import { Refusal, serverFunction } from '../runtime/define'

const text = z.string().max(500).nullish()

const event = z.object({
  /** The site's own name for the event: one that comes again is there already. */
  event_id: z.string().min(1).max(100),
  event_type: z.enum(['deal_won', 'trial_request', 'plan_selected', 'contact_update', 'deal_stage_changed']),
  payload: z.looseObject({ company_name: text, email: text, name: text }),
})

/** Takes events of the partner's site, which shows the key that it got for its code. They are written down, and no more. */
export default serverFunction({
  access: 'anyone',
  // Judged below: the site looks at the status of the reply.
  input: z.record(z.string(), z.unknown()),
  async run({ input, request, sql }) {
    const { rows } = await sql.query(
      `select from internal.partner_keys join integration_connections as connection on connection.id = connection_id
       where key_digest = $1 and is_active`,
      [await digestOf(request.headers.get('x-api-key') ?? '')],
    )
    if (!rows.length) throw new Refusal('This key is not known here.', {}, 401)
    const { data, error } = event.safeParse(input)
    if (error) throw new Refusal(z.prettifyError(error), {}, 400)
    await sql.query(
      `insert into integration_events
         (direction, event_type, source_system, target_system, partner_event_id, payload, status, attempts)
       values ('inbound', $1, $2, $3, $4, $5, 'delivered', 1)
       on conflict (partner_event_id) do nothing`,
      [data.event_type, PARTNER, US, data.event_id, JSON.stringify(data.payload)],
    )
    return { success: true }
  },
})
