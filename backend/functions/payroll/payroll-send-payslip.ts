/*
 * Mails payslips as PDF attachments, in two stages. `ask` reads from the database whether the
 * caller may send at all, then builds a finished mail for each payslip he may reach, keyed by
 * payslip id. `run` gets that Map as `answer`, goes through the requested ids and either sends the
 * mail or notes why not. Both stages take their ids from `wanted`, so they agree on the list, and
 * one bad payslip doesn't stop the others.
 */
import { z } from 'zod'
import { buildPayslipPdf, type PayslipPdfData } from '../../../src/hr/payslips/payslipPdf'
import { toBase64 } from '../../../src/shared/base64'
import { day } from '../../../src/shared/officeText'
import type { Email } from '../../outbox'
import { Refusal, serverFunction } from '../runtime/define'

/** A function ends after half a minute, and the database serves others meanwhile. Pages send as many at a time. */
const MOST_AT_ONCE = 25

interface Payslip {
  id: string
  email: string | null
  companyId: string
  record: PayslipPdfData
}

interface Sent {
  payslip_id: string
  ok: boolean
  recipient?: string
  error?: string
}

interface Reply {
  results: Sent[]
  sent: number
  failed: number
}

/** Mails payslips to the people whom they pay. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    payslip_id: z.uuid().optional(),
    payslip_ids: z.array(z.uuid()).max(MOST_AT_ONCE).optional(),
  }),
  async ask({ input, read }) {
    const [caller] = await read<{ pays: boolean }>(
      `select access.is_unattended() or access.tenants('manager', '{pay_staff}') <> '{}' as pays`,
    )
    // Null says that the caller has no right, which `run` turns into a 403. An empty Map would say
    // something else: he may send, but none of these payslips was found.
    if (!caller?.pays) return null
    // Cancelled payslips, and those that are neither the caller's own nor of somebody he pays,
    // drop out here and come back from `run` as not found.
    const payslips = await read<Payslip>(
      `select slip.id, nullif(trim(email), '') as email, internal.payslip_record(slip.id) as record,
         employee.tenant_id as "companyId"
       from hr_payslips as slip join hr_employees as employee on employee.id = employee_id
       where slip.id = any ($1) and slip.status <> 'cancelled'
         and (user_id = access.caller() or internal.pays(employee_id))`,
      [wanted(input)],
    )
    return new Map(
      payslips.map((payslip) => [
        payslip.id,
        { to: payslip.email, mail: { ...mailOf(payslip), companyId: payslip.companyId } },
      ]),
    )
  },
  async run({ input, answer, sendEmail }): Promise<Reply> {
    const mails = answer as Map<string, { to: string | null; mail: Omit<Email, 'to'> }> | null
    if (!mails) throw new Refusal('You have no right to send payslips.', {}, 403)
    const ids = wanted(input)
    if (!ids.length) throw new Refusal('Choose a payslip.')
    const results: Sent[] = []
    for (const payslip_id of ids) {
      // A null address fails the parse, so the test for the ending and the `!` below it meet only
      // strings.
      const found = mails.get(payslip_id)
      if (!found) results.push({ payslip_id, ok: false, error: 'Payslip not found' })
      else if (!z.email().safeParse(found.to).success || /invalid$/i.test(found.to!)) {
        results.push({ payslip_id, ok: false, error: 'The employee has no e-mail address that works' })
      } else {
        await sendEmail({ to: found.to!, ...found.mail })
        results.push({ payslip_id, ok: true, recipient: found.to! })
      }
    }
    const sent = results.filter(({ ok }) => ok).length
    return { results, sent, failed: results.length - sent }
  },
})

/**
 * Payslip A alone together with the list [A, B] gives [A, B], so nobody is mailed twice in one
 * call. With neither field the result is empty, which `run` refuses.
 */
const wanted = ({ payslip_id, payslip_ids = [] }: { payslip_id?: string; payslip_ids?: string[] }) => [
  ...new Set(payslip_id ? [payslip_id, ...payslip_ids] : payslip_ids),
]

function mailOf({ record }: Payslip): Omit<Email, 'to'> {
  const { company_name, payslip_number, period_start, period_end, employee_name } = record
  const period = `${day(period_start)} – ${day(period_end)}`
  const pdf = buildPayslipPdf(record).output('arraybuffer')
  return {
    template: 'payslip',
    subject: `Your payslip, ${period}`,
    text: `Dear ${employee_name}\n\nYour payslip for ${period} is attached.\n\n${company_name}`,
    attachments: [
      {
        filename: `${payslip_number}.pdf`,
        contentType: 'application/pdf',
        content: toBase64(new Uint8Array(pdf)),
      },
    ],
  }
}
