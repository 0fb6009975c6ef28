/*
 * Collects what is still missing from a verified guest's profile and saves it with the token that
 * the code step brought. The fields start from the profile and the receipt's store, and from then
 * on live in this form alone. Submitting checks acceptance and name here, leaves the e-mail
 * address to the server, and hands the saved profile to `onJoined`. One problem text above the
 * button serves both the checks made here and a failed request.
 */
import { type FormEvent, type ReactNode, useState } from 'react'
import { SubmitButton } from '@/auth/SubmitButton'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NativeSelect } from '../NativeSelect'
import {
  listRegistrationStores,
  type MemberProfile,
  type Registration,
  updateMemberProfile,
} from './customerAppApi'
import { SOURCE } from './source'
import { useAnswer } from './useAnswer'
import { useAttempt } from './useAttempt'

interface DetailsStepProps {
  registration: Registration
  branchId?: string
  accessToken: string
  profile: MemberProfile
  onJoined: (profile: MemberProfile) => void
}

export function DetailsStep({ registration, branchId, accessToken, profile, onJoined }: DetailsStepProps) {
  const { tenantSlug, legal } = registration
  // Until stores arrive the list is empty and the select isn't drawn. The form can be completed
  // without it, so a slow or failing store list holds nobody up.
  const { data: stores = [] } = useAnswer(() => listRegistrationStores(tenantSlug))
  // The profile gives the starting values only; a later change of that prop would not overwrite
  // what the guest has typed.
  const [fullName, setFullName] = useState(profile.displayName)
  const [email, setEmail] = useState(profile.email)
  // A member without a preference has an empty string here, so `||` is needed: `??` would keep the
  // empty string and pass over the receipt's store. With `''` and a `branchId` of `b1` the select
  // starts at `b1`.
  const [storeId, setStoreId] = useState(profile.preferredStoreId || branchId || '')
  const [orderUpdates, setOrderUpdates] = useState(true)
  // Marketing starts unticked and is sent as false unless the guest ticks it; order updates start
  // ticked.
  const [marketing, setMarketing] = useState(false)
  const [hasAccepted, setHasAccepted] = useState(false)
  const { busy, problem, setProblem, attempt } = useAttempt()

  function complete(event: FormEvent) {
    event.preventDefault()
    // The checks run in turn and report one problem at a time. Beyond this line acceptance is
    // certain, which is why the request can state `termsAccepted: true` as a constant.
    if (!hasAccepted) return setProblem('Please accept the Terms and Privacy Policy')
    // Spaces around the name don't count: ` T ` has one letter left and is turned away.
    if (fullName.trim().length < 2) return setProblem('Enter your full name')
    // Empty values go out in two ways. A blank e-mail address becomes undefined, and
    // `JSON.stringify` drops the key; a store or branch that is missing becomes null and stays in
    // the body. When the server refuses, `onJoined` isn't called, and the form keeps its entries
    // for another try.
    void attempt(async () =>
      onJoined(
        await updateMemberProfile(tenantSlug, accessToken, {
          fullName: fullName.trim(),
          email: email.trim() || undefined,
          preferredStoreId: storeId || null,
          branchId: branchId ?? null,
          termsAccepted: true,
          consents: { orderUpdates, marketing },
          source: SOURCE,
          termsVersion: ACCEPTED_DOCUMENTS.terms.version,
          privacyVersion: ACCEPTED_DOCUMENTS.popia.version,
        }),
      ),
    )
  }

  return (
    <form noValidate onSubmit={complete} className="grid gap-4">
      <Field label="Full name *">
        {(aria) => (
          <Input
            {...aria}
            name="name"
            autoComplete="name"
            maxLength={80}
            value={fullName}
            onValueChange={setFullName}
            className="h-control-lg"
          />
        )}
      </Field>
      <Field label="Email (optional)">
        {(aria) => (
          <Input
            {...aria}
            type="email"
            name="email"
            autoComplete="email"
            value={email}
            onValueChange={setEmail}
            className="h-control-lg"
          />
        )}
      </Field>
      {stores.length > 0 && (
        <Field label="Preferred store">
          {(aria) => (
            <NativeSelect
              {...aria}
              value={storeId}
              onChange={(event) => setStoreId(event.target.value)}
              className="h-control-lg"
            >
              <option value="">Choose a store</option>
              {stores.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </NativeSelect>
          )}
        </Field>
      )}
      <div className="grid gap-3">
        <Tick checked={orderUpdates} onChange={setOrderUpdates} label="Send me order and rewards updates" />
        <Tick checked={marketing} onChange={setMarketing} label="Send me specials and marketing (optional)" />
        <Tick
          checked={hasAccepted}
          onChange={setHasAccepted}
          label={
            <>
              I accept the <Document href={legal?.termsUrl ?? '/terms'}>Terms</Document> and{' '}
              <Document href={legal?.privacyUrl ?? '/popia'}>Privacy Policy</Document>. *
            </>
          }
        />
      </div>
      <div className="grid gap-2">
        {problem && (
          <p role="alert" className="text-destructive">
            {problem}
          </p>
        )}
        <SubmitButton busy={busy}>{busy ? 'Finishing…' : 'Complete registration'}</SubmitButton>
      </div>
    </form>
  )
}

interface TickProps {
  label: ReactNode
  checked: boolean
  onChange: (checked: boolean) => void
}

/**
 * `Field` hands over the attributes that tie label and input together, so they must be spread onto
 * the input itself. The state stays with the parent; this only passes on the new value.
 */
const Tick = ({ label, checked, onChange }: TickProps) => (
  <Field inline label={label}>
    {(aria) => (
      // The browser's own: ours would be a quarter of what this page loads.
      <input
        {...aria}
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
        className="focus-ring size-5 accent-foreground"
      />
    )}
  </Field>
)

/**
 * Opens in a tab of its own: leaving this page would lose the form's entries and the access token,
 * which is held in memory only.
 */
const Document = ({ href, children }: { href: string; children: string }) => (
  <a
    href={href}
    target="_blank"
    rel="noreferrer"
    className="touch-area focus-ring rounded-sm text-primary underline underline-offset-4"
  >
    {children}
  </a>
)
