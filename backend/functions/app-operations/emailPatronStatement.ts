/*
 * Builds a member's statement from his timeline and mails it as plain text and as HTML. The order
 * matters: the recipient is checked before the timeline is read, an empty result stops the call
 * before anything is sent, and the trail entry follows the mail, so a failed sending is not
 * recorded as done.
 */
import { z } from 'zod'
import { filterTimeline, periodOf, statementLine } from '../../../src/patrons/members/timeline'
import { counted } from '../../../src/shared/counted'
import { escapeHtml } from '../../../src/shared/html'
import { formatMoney } from '../../../src/shared/money'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { standingOf, timelineOf } from './memberRecord'
import { noteInTrail } from './trail'

/**
 * An empty string means that the period is open on that side.
 */
const day = z.union([z.literal(''), z.iso.date()])

/**
 * Mails a member what happened between him and the company. The lines are read here, by the filters of the page: whoever
 * could send them along could mail any text in the company's name.
 */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({
    patronId: z.uuid(),
    recipient: z.email('Enter a valid e-mail address.'),
    search: z.string().max(200).default(''),
    kind: z.string().max(40).default(''),
    from: day.default(''),
    to: day.default(''),
  }),
  async run(call) {
    const { sql, scope, fields, sendEmail } = call
    const { patron, profile, wallet } = await standingOf(sql, scope, fields.patronId)
    // A member may have one address in the company's records and another in his app profile;
    // either counts as his own. Blanks around them and capitals make no difference, and a missing
    // one matches nothing.
    const own = [patron.email, profile?.email].map((email) => email?.trim().toLowerCase())
    const isOwn = own.includes(fields.recipient.toLowerCase())
    if (!isOwn && !scope.isAdministrator) {
      throw new Refusal('Only an administrator may send this to another address than the member’s own.', {
        code: 'FORBIDDEN',
      })
    }
    // The same filter functions as in the page's code, so the mail holds the lines that these
    // filters leave there.
    const lines = filterTimeline(await timelineOf(sql, fields.patronId), fields).map(statementLine)
    if (lines.length === 0) throw new Refusal('No events match these filters.', { code: 'INVALID' })
    const { rows } = await sql.query<{ name: string }>(
      `select coalesce(nullif(business_display_name, ''), name) as name from customers where id = $1`,
      [scope.customerId],
    )
    const company = rows[0]!.name
    // The balance is kept in cents and formatted in whole units: 13000 becomes 130.
    const balance = formatMoney(wallet.postedBalanceCents / 100, { prefix: 'R ' })
    const summary = `${periodOf(fields)} · ${counted(lines.length, 'event')} · posted wallet ${balance}`
    await sendEmail({
      to: fields.recipient,
      companyId: scope.customerId,
      // The log would go on naming a member who has asked to be forgotten.
      template: null,
      subject: `Your statement from ${company}`,
      text: [
        `Member statement${patron.name ? ` — ${patron.name}` : ''}`,
        summary,
        lines
          .map(({ date, detail, amount }) => [date, detail, amount && `R ${amount}`].join('  ').trim())
          .join('\n'),
      ].join('\n\n'),
      html: page(`Member statement${patron.name ? ` — ${patron.name}` : ''}`, summary, lines),
    })
    // The member's own address is not written down, just that it was his. Another address is
    // named, so that one can see later where the statement went.
    await noteInTrail(call, {
      action: 'patron.statement_emailed',
      entityType: 'patron',
      entityId: fields.patronId,
      metadata: {
        period: periodOf(fields),
        events: lines.length,
        to: isOwn ? 'own address' : fields.recipient,
      },
    })
    return {}
  },
})

/**
 * Ends in an open `text-align:`, which each cell completes with its own side.
 */
const CELL = 'padding:4px 8px;border-bottom:1px solid #e2e8f0;text-align:'

/** Programs for e-mails know no stylesheets, so each part has its look with it. */
function page(title: string, summary: string, lines: ReturnType<typeof statementLine>[]): string {
  // Places count from 0, so 3 is the amount, set to the right like its heading. Each text is
  // escaped here, because names and details may contain characters that mean something in HTML.
  const row = (cells: string[], tag: string) =>
    `<tr>${cells.map((text, place) => `<${tag} style="${CELL}${place === 3 ? 'right' : 'left'}">${escapeHtml(text)}</${tag}>`).join('')}</tr>`
  // A line without an amount gets an empty cell instead of a lone `R`, and the columns stay in
  // line.
  return [
    '<div style="font-family:Arial,sans-serif;font-size:13px;color:#0f172a">',
    `<b style="font-size:18px">${escapeHtml(title)}</b><p>${escapeHtml(summary)}</p>`,
    '<table style="width:100%;border-collapse:collapse">',
    row(['Date', 'Type', 'Detail', 'Amount'], 'th'),
    ...lines.map(({ date, type, detail, amount }) =>
      row([date, type, detail, amount && `R ${amount}`], 'td'),
    ),
    '</table></div>',
  ].join('\n')
}
