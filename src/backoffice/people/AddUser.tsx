/*
 * Shows the form with which a user is created for any company. The role chosen decides which
 * further fields appear, and the company chosen decides which branches are offered. On saving, the
 * checked values go through createUser to the server function, whose message becomes the text of
 * the success notice. Failures are logged on the way and then handed on to the form.
 */
import { useQuery } from '@tanstack/react-query'
import { activeCompanies } from '@/core/activeCompanies'
import { branchesOf } from '@/core/companyBranches'
import { logBusinessError } from '@/core/errors/errorReporter'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { causeOf } from '@/shared/failures/failures'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createUserSchema } from './userForms'

/**
 * The descriptions serve as the hint below the role field, which changes with the role chosen.
 */
const ROLES = [
  {
    value: 'global_admin',
    label: 'Global Admin',
    description: 'Full system access across all customers',
  },
  {
    value: 'customer_admin',
    label: 'Customer Admin',
    description: 'Manage all branches and users for a customer',
  },
  { value: 'branch_manager', label: 'Branch Manager', description: 'Manage a specific branch' },
  {
    value: 'branch_user',
    label: 'Branch User',
    description: 'Access to POS and basic branch operations',
  },
] as const

/**
 * Puts a log entry beside the call without changing its outcome. The entry holds only the role and
 * the two ids, so name, email and phone stay out of what is passed to the log.
 */
async function createUser(person: FunctionInput<'create-user'>) {
  try {
    return await callServerFunction('create-user', person)
  } catch (error) {
    // A line that is gone is nobody's fault.
    if (causeOf(error) !== 'line') {
      const { role, customerId, branchId } = person
      void logBusinessError('USER_CREATE', error, { role, customerId, branchId })
    }
    // Thrown on, so that the form still learns that nothing was saved; the log entry isn't waited
    // for.
    throw error
  }
}

/** For the operator, who hires for any company. */
export function AddUser() {
  const form = useRecordForm({
    schema: createUserSchema,
    record: { email: '', fullName: '', phone: '', role: 'branch_user', customerId: '', branchId: '' },
    save: ({ id, values }) => createUser({ id, ...values }),
    success: ({ message }) => ({ title: 'User created successfully', description: message }),
    failure: 'Failed to create user',
  })
  const { control } = form
  // Role and company are watched, not read once, so that the form is drawn again with other fields
  // and branches as soon as one of them changes.
  const role = form.watch('role')
  const companyId = form.watch('customerId')
  // True for branch_manager and branch_user, false for global_admin and customer_admin. The prefix
  // alone decides whether the branch field is shown and its list read, so a new role that works at
  // a branch needs it too.
  const isAtBranch = role.startsWith('branch_')
  const companies = useQuery(activeCompanies)
  // Not read before there is both a role at a branch and a company: with customerId still '' there
  // is nothing to look up.
  const branches = useQuery({ ...branchesOf(companyId), enabled: isAtBranch && companyId !== '' })

  return (
    <RecordForm
      form={form}
      title="Add New User"
      subtitle="Create a new user account and assign their role and permissions. A password reset email will be sent."
      saveLabel="Create User"
      savingLabel="Creating..."
    >
      <FormField control={control} name="email" label="Email" required>
        {(field) => <Input {...field} type="email" placeholder="name@example.com" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="fullName" label="Full Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField
        control={control}
        name="phone"
        label="Phone"
        required
        hint="Required for SMS OTP verification"
      >
        {(field) => <Input {...field} type="tel" placeholder="+27 12 345 6789" autoComplete="off" />}
      </FormField>
      <FormField
        control={control}
        name="role"
        label="Role"
        required
        hint={ROLES.find(({ value }) => value === role)?.description}
      >
        {(field) => <Select {...field} options={ROLES} />}
      </FormField>
      {role !== 'global_admin' && (
        <FormField control={control} name="customerId" label="Customer" required>
          {(field) => (
            <SearchSelect
              {...field}
              placeholder="Select a customer"
              onValueChange={(id) => {
                // This handler replaces the one spread in from the field, so it has to pass the
                // choice on itself; without this line the company would never reach the form.
                field.onValueChange(id)
                // A branch belongs to one company. After a change from company A to B, the branch
                // picked for A would otherwise stay in the form though B's list doesn't have it.
                form.setValue('branchId', '')
              }}
              options={(companies.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
            />
          )}
        </FormField>
      )}
      {isAtBranch && (
        <FormField control={control} name="branchId" label="Branch" required>
          {(field) => (
            <SearchSelect
              {...field}
              disabled={!companyId}
              placeholder={companyId ? 'Select a branch' : 'Select customer first'}
              options={(branches.data ?? [])
                .filter(({ is_active }) => is_active)
                .map(({ id, name, code }) => ({ value: id, label: name, detail: code }))}
            />
          )}
        </FormField>
      )}
    </RecordForm>
  )
}
