import { count } from '@/shared/officeText'
import { confirm } from '@/ui/confirm'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Select } from '@/ui/Select'
import { Textarea } from '@/ui/Textarea'
import { broadcast, LONGEST_MESSAGE, noticeSchema } from './communications'

const SEVERITIES = [
  { value: 'info', label: 'Info' },
  { value: 'success', label: 'Success' },
  { value: 'warning', label: 'Warning' },
  { value: 'error', label: 'Critical' },
] as const

const EMPTY = { type: 'info' } as const

export function BroadcastForm() {
  const form = useRecordForm({
    schema: noticeSchema,
    record: EMPTY,
    save: ({ values }) => broadcast(values),
    success: (sent) => `Notification sent to ${count(sent)} users`,
    failure: 'Failed to send',
    refresh: ['notifications'],
  })
  const { control } = form
  const typed = form.watch()

  async function submit() {
    const notice = noticeSchema.safeParse(typed)
    // With a fault in it the form says so, and there is nothing to ask yet.
    const isAgreed =
      !notice.success ||
      (await confirm({
        title: `Send “${notice.data.title}” to every Tillora user?`,
        consequence: 'This cannot be undone.',
        action: 'Confirm & Send',
      }))
    if (isAgreed) await form.submit()
  }
  return (
    <RecordForm
      form={{ ...form, submit }}
      title="Broadcast Notification"
      subtitle="Send an in-app notification to every Tillora user. Use sparingly — appears in everyone's bell menu."
      saveLabel="Send to All Users"
      savingLabel="Sending..."
      incomplete={!typed.title?.trim()}
    >
      <FormField control={control} name="title" label="Title" required>
        {(field) => (
          <Input {...field} maxLength={200} placeholder="Scheduled maintenance tonight" autoComplete="off" />
        )}
      </FormField>
      <FormField
        control={control}
        name="body"
        label="Message (optional)"
        hint={`${typed.body?.length ?? 0}/${LONGEST_MESSAGE}`}
      >
        {(field) => (
          <Textarea
            {...field}
            rows={3}
            maxLength={LONGEST_MESSAGE}
            placeholder="Brief description users will see in the notification bell"
          />
        )}
      </FormField>
      <FormField control={control} name="type" label="Severity">
        {(field) => <Select {...field} options={SEVERITIES} className="w-40" />}
      </FormField>
      <FormField control={control} name="action_url" label="Action URL (optional)">
        {(field) => <Input {...field} placeholder="/releases" autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
