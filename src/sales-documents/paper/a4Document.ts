import { roundCents } from '../../shared/money'
import { computeLineTotals } from '../lines/lineTotals'
import { humanizeKey, isPrintedType } from './identifierTypes'

export const DOCUMENT_TITLES = {
  quote: 'Quote',
  sales_order: 'Sales Order',
  delivery_note: 'Delivery Note',
  tax_invoice: 'Tax Invoice',
  credit_note: 'Credit Note',
  statement: 'Statement',
} as const

export type A4DocumentType = 'quote' | 'sales_order' | 'delivery_note' | 'tax_invoice'

export interface UnitLabel {
  serial: string | null
  unit_number: string | null
  batch_number: string | null
  expiry_date: string | null
}

export interface A4Line {
  description: string
  code: string | null
  quantity: number
  /** With the discount taken off. */
  unit_price_excl: number
  line_total_excl: number
  vat_rate: number
  units: UnitLabel[]
}

export interface PrintedIdentifier {
  type: string
  label: string
  value: string
  issued_at: string | null
  expires_at: string | null
}

export interface DocumentAddress {
  line1?: string | null
  line2?: string | null
  city?: string | null
  province?: string | null
  postal_code?: string | null
  country?: string | null
}

export interface DocumentParty {
  name: string
  phone: string | null
  email: string | null
  address: DocumentAddress | null
  identifiers: PrintedIdentifier[]
}

export interface DocumentBankDetails {
  name: string
  bank_name: string | null
  account_number: string | null
  branch_code: string | null
  /** For the payer to quote. */
  reference: string
}

export interface A4Layout {
  logo_url?: string | null
  accent_colour: string
  header_note?: string | null
  footer_note?: string | null
  terms_text?: string | null
  show_banking: boolean
  show_unit_serials: boolean
  show_batch_expiry: boolean
}

export interface PrintedTotals {
  subtotalExcl: number
  vatGroups: { rate: number; vat: number }[]
  totalIncl: number
}

/** All that stands on the paper of a sales document. Issued invoices are kept in this form: fields are added, never renamed. */
export interface A4Document {
  doc_type: A4DocumentType
  title: string
  number: string
  date: string
  /** Its paper must not pass for one that is still to be paid. */
  is_void: boolean
  client_reference: string | null
  seller: DocumentParty
  buyer: DocumentParty
  lines: A4Line[]
  /** What was charged stands there, also where somebody has given up his registration since. */
  charges_vat: boolean
  /** As they were stored with the document, and are owed. */
  totals: PrintedTotals
  bank: DocumentBankDetails | null
  layout: A4Layout
}

interface StoredParty {
  name: string
  phone: string | null
  email: string | null
  address: string | null
  vat_number: string | null
  registration_number: string | null
}

interface StoredIdentifier {
  party: 'tenant' | 'branch' | 'client'
  type: string
  label: string | null
  value: string
  issued_at: string | null
  expires_at: string | null
}

interface StoredLine extends Omit<A4Line, 'unit_price_excl' | 'line_total_excl'> {
  unit_price_excl: number | null
  discount_percent: number
  vat_amount: number | null
  line_total_excl: number | null
}

interface StoredLayout extends Partial<A4Layout> {
  seller_identifier_types: string[]
  buyer_identifier_types: string[]
  bank: Omit<DocumentBankDetails, 'reference'> | null
}

/** What the procedure `document_facts` answers. Where an invoice has its paper, that stands for all that follows. */
export interface DocumentFacts {
  tenant_id: string
  branch_id: string | null
  /** As it was issued. */
  paper?: A4Document | null
  /** Of an invoice for what the client took on account at a till. */
  client_sale_id?: string | null
  number: string | null
  date: string
  is_void: boolean
  customer_name?: string | null
  client_reference?: string | null
  subtotal?: number
  total?: number
  lines: StoredLine[]
  charges_vat: boolean
  company: StoredParty | null
  branch: StoredParty | null
  client: StoredParty | null
  client_address: DocumentAddress | null
  identifiers: StoredIdentifier[]
  /** What the operator has switched on for the company. */
  options: string[]
  layout: StoredLayout | null
}

export const DEFAULT_ACCENT = '#2a78d6'

/** One line of an address book holds an address as somebody typed it. */
const asAddress = (text: string | null | undefined) => (text?.trim() ? { line1: text } : null)

/**
 * The numbers that print for a party. Its VAT and registration number stand in its own record, unless somebody has entered
 * them again as identifiers. An empty list of types lets all of them through.
 */
function identifiersOf(
  facts: DocumentFacts,
  parties: readonly StoredIdentifier['party'][],
  records: readonly (StoredParty | null)[],
  types: readonly string[],
): PrintedIdentifier[] {
  const entered = facts.identifiers.filter(({ party }) => parties.includes(party))
  const recorded = [
    ['vat_number', records.find((record) => record?.vat_number)?.vat_number],
    ['company_registration', records.find((record) => record?.registration_number)?.registration_number],
  ].flatMap(([type, value]) =>
    type && value && !entered.some((identifier) => identifier.type === type)
      ? [{ type, value, label: null, issued_at: null, expires_at: null }]
      : [],
  )
  return [...recorded, ...entered]
    .filter(({ type }) => (types.length === 0 || types.includes(type)) && isPrintedType(type, facts.options))
    .map(({ type, label, value, issued_at, expires_at }) => ({
      type,
      label: label || humanizeKey(type),
      value,
      issued_at,
      expires_at,
    }))
}

function sellerOf(facts: DocumentFacts): DocumentParty {
  const { company, branch, layout } = facts
  return {
    name: branch?.name ? `${company?.name ?? ''} — ${branch.name}` : company?.name || 'Seller',
    phone: branch?.phone ?? company?.phone ?? null,
    email: branch?.email ?? company?.email ?? null,
    address: asAddress(branch?.address) ?? asAddress(company?.address),
    identifiers: identifiersOf(
      facts,
      ['tenant', 'branch'],
      [branch, company],
      layout?.seller_identifier_types ?? [],
    ).filter(({ type }) => facts.charges_vat || type !== 'vat_number'),
  }
}

function buyerOf(facts: DocumentFacts): DocumentParty {
  const { client, client_address, layout } = facts
  if (!client) return { name: 'Cash Customer', phone: null, email: null, address: null, identifiers: [] }
  return {
    name: client.name || 'Client',
    phone: client.phone,
    email: client.email,
    address: client_address ?? asAddress(client.address),
    identifiers: identifiersOf(facts, ['client'], [client], layout?.buyer_identifier_types ?? []),
  }
}

/** Its worth as it was stored. Lines that an earlier release has left without one are worked out. */
function worthOf(line: StoredLine): { excl: number; vat: number } {
  const computed = computeLineTotals({ ...line, unit_price_excl: line.unit_price_excl ?? 0 })
  return { excl: line.line_total_excl ?? computed.excl, vat: line.vat_amount ?? computed.vat }
}

function lineOf(line: StoredLine): A4Line {
  const { description, code, quantity, vat_rate, units } = line
  const { excl } = worthOf(line)
  const unitPrice = quantity ? excl / quantity : (line.unit_price_excl ?? 0)
  return {
    description,
    code,
    quantity,
    unit_price_excl: unitPrice,
    line_total_excl: excl,
    vat_rate,
    units,
  }
}

function totalsOf({ lines, subtotal, total }: DocumentFacts): PrintedTotals {
  const groups = new Map<number, number>()
  for (const line of lines) groups.set(line.vat_rate, (groups.get(line.vat_rate) ?? 0) + worthOf(line).vat)
  return {
    subtotalExcl: subtotal ?? 0,
    vatGroups: [...groups]
      .sort(([one], [other]) => one - other)
      .map(([rate, vat]) => ({ rate, vat: roundCents(vat) })),
    totalIncl: total ?? 0,
  }
}

export function assembleA4Document(docType: A4DocumentType, facts: DocumentFacts): A4Document {
  const { layout, client, is_void } = facts
  if (facts.paper) return { ...facts.paper, is_void }
  const totals = totalsOf(facts)
  const number = facts.number ?? ''
  return {
    doc_type: docType,
    title: docType === 'tax_invoice' && !facts.charges_vat ? 'Invoice' : DOCUMENT_TITLES[docType],
    number,
    date: facts.date,
    is_void,
    client_reference: facts.client_reference || (client ? null : facts.customer_name) || null,
    seller: sellerOf(facts),
    buyer: buyerOf(facts),
    lines: facts.lines.map(lineOf),
    charges_vat: facts.charges_vat || totals.vatGroups.some(({ vat }) => vat > 0),
    totals,
    bank: layout?.show_banking && layout.bank ? { ...layout.bank, reference: number } : null,
    layout: {
      accent_colour: layout?.accent_colour || DEFAULT_ACCENT,
      logo_url: layout?.logo_url,
      header_note: layout?.header_note,
      footer_note: layout?.footer_note,
      terms_text: layout?.terms_text,
      show_banking: layout?.show_banking ?? true,
      show_unit_serials: layout?.show_unit_serials ?? true,
      show_batch_expiry: layout?.show_batch_expiry ?? true,
    },
  }
}
