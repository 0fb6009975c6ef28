/*
 * Holds what the list and the form of papers share: the query for one party's rows, the choice and
 * naming of types, and the checks on typed values. The types come from PARTY_IDENTIFIER_TYPES,
 * which is filtered when a type is offered but searched whole when one is named. A stored paper
 * can so keep its label after its type is no longer on offer.
 */
import { backendClient } from '@/core/backendClient'
import type { CompanyOptionKey } from '@/device/options/companyOptionsRegistry'
import { PARTY_IDENTIFIER_TYPES } from '@/sales-documents/paper/identifierTypes'
import { validateSaIdNumber } from '@/shared/saIdNumber'
import { z } from '@/shared/zod'

export type PartyType = 'client' | 'tenant' | 'branch'

/** Whose papers they are. */
export interface Party {
  tenantId: string
  partyType: PartyType
  partyId: string
}

export const identifiersOf = ({ tenantId, partyType, partyId }: Party) => ({
  queryKey: ['party_identifiers', partyType, partyId],
  async queryFn() {
    // Several papers may have the same type, so the id settles their order and rows don't change
    // places between reads. A failure is thrown, which is how the panel comes to its error and
    // retry.
    const { data } = await backendClient
      .from('party_identifiers')
      .select(
        `id, identifier_type, identifier_value, document_label, issuing_authority, issued_at, expires_at,
         is_verified, print_on_documents, notes`,
      )
      .eq('tenant_id', tenantId)
      .eq('party_type', partyType)
      .eq('party_id', partyId)
      .order('identifier_type')
      .order('id')
      .throwOnError()
    return data
  },
})

/**
 * Derived from the columns selected above: one dropped there disappears from this type too.
 */
export type Identifier = Awaited<ReturnType<ReturnType<typeof identifiersOf>['queryFn']>>[number]

/** What such a party may be given. */
export const typesFor = (partyType: PartyType, isEnabled: (option: CompanyOptionKey) => boolean) =>
  PARTY_IDENTIFIER_TYPES.filter(
    ({ appliesTo, requiresOption }) =>
      (appliesTo === 'any' || appliesTo === partyType) && (!requiresOption || isEnabled(requiresOption)),
  )

/**
 * A type that isn't in the list is shown by its key.
 */
export const typeLabel = (type: string): string =>
  PARTY_IDENTIFIER_TYPES.find(({ key }) => key === type)?.label ?? type

/** These name a person. What prints on documents is read by all who write documents. */
export const isPersonal = (type: string): boolean => type === 'sa_id_number' || type === 'passport'

export const identifierSchema = z
  .object({
    identifier_type: z.string().check(z.minLength(1, 'Choose a type')),
    identifier_value: z.string().check(z.trim(), z.minLength(1, 'Enter the number')),
    issued_at: z.string(),
    expires_at: z.string(),
    issuing_authority: z.string(),
    document_label: z.string(),
    is_verified: z.boolean(),
    print_on_documents: z.boolean(),
    notes: z.string(),
  })
  .check((given) => {
    // The value is already trimmed here, so "  " arrives as "" and is left to the length check,
    // which has its own message. The issue is given the path of the value, so that it belongs to
    // that field and not to the form as a whole.
    const { identifier_type, identifier_value } = given.value
    if (identifier_type !== 'sa_id_number' || !identifier_value) return
    const { isValid, error = 'Invalid SA ID number' } = validateSaIdNumber(identifier_value)
    if (!isValid) {
      given.issues.push({
        code: 'custom',
        path: ['identifier_value'],
        message: error,
        input: identifier_value,
      })
    }
  })
