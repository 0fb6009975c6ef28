/*
 * Reads which tenant and client a statement belongs to and demands the right to that tenant's
 * finances before any of its content is fetched. It then takes a lock on the client's row, reads
 * the statement with its client and issuer, mails it through statementMail and stamps emailed_at.
 * The order matters: the lock comes before isMailed is read, and the stamp comes last, because the
 * next caller's isMailed is worked out from it.
 */
import { z } from 'zod'
import type { Statement } from '../../../src/finance/debtors/statementText'
import { Refusal, serverFunction } from '../runtime/define'
import { demandFinance } from '../sales-documents/rights'
import { statementMail } from './statementMail'

/** Mails a client his statement, at the address that the company has of him and no other. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    statement_id: z.uuid(),
    /** For whoever mails to many: leaves out a client who has had a statement as at this day. */
    once: z.boolean().nullish(),
  }),
  async run({ input, sql, sendEmail }): Promise<{ ok: true; sent: boolean }> {
    const found = await sql.query<{ tenantId: string; debtorId: string }>(
      'select tenant_id as "tenantId", debtor_id as "debtorId" from client_statements where id = $1',
      [input.statement_id],
    )
    // An unknown id gives no row, so the right is demanded for undefined. The lines below read
    // rows[0]! and count on a refusal here.
    await demandFinance(sql, found.rows[0]?.tenantId)
    // Two people who mail it at the same moment take their turns.
    await sql.query('select from fin_customers where id = $1 for no key update', [found.rows[0]!.debtorId])
    // isMailed looks at all statements of this client with the same date, this one included, so
    // another copy for that day counts too.
    const { rows } = await sql.query<Statement & { email: string | null; isMailed: boolean }>(
      `select statement.id, to_char(statement_date, 'YYYY-MM-DD') as statement_date, opening_balance::float,
         total_invoiced::float, total_paid::float, closing_balance::float, line_items,
         to_jsonb(client) as client, nullif(trim(client.email), '') as email,
         jsonb_build_object('name', tenant.name, 'email', tenant.email, 'phone', tenant.phone) as issuer,
         exists (
           select from client_statements as other
           where other.debtor_id = client.id and other.statement_date = statement.statement_date
             and other.emailed_at is not null) as "isMailed"
       from client_statements as statement
       join fin_customers as client on client.id = debtor_id
       join customers as tenant on tenant.id = statement.tenant_id
       where statement.id = $1`,
      [input.statement_id],
    )
    const statement = rows[0]
    if (!statement) throw new Refusal('This statement no longer exists.')
    // A blank address counts as none: the query trims it and turns '' into null.
    if (!statement.email) throw new Refusal(`${statement.client?.name} has no e-mail address.`)
    // Without once, a statement that has gone out before is mailed again.
    if (input.once && statement.isMailed) return { ok: true, sent: false }
    await sendEmail({
      to: statement.email,
      companyId: found.rows[0]!.tenantId,
      template: 'customer_statement',
      ...statementMail(statement),
    })
    // If sendEmail throws, this is not reached, so a later call with once still tries.
    await sql.query('update client_statements set emailed_at = now() where id = $1', [statement.id])
    return { ok: true, sent: true }
  },
})
