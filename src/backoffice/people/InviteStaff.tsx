/*
 * Hires staff in a dialog that switches between two views: the form, and the code of the person
 * just created. The form saves through the PIN hook, which hands the code to the invite-staff
 * function, and the code it settles on comes back as the result. After a save the tills are told,
 * the onboarding step is ticked off, and the dialog is given the name and code, by which it shows
 * the code or closes.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { branchesOf } from '@/core/companyBranches'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PinField } from './PinField'
import { StaffCodeView } from './StaffCodeView'
import type { StaffCode } from './staffBadge'
import { tellTills } from './tellTills'
import { useDrawnPin } from './useDrawnPin'
import { ALL_BRANCHES, inviteStaffSchema, PHONE_AT_TILL, STAFF_ROLES } from './userForms'

/**
 * Taken from the server function's own input. The form holds the role as a plain string, since it
 * starts as '', and casts it to this type on saving.
 */
type Role = FunctionInput<'invite-staff'>['role']

interface InviteStaffProps {
  tenantId: string
  /**
   * The branch the form starts with, and to which it returns when a change of role drops "all
   * branches".
   */
  branchId?: string
}

interface InviteStaffDialogProps extends InviteStaffProps {
  open: boolean
  onClose: () => void
}

const LISTS = ['profiles']

/** First the form, then the code of who was hired, until "Add Another" or "Done". */
export function InviteStaffDialog({ open, onClose, ...place }: InviteStaffDialogProps) {
  // Null shows the form, a value shows the code. Since the two views replace each other, "Add
  // Another" mounts a new form with empty fields.
  const [hired, setHired] = useState<StaffCode | null>(null)
  // Forgets the person as well, or the next opening would begin with the last one's code and not
  // with the form.
  function close() {
    onClose()
    setHired(null)
  }
  return (
    <FormDialog open={open} onClose={close} refresh={LISTS} onSaved={() => {}}>
      {hired ? (
        <StaffCodeView title="Staff Member Created" isNew staff={hired}>
          <Button variant="outline" onClick={() => setHired(null)}>
            Add Another
          </Button>
          <Button autoFocus onClick={close}>
            Done
          </Button>
        </StaffCodeView>
      ) : (
        <InviteStaff {...place} onHired={(staff) => (staff.code ? setHired(staff) : close())} />
      )}
    </FormDialog>
  )
}

/**
 * The form itself. It reports a success through onHired and leaves it to the dialog what comes
 * next.
 */
function InviteStaff({
  tenantId,
  branchId = '',
  onHired,
}: InviteStaffProps & { onHired: (staff: StaffCode) => void }) {
  const { user } = useAuth()
  const { data: branches = [] } = useQuery(branchesOf(tenantId))
  // Inactive branches are neither offered nor counted: with one active and two inactive ones, the
  // active one is filled in by itself.
  const open = branches.filter(({ is_active }) => is_active)
  const pin = useDrawnPin((code) => form.setValue('waiterCode', code, { shouldDirty: true }))
  const form = useRecordForm({
    schema: inviteStaffSchema,
    record: { role: '', fullName: '', waiterCode: '', email: '', phone: '', branchId },
    async save({ id, values }) {
      const { role, fullName, email, phone, branchId } = values
      // The code that give resolves to is used from here on, in the notice and in the code view,
      // not the one in the field. Email, phone and code are sent as null when left empty, not as
      // ''.
      const waiterCode = await pin.give(values.waiterCode, (code) =>
        callServerFunction('invite-staff', {
          id,
          fullName,
          role: role as Role,
          customerId: tenantId,
          branchId,
          email: email || null,
          phone: phone || null,
          waiterCode: code || null,
        }),
      )
      return { waiterCode }
    },
    // Three outcomes: a role that needs no email is reported with its login code, one that needs
    // an email with its PIN if there is one, and otherwise with the address the invitation went
    // to.
    success({ waiterCode }, { values: { role, fullName, email } }) {
      if (!roleOf(role)?.requiresEmail) return `${fullName} created with code ${waiterCode}`
      return waiterCode ? `${fullName} invited with PIN ${waiterCode}` : `Invitation sent to ${email}`
    },
    failure: 'Could not create user',
    // The tills and the checklist run on their own, so neither holds up the dialog. onHired comes
    // last because it takes this form off the screen: for a staff member with a code the code view
    // follows, without one the dialog closes.
    onSaved({ waiterCode }, { values: { fullName } }) {
      void tellTills({ tenantId })
      if (user) void markOnboardingStep(user.id, 'add_staff')
      onHired({ name: fullName, code: waiterCode })
    },
  })
  const { control } = form
  const role = roleOf(form.watch('role'))
  // Undefined until a role is chosen, so the form starts with the texts for an invitation by email
  // and with the email marked as required.
  const isCodeBased = role && !role.requiresEmail

  // Stands in for the select's own handler, so it has to set the role itself. Each choice of a
  // role also asks for a PIN to be drawn, which lands in waiterCode through the callback above.
  function chooseRole(value: string) {
    form.setValue('role', value, { shouldDirty: true })
    pin.draw()
    // Whoever administers the company works for all of it, unless a branch is chosen for him, and others where there is one
    // branch work there.
    const chosen = form.watch('branchId')
    // Choosing customer_admin overwrites a branch picked earlier; one picked afterwards stays. For
    // other roles a picked branch is kept, and only an empty choice or "all branches" is replaced.
    if (value === 'customer_admin') form.setValue('branchId', ALL_BRANCHES)
    else if (!chosen || chosen === ALL_BRANCHES) {
      // The given branch comes first, then the only active one. With several, or while the list is
      // still loading and therefore empty, the field is left blank for somebody to choose.
      form.setValue('branchId', branchId || (open.length === 1 ? open[0]!.id : ''))
    }
  }

  return (
    <RecordForm
      form={form}
      title="Add Staff Member"
      subtitle={
        isCodeBased
          ? 'Create a floor staff member with a login code for POS access. No email required.'
          : "Invite a new team member. They'll receive an email to set their password."
      }
      saveLabel={isCodeBased ? 'Create Staff' : 'Send Invitation'}
      savingLabel="Creating..."
      incomplete={!role || !form.watch('fullName').trim()}
    >
      <FormField control={control} name="role" label="Role" required>
        {(field) => (
          <Select
            {...field}
            onValueChange={chooseRole}
            placeholder="Select a role"
            options={STAFF_ROLES.map(({ value, label, hasPin }) => ({
              value,
              label: (
                <span className="inline-flex items-center gap-2">
                  {label} {hasPin && <Badge variant="secondary">PIN</Badge>}
                </span>
              ),
            }))}
          />
        )}
      </FormField>
      <FormField control={control} name="fullName" label="Full Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      {role && (
        <FormField
          control={control}
          name="waiterCode"
          label="Login Code / PIN"
          hint="Staff will use this code to log in at the POS terminal"
        >
          {(field) => <PinField {...field} digits={6} onGenerate={pin.draw} />}
        </FormField>
      )}
      <FormField
        control={control}
        name="email"
        label={isCodeBased ? 'Email (optional)' : 'Email'}
        required={!isCodeBased}
      >
        {(field) => <Input {...field} type="email" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="phone" label="Phone (optional)" hint={PHONE_AT_TILL}>
        {(field) => <Input {...field} type="tel" placeholder="+27..." autoComplete="off" />}
      </FormField>
      <FormField control={control} name="branchId" label="Assign to Branch" required>
        {(field) => (
          <SearchSelect
            {...field}
            placeholder="Select a branch"
            options={[
              { value: ALL_BRANCHES, label: 'All branches (customer level)' },
              ...open.map(({ id, name, code }) => ({ value: id, label: name, detail: code })),
            ]}
          />
        )}
      </FormField>
    </RecordForm>
  )
}

/**
 * Undefined for a value that isn't in STAFF_ROLES, as before a role is chosen; callers have to
 * allow for that. It can stand below the components because they run only after the module has
 * loaded.
 */
const roleOf = (value: string) => STAFF_ROLES.find((role) => role.value === value)
