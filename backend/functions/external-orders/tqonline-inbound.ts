/*
 * Sending and recording are two steps. `ask` finds or builds the event and delivers it, and its
 * result reaches `run` as `answer`; `run` then writes down the outcome through noteDelivery and
 * tells the operator. A retry works on a stored outbound event that is not delivered, whereas a
 * test event is made up on the spot and gets its row only after the sending was tried.
 */
import { z } from 'zod'
import {
  type Delivery,
  deliver,
  EVENT_COLUMNS,
  noteDelivery,
  PARTNER,
  type PartnerEvent,
  SEALED_SECRET,
  US,
} from '../../partner/events'
import { Refusal, serverFunction } from '../runtime/define'

/** An event as it was sent just now. `delivery` is null while there is nowhere to send it to. */
interface Sent {
  event: PartnerEvent
  delivery: Delivery | null
}

/** An operator sends an event to the partner's site himself: one that has failed, or one to try the connection with. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.union([
    z.object({ action: z.literal('retry_event'), event_id: z.uuid() }),
    z.object({
      action: z.literal('send_event'),
      event_type: z.enum([
        'trial_started',
        'subscription_active',
        'failed_payment',
        'upgrade_opportunity',
        'churn_risk',
      ]),
      entity_type: z.literal('test'),
      entity_id: z.null(),
      payload: z.looseObject({ test: z.literal(true) }),
    }),
  ]),
  async ask({ input, read, setting }): Promise<Sent | undefined> {
    // The outer select has no FROM, so a row with the sealed secret comes back even when no event
    // matches. That is the case for a test event too, whose id is passed as null.
    const [found] = await read<{ sealed: string | null; event: PartnerEvent | null }>(
      `select ${SEALED_SECRET} as sealed, (
         select to_jsonb(event) from (
           select ${EVENT_COLUMNS} from integration_events as event
           where id = $1 and direction = 'outbound' and status <> 'delivered') as event) as event`,
      [input.action === 'retry_event' ? input.event_id : null],
    )
    // The id and time are set here, before there is a row, so that the site and the table get the
    // same ones.
    const event =
      input.action === 'retry_event'
        ? found!.event
        : {
            id: crypto.randomUUID(),
            event_type: input.event_type,
            entity_type: input.entity_type,
            entity_id: input.entity_id,
            created_at: new Date().toISOString(),
            payload: input.payload,
          }
    // Undefined means that there is no such event to send, which `run` turns into a refusal. A
    // null delivery is something else: the event exists but has nowhere to go.
    return event ? { event, delivery: await deliver(event, found!.sealed, setting) } : undefined
  },
  async run({ input, sql, answer }) {
    const sent = answer as Sent | undefined
    if (!sent) throw new Refusal('This event has arrived already, or no longer exists.')
    const { event, delivery } = sent
    // The row has to be there before noteDelivery is given its id. A retried event has one
    // already.
    if (input.action === 'send_event') {
      await sql.query(
        `insert into integration_events
           (id, direction, event_type, source_system, target_system, payload, created_at, next_try_at)
         values ($1, 'outbound', $2, $3, $4, $5, $6, now())`,
        [event.id, event.event_type, US, PARTNER, JSON.stringify(event.payload), event.created_at],
      )
    }
    // Without a delivery there is no outcome to note. The event keeps waiting, so the reply says
    // that it will be tried again.
    const willRetry = delivery ? await noteDelivery(sql, event.id, delivery) : true
    if (delivery?.isDelivered) return { success: true }
    return {
      success: false,
      error: delivery?.error ?? 'TQ Online is not connected yet.',
      will_retry: willRetry,
    }
  },
})
