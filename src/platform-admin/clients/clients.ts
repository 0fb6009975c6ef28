import { LISTS_OF_BRANCHES } from '@/backoffice/branches/branches'
import { sentDetails, vatNumberRule } from '@/backoffice/settings/legalDetails'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { z } from '@/shared/zod'
import type { FormValues } from '@/ui/record/formValues'
import type { RecordChange } from '@/ui/record/useRecordForm'

/**
 * All companies, the newest first, with how many branches they have and how many places of work their people. Where they only
 * train isn't one of them.
 */
export const readClients = () =>
  readAllPages((from, to) =>
    backendClient
      .from('customers')
      .select('*, branches!branches_customer_id_fkey(count), user_assignments(count)')
      .eq('is_demo', false)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )

export type Client = Awaited<ReturnType<typeof readClients>>[number]

/** Whatever lists companies, and the branches and terminals that come with a new one. */
export const LISTS_OF_CLIENTS = ['customers', 'client-tree', 'platform-counts', ...LISTS_OF_BRANCHES]

const email = z.email('Invalid email')

const details = {
  name: z.string().check(z.trim(), z.minLength(1, 'Customer name is required')),
  contact_email: email,
  contact_phone: z.string(),
  address: z.string(),
  registered_name: z.string(),
  trading_as: z.string(),
  registration_number: z.string(),
  is_vat_registered: z.boolean(),
  vat_number: z.string(),
  complaint_contact_name: z.string(),
  complaint_contact_email: z.union([z.literal(''), email]),
  complaint_contact_phone: z.string(),
}

const detailsSchema = z.object(details)
export type ClientDetails = FormValues<typeof detailsSchema>

const upTo = (longest: number) => z.string().check(z.maxLength(longest))
const emailUpTo = (longest: number) => email.check(z.maxLength(longest))

export const newClientSchema = z
  .object({
    ...details,
    name: details.name.check(z.maxLength(100)),
    contact_email: emailUpTo(255),
    contact_phone: upTo(100),
    address: upTo(500),
    registered_name: upTo(200),
    trading_as: upTo(200),
    registration_number: upTo(50),
    vat_number: upTo(20),
    complaint_contact_name: upTo(100),
    complaint_contact_email: z.union([z.literal(''), emailUpTo(255)]),
    complaint_contact_phone: upTo(20),
  })
  .check(vatNumberRule)

/** Without limits, so that a company that came with longer texts can be changed. */
export const clientSchema = z
  .object({ ...details, business_type: z.string(), is_active: z.boolean() })
  .check(vatNumberRule)

/** The server gives it all that a first sale needs, so it is no plain row. */
export const createClient = ({ id, values }: RecordChange<z.output<typeof newClientSchema>>) =>
  callServerFunction(
    'create-customer',
    {
      id,
      name: values.name,
      ...sentDetails(values),
    },
    { fallback: 'Failed to create customer', mustConfirm: true },
  )
