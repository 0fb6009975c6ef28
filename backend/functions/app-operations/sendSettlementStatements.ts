/*
 * Sends the settlement statements of a period one after the other and reports for each store
 * whether it went out. A store without an address or a mail that fails doesn't stop the others.
 */
import { sastDateString } from '../../../src/shared/tradingDay'
import { statementsOf } from '../../settlementMails/statements'
import { centreAction } from './action'
import { periodFields } from './settledPeriod'
import { noteInTrail } from './trail'

interface Sent {
  name: string
  ok: boolean
  error?: string
}

/** Mails stores what they are owed of a period, now. Each goes to the store's own address: nobody chooses another. */
export default centreAction({
  right: 'manage_patron_app_wallets',
  fields: periodFields,
  async run(call) {
    const { sql, scope, fields, sendEmail } = call
    const period = { from: sastDateString(fields.from), to: sastDateString(fields.to) }
    const statements = await statementsOf(sql, {
      customerId: scope.customerId,
      branchId: fields.branchId ?? null,
      ...period,
      kind: 'asked',
    })
    const sent: Sent[] = []
    for (const { name, to, write } of statements) {
      if (!to) {
        sent.push({ name, ok: false, error: 'No address' })
        continue
      }
      // Outside the savepoint and the `try`: a statement that can't be written ends the whole
      // action.
      const email = await write()
      // Postgres refuses further statements in a transaction once one has failed. Going back to
      // this point lets the loop and the note in the trail carry on after a failed mail.
      await sql.query('savepoint mail')
      try {
        await sendEmail({ to, template: 'settlement_statement', ...email, companyId: scope.customerId })
        sent.push({ name, ok: true })
      } catch (error) {
        await sql.query('rollback to savepoint mail')
        sent.push({ name, ok: false, error: (error as Error).message })
      }
    }
    // Failures are noted as well, but without their messages.
    await noteInTrail(call, {
      action: 'settlement_statements.sent',
      entityType: 'settlement',
      metadata: { ...period, sent: sent.map(({ name, ok }) => ({ name, ok })) },
    })
    return { sent }
  },
})
