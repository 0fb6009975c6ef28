/*
 * Writes what a guest has entered in the form to his membership, new or known, and answers his
 * profile as it then stands. His phone comes from the session, never from the form. Consents are
 * noted once the member exists, as their rows carry his id, and the profile is read last, as it
 * takes registrationComplete from them.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { registerMember } from '../members/registerMember'
import { memberOf, profileOf } from './memberProfile'
import { phoneOfCaller } from './memberSession'
import { openProgramme, storesOf } from './programme'
import { route } from './route'

const version = z.string().trim().min(1).max(20)

/** Completes a registration. Whom the till knows already stays the member that he is, with his points. */
export default route({
  fields: z.object({
    tenant: z.string(),
    fullName: z.string().trim().min(2, 'Enter your full name').max(80),
    email: z.email('Enter a valid e-mail address, or none').max(254).optional(),
    preferredStoreId: z.uuid().nullish(),
    /** The store whose receipt led here. */
    branchId: z.uuid().nullish(),
    termsAccepted: z.literal(true, 'Please accept the Terms and Privacy Policy'),
    consents: z.object({ orderUpdates: z.boolean(), marketing: z.boolean() }),
    source: z.string().max(40),
    termsVersion: version,
    privacyVersion: version,
  }),
  async run({ sql, request, fields }) {
    const { tenantId } = await openProgramme(sql, fields.tenant)
    const phone = await phoneOfCaller(sql, tenantId, request)
    const stores = await storesOf(sql, tenantId)
    // An id that isn't among this company's active stores becomes null, without an error, so no
    // foreign store is written.
    const storeWith = (id: string | null | undefined) => stores.find((store) => store.id === id)?.id ?? null
    const preferred = storeWith(fields.preferredStoreId)

    // Called for its refusal alone: a closed membership stops here, before anything is written.
    await memberOf(sql, tenantId, phone)
    const { fullName: name, email } = fields
    const place = { tenantId, branchId: preferred ?? storeWith(fields.branchId) }
    const { member, isNew } = await registerMember(sql, place, { name, phone, email })
    // Without an e-mail or a preferred store the old value stays. The receipt's store is left out
    // here, so it doesn't move a known member.
    if (!isNew) {
      await sql.query(
        `update patrons set name = $2, email = coalesce($3, email), branch_id = coalesce($4, branch_id)
         where id = $1`,
        [member.id, name, email ?? null, preferred],
      )
    }
    await noteConsents(sql, member.id, fields.source, [
      { kind: 'terms', is_given: true, version: fields.termsVersion },
      { kind: 'privacy', is_given: true, version: fields.privacyVersion },
      { kind: 'order_updates', is_given: fields.consents.orderUpdates, version: fields.privacyVersion },
      { kind: 'marketing', is_given: fields.consents.marketing, version: fields.privacyVersion },
    ])
    return profileOf(sql, tenantId, phone)
  },
})

interface Consent {
  kind: 'terms' | 'privacy' | 'order_updates' | 'marketing'
  is_given: boolean
  version: string
}

/** Who sends the form again because its answer was lost has said the same once. */
async function noteConsents(sql: Sql, patronId: string, source: string, consents: Consent[]): Promise<void> {
  // Compares each consent with the newest of its kind, and inserts it only if the answer or the
  // version differs. A first answer differs from the nulls of the empty join. Under one version,
  // yes, no, yes gives three rows, and yes, yes gives one.
  await sql.query(
    `insert into internal.member_consents (patron_id, kind, is_given, version, source)
     select $1, said.kind, said.is_given, said.version, $2
     from jsonb_to_recordset($3) as said (kind text, is_given boolean, version text)
     left join lateral (
       select is_given, version from internal.member_consents
       where patron_id = $1 and kind = said.kind order by id desc limit 1
     ) as newest on true
     where (newest.is_given, newest.version) is distinct from (said.is_given, said.version)`,
    [patronId, source, JSON.stringify(consents)],
  )
}
