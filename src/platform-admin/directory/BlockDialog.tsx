/*
 * Blocks one user through the `manage-user` function, with a reason that the administrator has to
 * give. The dialog is open while a user is passed in, and the form is mounted only then, so a
 * reason typed for one person is gone once the dialog closes. After a successful save the
 * directory lists are refreshed and the tills of the user's companies are told.
 */
import { callServerFunction } from '@/core/serverFunctions'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type DirectoryUser, namedOf } from './directory'
import { REFRESH, tellHisTills } from './useAccountActions'

interface BlockDialogProps {
  user: DirectoryUser | null
  onClose: () => void
}

export const BlockDialog = ({ user, onClose }: BlockDialogProps) => (
  <FormDialog open={Boolean(user)} onClose={onClose}>
    {user && <BlockForm user={user} />}
  </FormDialog>
)

/**
 * Sets only the upper limit: 1000 characters pass, 1001 do not. That there is a reason at all is
 * ensured by `incomplete` below, which trims first, so three spaces count as none.
 */
const schema = z.object({ reason: z.string().check(z.maxLength(1000, 'At most 1000 characters')) })
const NO_REASON = { reason: '' }

function BlockForm({ user }: { user: DirectoryUser }) {
  const form = useRecordForm({
    schema,
    record: NO_REASON,
    save: ({ values: { reason } }) =>
      callServerFunction('manage-user', { action: 'block_user', userId: user.id, reason }),
    // The server's own message goes first; the fixed text serves only when the reply has none.
    success: ({ message }) => message ?? 'Action completed',
    failure: 'Action failed',
    refresh: REFRESH,
    onSaved: () => tellHisTills(user),
  })
  return (
    <RecordForm
      form={form}
      title="Block User"
      saveLabel="Block User"
      savingLabel="Blocking..."
      incomplete={!form.watch('reason').trim()}
    >
      <p>
        Blocking {namedOf(user)} will disable their auth account and flag their profile. They will not be able
        to log in, neither here nor with a code at a till. What they have sold stays.
      </p>
      <FormField control={form.control} name="reason" label="Reason" required>
        {(field) => <Textarea {...field} rows={3} placeholder="Reason for blocking (required)..." />}
      </FormField>
    </RecordForm>
  )
}
