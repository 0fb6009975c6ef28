import { z } from 'zod'
import {
  type A4Document,
  assembleA4Document,
  DOCUMENT_TITLES,
} from '../../../src/sales-documents/paper/a4Document'
import { renderA4DocumentHtml } from '../../../src/sales-documents/paper/a4Page'
import { renderA4DocumentPdf } from '../../../src/sales-documents/paper/a4Pdf'
import { escapeHtml } from '../../../src/shared/html'
import { actAs } from '../../identity'
import { Refusal, serverFunction } from '../runtime/define'
import { isWithinLimit } from '../runtime/limits'
import { readFacts } from './paper'
import { DOCUMENT_TABLES, noteDocument } from './record'

/** A month's invoices go out within an hour. More than that is somebody who uses our name for his own letters. */
const PER_HOUR = { most: 200, minutes: 60 }

/** Such a picture is a few centimetres wide on paper. */
const LARGEST_LOGO = 500_000

/** Null where it can't be drawn: the document then stands in the message itself. */
function pdfOf(paper: A4Document, logo: string | null | undefined): string | null {
  try {
    // The library would take a path for a picture too.
    return renderA4DocumentPdf(paper, logo?.startsWith('data:image/jpeg;base64,') ? logo : undefined)
  } catch (error) {
    console.error('[email] PDF export failed, falling back to inline HTML', error)
    return null
  }
}

/** Mails a sales document. What it says and what its file is called comes from here, so nobody can send another in our name. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    docType: z.enum(['quote', 'sales_order', 'delivery_note', 'tax_invoice']),
    docId: z.uuid(),
    to: z.email('Enter a valid recipient email'),
    cc: z.array(z.email('Enter valid Cc addresses')).max(10).default([]),
    subject: z.string().trim().max(300).default(''),
    message: z.string().max(10_000).default(''),
    attachPdf: z.boolean().default(true),
    /** The layout's logo as the data address of a JPEG: the server fetches no address that somebody has typed. */
    logo: z.string().max(LARGEST_LOGO).nullish(),
  }),
  async run({ input, sql, caller, sendEmail }): Promise<{ ok: true; attachedPdf: boolean }> {
    const { docType, docId, to, cc, message, attachPdf, logo } = input
    // Under his own rights for this one question.
    await sql.query('savepoint reading')
    await actAs(sql, caller)
    const facts = await readFacts(sql, docType, docId)
    await sql.query('rollback to savepoint reading')
    if (!facts) throw new Refusal(`${DOCUMENT_TITLES[docType]} not found`)
    if (facts.client_sale_id) throw new Refusal('This was sold at a till. Print its slip instead.')
    if (!(await isWithinLimit(sql, `documents mailed by ${caller.userId}`, PER_HOUR)))
      throw new Refusal('You have sent very many documents within the hour. Please try again later.')

    const paper = assembleA4Document(docType, facts)
    const name = `${paper.title} ${paper.number}`.trim()
    const pdf = attachPdf ? pdfOf(paper, logo) : null
    const text = `<div style="font:14px Arial,sans-serif;white-space:pre-wrap">${escapeHtml(message)}</div>`
    await sendEmail({
      to,
      cc,
      companyId: facts.tenant_id,
      template: 'document',
      subject: input.subject.replace(/\s+/g, ' ') || name,
      text: message,
      html: pdf ? text : renderA4DocumentHtml(paper).replace('<body>', () => `<body>${text}<hr>`),
      attachments: pdf
        ? [
            {
              filename: `${name.replace(/[^\w.-]+/g, '_')}.pdf`,
              contentType: 'application/pdf',
              content: pdf,
            },
          ]
        : [],
    })
    await noteDocument(sql, 'document_emailed', {
      table: DOCUMENT_TABLES[docType],
      id: docId,
      tenantId: facts.tenant_id,
      branchId: facts.branch_id,
      userId: caller.userId,
      details: {
        doc_type: docType,
        doc_number: paper.number,
        recipient: to,
        cc: cc.join(', ') || null,
        attached_pdf: pdf !== null,
      },
    })
    return { ok: true, attachedPdf: pdf !== null }
  },
})
