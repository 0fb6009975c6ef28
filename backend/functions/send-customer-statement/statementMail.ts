/*
 * Turns one statement into the subject, plain text and HTML of a mail, with both bodies made from
 * the same Statement.
 */
import { statementHtml } from '../../../src/finance/debtors/statementPage'
import {
  closingNote,
  type Statement,
  statementDay,
  statementLines,
  statementSummary,
} from '../../../src/finance/debtors/statementText'

/** Programs that show no HTML get the same lines as text. */
export function statementMail(statement: Statement): { subject: string; text: string; html: string } {
  const { issuer, client, statement_date } = statement
  const day = statementDay(statement_date)
  // A line without a debit shows its credit with a minus, so a credit of 150.00 reads -150.00.
  // Parts that come out empty are dropped before blank lines join the rest.
  return {
    subject: `Statement of account from ${issuer?.name}, ${day}`,
    text: [
      `Dear ${client?.name},`,
      `this is your statement of account with ${issuer?.name} as at ${day}.`,
      statementLines(statement)
        .map(
          ({ date, type, reference, debit, credit }) =>
            `${date}  ${type} ${reference}  ${debit || `-${credit}`}`,
        )
        .join('\n'),
      statementSummary(statement)
        .map(([label, amount]) => `${label}: ${amount}`)
        .join('\n'),
      closingNote(statement),
    ]
      .filter(Boolean)
      .join('\n\n'),
    html: statementHtml(statement),
  }
}
