/*
 * Holds how clients are read, checked, labelled and saved. Reading goes through client_cards,
 * which carries the balance and licences too, while saving writes to fin_customers. The schema and
 * the choice lists serve the form, and the labels serve the table. Creating and editing are saved
 * by separate functions, because an emptied amount means something different in each.
 */
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { saveRow } from '@/core/writes'
import { nextNumber } from '@/sales-documents/nextNumber'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** What shows a client or what he owes. */
export const CLIENT_QUERIES = ['client_cards', 'fin_customers', 'sales_invoices']

/** A store's clients are its own and those of the whole company. */
export function clientCardsOf({ tenantId, branchId }: PartialPlace) {
  // A function is returned so that each call starts a fresh query, to which the caller can add its
  // own filters and order. The company must be known by then; the clients page draws no list
  // without one.
  return () => {
    const cards = backendClient
      .from('client_cards')
      .select(
        'id, name, client_code, client_type, email, phone, credit_limit, credit_status, is_active, balance, licences',
      )
      .eq('tenant_id', tenantId!)
    return branchId ? cards.or(`branch_id.is.null,branch_id.eq.${branchId}`) : cards
  }
}

export type ClientRow = RowOf<ReturnType<typeof clientCardsOf>>

export async function readClient(id: string) {
  const { data } = await backendClient
    .from('client_cards')
    .select('*')
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  // Null when no such client is visible to the caller; a failed request throws instead.
  return data
}

export type ClientCard = NonNullable<Awaited<ReturnType<typeof readClient>>>

/** What a panel of a client's page is told. */
export interface ClientPanelProps {
  clientId: string
  tenantId: string
  client: ClientCard
}

interface Choice {
  value: string
  label: string
}

const CLIENT_TYPES: readonly Choice[] = [
  { value: 'cash', label: 'Cash' },
  { value: 'trade', label: 'Trade' },
  { value: 'account', label: 'Account' },
]

const CREDIT_STATES: readonly Choice[] = [
  { value: 'ok', label: 'OK' },
  { value: 'watch', label: 'Watch' },
  { value: 'hold', label: 'Hold' },
]

/** Tills and documents write nothing, or words of their own, for the usual case: it stands first. */
function withUsual(choices: readonly Choice[], stored: string | null): readonly Choice[] {
  // A known value leaves the list as it is. Otherwise the first choice takes over the stored word:
  // null gives an empty value labelled Cash, and so would an unlisted word, which is then kept
  // when the form is saved untouched.
  const [usual, ...others] = choices
  const isKnown = choices.some(({ value }) => value === stored)
  return isKnown ? choices : [{ value: stored ?? '', label: usual!.label }, ...others]
}

/**
 * The lookup cannot come back empty: the stored value is either in the list or has just been put
 * into its first place, with null as empty text on both sides.
 */
const labelOf = (choices: readonly Choice[]) => (stored: string | null) =>
  withUsual(choices, stored).find(({ value }) => value === (stored ?? ''))!.label

export const clientTypes = (stored: string | null) => withUsual(CLIENT_TYPES, stored)
export const creditStates = (stored: string | null) => withUsual(CREDIT_STATES, stored)
export const clientTypeLabel = labelOf(CLIENT_TYPES)
export const creditStateLabel = labelOf(CREDIT_STATES)

/** What an empty field means. */
export const USUAL_TERMS = 30

/**
 * Trimming stands before the length check, so a name of spaces is refused. An amount may be null,
 * which is a number field left empty.
 */
export const clientSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Name is required')),
  client_code: z.string().check(z.trim()),
  client_type: z.string(),
  email: z.string().check(z.trim()),
  phone: z.string().check(z.trim()),
  address: z.string(),
  vat_number: z.string().check(z.trim()),
  registration_number: z.string().check(z.trim()),
  payment_terms_days: z.nullable(z.number()),
  credit_limit: z.nullable(z.number()),
  credit_status: z.string(),
  notes: z.string(),
  is_active: z.boolean(),
})

export const NEW_CLIENT = {
  client_type: 'cash',
  payment_terms_days: USUAL_TERMS,
  credit_limit: 0,
  credit_status: 'ok',
  is_active: true,
}

type ClientChange = RecordChange<z.output<typeof clientSchema>>

/** Makes what saves one new client, whose number is drawn once however often he is sent. */
export function clientCreator({ tenantId, branchId }: PartialPlace) {
  // Lives as long as the returned function does. It is set after the number has arrived, so a
  // failed draw leaves it undefined and the next attempt asks again.
  let drawn: string | undefined
  return async ({ changes, ...change }: ClientChange) => {
    if (!tenantId) throw new Error('No company selected')
    if (!changes.client_code) drawn ??= await nextNumber({ tenantId, branchId }, 'client')
    // Terms of 0 also become 30 here, as || replaces zero; the limit uses ??, so a typed 0 stays
    // and null alone is replaced. A typed code wins over a drawn one.
    return saveRow('fin_customers', {
      tenant_id: tenantId,
      customer_id: tenantId,
      branch_id: branchId ?? null,
    })({
      ...change,
      changes: {
        ...changes,
        client_code: changes.client_code || drawn,
        payment_terms_days: changes.payment_terms_days || USUAL_TERMS,
        credit_limit: changes.credit_limit ?? 0,
      },
    })
  }
}

/**
 * The amounts for which saveClient turns null into 0. It touches just those among the changes: an
 * emptied limit is sent as 0, while untouched terms are not sent at all.
 */
const AMOUNTS = ['payment_terms_days', 'credit_limit'] as const

/** An amount that was emptied is none: without one, the client would get the usual again. */
export const saveClient = ({ changes, ...change }: ClientChange) =>
  saveRow('fin_customers')({
    ...change,
    changes: {
      ...changes,
      ...Object.fromEntries(AMOUNTS.flatMap((name) => (name in changes ? [[name, changes[name] ?? 0]] : []))),
    },
  })
