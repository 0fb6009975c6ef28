/*
 * Saves a company's settlement fees and mail settings, and notes the old and new value of what
 * changed. The row is created if need be, locked, read, and only then compared and written, so two
 * people who save at once can't overwrite each other's fields.
 */
import { z } from 'zod'
import { centreAction } from './action'
import { type FeeSettings, feeSettings, feesOf } from './settlement'
import { noteInTrail } from './trail'

/** What head office keeps of what it pays to its stores, and when it tells them. */
export default centreAction({
  right: 'administrator',
  fields: z.object({ patch: feeSettings.partial() }),
  async run(call) {
    const { sql, scope, fields } = call
    // The lock below needs a row to hold; a select that finds none locks nothing.
    await sql.query(
      'insert into internal.settlement_settings (customer_id) values ($1) on conflict do nothing',
      [scope.customerId],
    )
    await sql.query('select from internal.settlement_settings where customer_id = $1 for no key update', [
      scope.customerId,
    ])
    const before = await feesOf(sql, scope.customerId)
    const after: FeeSettings = { ...before, ...fields.patch }
    const changed = (Object.keys(after) as (keyof FeeSettings)[]).filter(
      (name) => after[name] !== before[name],
    )
    // Saving the same values again writes neither the row nor a note.
    if (changed.length === 0) return {}
    // The right-hand sides see the row as it was before the update. `emails_since` therefore
    // restarts only when the switch or the schedule really differs; a change of fee leaves it
    // alone.
    await sql.query(
      `update internal.settlement_settings set
         fee_percent = $2, fee_fixed = $3, extra_recipient = $6,
         emails_since = case when (auto_email_enabled, email_schedule) = ($4, $5) then emails_since else now() end,
         auto_email_enabled = $4, email_schedule = $5
       where customer_id = $1`,
      [
        scope.customerId,
        after.fee_percent,
        after.fee_fixed,
        after.auto_email_enabled,
        after.email_schedule,
        after.extra_recipient,
      ],
    )
    await noteInTrail(call, {
      action: 'settlement_fees.saved',
      entityType: 'settlement_settings',
      entityId: scope.customerId,
      metadata: Object.fromEntries(changed.map((name) => [name, { from: before[name], to: after[name] }])),
    })
    return {}
  },
})
