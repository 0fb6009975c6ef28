import { useAuth } from '@/core/session/AuthProvider'
import { normalizePhoneE164 } from '@/shared/phone'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Avatar } from '@/ui/figures/Avatar'
import { FormSection } from '@/ui/page/Section'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PROFILE_UPDATED, profileInitials } from '../../search/profile'
import { useOwnProfile } from '../../search/useOwnProfile'
import { usePhotoUpload } from '../../search/usePhotoUpload'
import { type OwnProfile, profileSchema, readOwnProfile, saveProfile } from './ownProfile'
import { SecondFactor } from './SecondFactor'
import { usePhoneProof } from './usePhoneProof'

const TITLE = 'My Profile'

export default function ProfileSettings() {
  const userId = useAuth().user?.id
  if (!userId) return null
  return (
    <RecordPage id={userId} name="profile" title={TITLE} queryKey={['profiles', 'own']} read={readOwnProfile}>
      {(profile) => profile && <ProfileForm profile={profile} />}
    </RecordPage>
  )
}

function ProfileForm({ profile }: { profile: OwnProfile }) {
  const email = useAuth().user?.email
  const { prove, dialog } = usePhoneProof()

  async function provePhone(typed: string) {
    const phone = normalizePhoneE164(typed)
    if (await prove({ phone })) return phone
    throw new Error('Nothing was saved: your sign-in codes go to your new number only once you enter one.')
  }

  const form = useRecordForm({
    schema: profileSchema,
    record: profile,
    save: (change) => saveProfile(change, profile.hasSecondFactor ? provePhone : undefined),
    success: 'Profile saved',
    onSaved: () => window.dispatchEvent(new Event(PROFILE_UPDATED)),
  })
  const { control } = form
  const name = form.watch('full_name')
  return (
    <>
      <RecordForm
        form={form}
        title={TITLE}
        subtitle="Update your photo and contact details."
        savingLabel="Saving"
      >
        <FormSection title="Contact details">
          <Photo name={name} email={email} />
          <FormField control={control} name="full_name" label="Full name" className="sm:col-span-3">
            {(field) => <Input {...field} autoComplete="name" />}
          </FormField>
          <FormField control={control} name="phone" label="Phone" className="sm:col-span-3">
            {(field) => <Input {...field} type="tel" autoComplete="tel" />}
          </FormField>
          <Field label="Email" className="sm:col-span-3">
            {(aria) => <Input {...aria} readOnly value={email ?? ''} />}
          </Field>
          <FormSwitch
            control={control}
            name="marketing_consent"
            label="Marketing communications"
            hint="Receive product updates, tips and promotional offers by email or SMS. You can opt out at any time at no cost (CPA s32 / POPIA s69). Transactional emails (receipts, security alerts) are not affected."
            className="sm:col-span-6"
          />
        </FormSection>
        <SecondFactor profile={profile} prove={prove} />
      </RecordForm>
      {dialog}
    </>
  )
}

function Photo({ name, email }: { name: string; email?: string }) {
  const { user } = useAuth()
  const { data } = useOwnProfile(user?.id)
  const { isUploading, choose, chooser } = usePhotoUpload(user?.id)
  return (
    <div className="flex items-center gap-4 sm:col-span-6">
      <Avatar
        name={name}
        src={data?.avatar_url}
        initials={isUploading ? '…' : profileInitials(name, email)}
        className="size-16 text-xl"
      />
      <Button variant="outline" disabled={isUploading} onClick={choose}>
        {isUploading ? 'Uploading…' : 'Change photo'}
      </Button>
      {chooser}
    </div>
  )
}
