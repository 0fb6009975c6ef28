/*
 * Edits a user's profile in one form spread over three tabs. Saving splits the changes in two:
 * ordinary fields go to the server function as a profile update, while a new PIN goes through the
 * hook that also draws PINs and is set by a call of its own. Whether the user has a mailbox
 * decides what the schema asks for, how the email is shown and whether the phone is required.
 */
import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { Field } from '@/ui/fields/Field'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PinField } from './PinField'
import { hasMailbox } from './people'
import { tellTills } from './tellTills'
import { useDrawnPin } from './useDrawnPin'
import { editUserSchema, PHONE_AT_TILL } from './userForms'

type Profile = Row<'profiles'>

const TABS = [
  { key: 'basic', label: 'Basic Info' },
  { key: 'address', label: 'Address' },
  { key: 'emergency', label: 'Emergency' },
] as const

/**
 * The plain text fields of two tabs; the form draws them in this order. Each name is the key of a
 * profile field, so it must match the record exactly.
 */
const TEXTS = {
  address: [
    { name: 'address_line_1', label: 'Address Line 1', placeholder: '123 Main Street' },
    { name: 'address_line_2', label: 'Address Line 2', placeholder: 'Apartment, suite, etc.' },
    { name: 'city', label: 'City', placeholder: 'Cape Town' },
    { name: 'province', label: 'Province', placeholder: 'Western Cape' },
    { name: 'postal_code', label: 'Postal Code', placeholder: '8001' },
    { name: 'country', label: 'Country', placeholder: 'South Africa' },
  ],
  emergency: [
    { name: 'emergency_contact_name', label: 'Emergency Contact Name', placeholder: 'Thandi Dube' },
    { name: 'emergency_contact_phone', label: 'Emergency Contact Phone', placeholder: '+27 12 345 6789' },
    {
      name: 'emergency_contact_relationship',
      label: 'Relationship',
      placeholder: 'Spouse, Parent, Sibling...',
    },
  ],
} as const

/**
 * Fields that take both columns. In the address tab, address_line_1 and address_line_2 get a row
 * each, while city, province, postal_code and country share rows in twos; the emergency fields are
 * all wide.
 */
const isWide = (name: string) => name.startsWith('address_') || name.startsWith('emergency_')

export function EditUser({ profile }: { profile: Profile }) {
  // currentCode is the PIN from before the edit. It goes to the schema, sets how many digits the
  // field takes and is what the form gets back when no new PIN is given.
  const { id: userId, customer_id: tenantId, waiter_code: currentCode } = profile
  const readsMail = hasMailbox(profile)
  const [tab, setTab] = useState<string>('basic')
  // The callback uses form, which is declared only below; that works because it runs when a PIN is
  // drawn, not during this call. The value is marked dirty so that a drawn PIN counts as a change
  // just like a typed one.
  const pin = useDrawnPin((code) => form.setValue('waiter_code', code, { shouldDirty: true }))
  const form = useRecordForm({
    schema: editUserSchema(currentCode, readsMail),
    record: profile,
    // Two separate requests, the profile first. With a new city and an untouched PIN only
    // update_profile is sent, with a new PIN alone only set_pin, and with both one after the
    // other. If the second fails, the first has already been saved.
    async save({ changes }) {
      const { waiter_code: code, ...updates } = changes
      if (Object.keys(updates).length > 0) {
        await callServerFunction('manage-user', { action: 'update_profile', userId, updates })
      }
      // An emptied field keeps the code: without one nobody signs in at a till.
      if (!code) return { waiter_code: currentCode }
      // Inside the callback, pin is the code to be set and hides the hook's object of the same
      // name. What give resolves to, not what was typed, is returned to the form as the saved
      // code.
      const given = await pin.give(code, (pin) =>
        callServerFunction('manage-user', { action: 'set_pin', userId, pin }),
      )
      // Not waited for, so saving is finished without an answer from the tills.
      void tellTills({ tenantId })
      return { waiter_code: given }
    },
    success: 'User updated successfully',
    failure: 'Failed to update user',
  })
  const { control } = form
  // Draws the fields of one tab from TEXTS; the key type admits only the tabs listed there.
  const texts = (key: keyof typeof TEXTS) => (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      {TEXTS[key].map(({ name, label, placeholder }) => (
        <FormField
          key={name}
          control={control}
          name={name}
          label={label}
          className={isWide(name) ? 'sm:col-span-2' : undefined}
        >
          {(field) => <Input {...field} placeholder={placeholder} autoComplete="off" />}
        </FormField>
      ))}
    </div>
  )

  // The tabs enclose the form because the list of triggers is handed to the form's head and the
  // panels are its children, and both need the same tab state. The class "contents" keeps this
  // wrapper from adding a box to the layout.
  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RecordForm
        form={form}
        title="Edit User"
        subtitle={
          readsMail &&
          'Update user details. Email and phone are required for system access and SMS verification.'
        }
        saveLabel="Save Changes"
        tabs={
          <TabsList>
            {TABS.map(({ key, label }) => (
              <TabsTrigger key={key} value={key}>
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        }
      >
        {/* What was typed on one tab is checked and saved from any other. */}
        <TabsContent value="basic" forceMount className="data-[state=inactive]:hidden">
          <div className="grid gap-4">
            <FormField control={control} name="full_name" label="Full Name" required>
              {(field) => <Input {...field} autoComplete="off" />}
            </FormField>
            <Field label="Email" hint="Email cannot be changed after account creation">
              {(aria) => (
                <Input
                  {...aria}
                  readOnly
                  value={readsMail ? profile.email! : 'PIN-only cashier (no email)'}
                />
              )}
            </Field>
            <FormField
              control={control}
              name="phone"
              label="Phone Number"
              required={readsMail}
              hint={readsMail ? 'Required for SMS OTP verification during login' : PHONE_AT_TILL}
            >
              {(field) => <Input {...field} type="tel" placeholder="+27 12 345 6789" autoComplete="off" />}
            </FormField>
            <FormField
              control={control}
              name="waiter_code"
              label="PIN Code"
              hint="4-digit PIN for POS sign-in and override authorization"
            >
              {(field) => (
                <PinField
                  {...field}
                  // Some have a longer one, which stays until it is replaced.
                  digits={Math.max(4, currentCode?.length ?? 0)}
                  placeholder="e.g. 4826"
                  onGenerate={pin.draw}
                />
              )}
            </FormField>
          </div>
        </TabsContent>
        <TabsContent value="address" forceMount className="data-[state=inactive]:hidden">
          {texts('address')}
        </TabsContent>
        <TabsContent value="emergency" forceMount className="data-[state=inactive]:hidden">
          {texts('emergency')}
        </TabsContent>
      </RecordForm>
    </Tabs>
  )
}
