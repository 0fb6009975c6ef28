import { type A4Document, DEFAULT_ACCENT } from '../../src/sales-documents/paper/a4Document'
import { formatDocumentDate } from '../../src/sales-documents/paper/documentText'
import { addDays } from '../../src/shared/tradingDay'
import type { BackendContext } from '../context'
import type { Sql } from '../db/database'

type Setting = BackendContext['setting']

const TITLES: Record<string, string> = {
  proforma: 'Pro Forma Invoice',
  tax_invoice: 'Tax Invoice',
  credit_note: 'Credit Note',
}

const VAT_RATE = 15

interface Stored {
  document_type: string
  invoice_number: string | null
  issued_at: string
  due_date: string | null
  status: string
  paid_at: string | null
  subtotal: number
  discount_amount: number
  tax_amount: number
  amount: number
  lines: { label: string; how: string | null; amount: number }[] | null
  /** The days that it pays for; `until` is the first that it doesn't. */
  since: string | null
  until: string | null
  admin_notes: string | null
  client: string
  contact: string | null
  phone: string | null
  email: string | null
  address: string | null
  vat_number: string | null
}

async function readStored(sql: Sql, id: string): Promise<Stored | undefined> {
  const { rows } = await sql.query<{ stored: Stored }>(
    `select to_jsonb(paper) as stored from (
       select
         document_type, invoice_number, issued_at, due_date, invoice.status, invoice.paid_at, subtotal, invoice.discount_amount,
         tax_amount, invoice.amount, invoice.bill -> 'lines' as lines, admin_notes,
         coalesce(period_start, billing_date) as since,
         coalesce(period_end, internal.period_end(subscription, billing_date)) as until,
         coalesce(nullif(registered_name, ''), customers.name) as client, nullif(billing_contact_name, '') as contact,
         coalesce(nullif(billing_phone, ''), contact_phone) as phone,
         coalesce(nullif(billing_email, ''), contact_email) as email,
         coalesce(nullif(billing_address, ''), customers.address) as address,
         coalesce(nullif(profile.vat_number, ''), customers.vat_number) as vat_number
       from subscription_invoices as invoice
       join customers on customers.id = invoice.tenant_id
       left join debtor_billing_profiles as profile on profile.tenant_id = invoice.tenant_id
       left join tenant_subscriptions as subscription on subscription.id = invoice.tenant_subscription_id
       left join subscription_billing_runs as run on run.id = billing_run_id
       where invoice.id = $1) as paper`,
    [id],
  )
  return rows[0]?.stored
}

const identifiers = (numbers: Record<string, string | null | undefined>) =>
  Object.entries(numbers).flatMap(([label, value]) =>
    value ? [{ type: label, label, value, issued_at: null, expires_at: null }] : [],
  )

const onOneLine = (text: string | null | undefined) => ({ line1: text?.trim().replace(/\s*\n\s*/g, ', ') })

/** The operator, by the settings from which the legal pages know him too. */
function sellerOf(setting: Setting): A4Document['seller'] {
  return {
    name: setting('VITE_OWNER_NAME') || 'Tillora',
    phone: setting('VITE_OWNER_PHONE') || null,
    email: setting('VITE_OWNER_EMAIL') || null,
    address: onOneLine(setting('VITE_OWNER_ADDRESS')),
    identifiers: identifiers({
      'VAT number': setting('VITE_OWNER_VAT_NUMBER'),
      'Registration number': setting('VITE_OWNER_REGISTRATION'),
    }),
  }
}

/** Whom a company pays that doesn't pay online. */
function bankOf(setting: Setting, stored: Stored): A4Document['bank'] {
  const account_number = setting('OWNER_BANK_ACCOUNT')
  if (!account_number || stored.document_type !== 'proforma') return null
  return {
    name: setting('OWNER_BANK_ACCOUNT_NAME') || sellerOf(setting).name,
    bank_name: setting('OWNER_BANK_NAME') || null,
    account_number,
    branch_code: setting('OWNER_BANK_BRANCH') || null,
    reference: stored.invoice_number ?? '',
  }
}

function noteOf({ since, until, due_date, paid_at, document_type }: Stored): string {
  const days =
    since && until && `For ${formatDocumentDate(since)} to ${formatDocumentDate(addDays(until, -1))}.`
  const payment = paid_at
    ? `Paid on ${formatDocumentDate(paid_at)}.`
    : due_date && document_type !== 'credit_note' && `Due on ${formatDocumentDate(due_date)}.`
  return [days, payment].filter(Boolean).join(' ')
}

function linesOf(stored: Stored): A4Document['lines'] {
  const lines = stored.lines ?? [{ label: 'Subscription', how: null, amount: stored.subtotal }]
  const discount = { label: 'Discount', how: null, amount: -stored.discount_amount }
  return [...lines, ...(stored.discount_amount > 0 ? [discount] : [])].map(({ label, how, amount }) => ({
    description: how ? `${label} (${how})` : label,
    code: null,
    quantity: 1,
    unit_price_excl: amount,
    line_total_excl: amount,
    vat_rate: VAT_RATE,
    units: [],
  }))
}

/** What a company is billed, as a sheet of paper with the amounts that were stored. Null where there is no such document. */
export async function readBillPaper(sql: Sql, setting: Setting, id: string): Promise<A4Document | null> {
  const stored = await readStored(sql, id)
  if (!stored) return null
  return {
    doc_type: 'tax_invoice',
    title: TITLES[stored.document_type] ?? 'Invoice',
    number: stored.invoice_number ?? '',
    date: stored.issued_at,
    is_void: stored.status === 'cancelled',
    client_reference: null,
    seller: sellerOf(setting),
    buyer: {
      name: stored.client,
      phone: stored.phone,
      email: stored.email,
      address: { ...onOneLine(stored.address), ...(stored.contact && { line2: `Attn: ${stored.contact}` }) },
      identifiers: identifiers({ 'VAT number': stored.vat_number }),
    },
    lines: linesOf(stored),
    charges_vat: true,
    totals: {
      subtotalExcl: stored.subtotal - stored.discount_amount,
      vatGroups: [{ rate: VAT_RATE, vat: stored.tax_amount }],
      totalIncl: stored.amount,
    },
    bank: bankOf(setting, stored),
    layout: {
      accent_colour: DEFAULT_ACCENT,
      header_note: noteOf(stored),
      footer_note: stored.admin_notes,
      show_banking: true,
      show_unit_serials: false,
      show_batch_expiry: false,
    },
  }
}
