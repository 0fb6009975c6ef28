import { Bell, Send } from 'lucide-react'
import { useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { confirm } from '@/ui/layers/confirm'
import { Section } from '@/ui/page/Section'
import { FormPart } from '@/ui/record/FormPart'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { broadcast, LONGEST_MESSAGE, noticeSchema } from './communications'

const SEVERITIES = [
  { value: 'info', label: 'Info' },
  { value: 'success', label: 'Success' },
  { value: 'warning', label: 'Warning' },
  { value: 'error', label: 'Critical' },
] as const

const EMPTY = { type: 'info' } as const

/** A notice for everybody. Once it is sent, the card is ready for the next one. */
export function BroadcastCard() {
  const [sent, setSent] = useState(0)
  return (
    <FormPart>
      <BroadcastForm key={sent} onSent={() => setSent(sent + 1)} />
    </FormPart>
  )
}

function BroadcastForm({ onSent }: { onSent: () => void }) {
  const form = useRecordForm({
    schema: noticeSchema,
    record: EMPTY,
    save: ({ values }) => broadcast(values),
    success: (reached) => `Notification sent to ${count(reached)} users`,
    failure: 'Failed to send',
    refresh: ['notifications'],
    onSaved: onSent,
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
    <Section
      title="Broadcast Notification"
      icon={Bell}
      note="Send an in-app notification to every Tillora user. Use sparingly — appears in everyone's bell menu."
    >
      <form
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          void submit()
        }}
      >
        <fieldset
          disabled={form.isSaving}
          className="grid gap-3 md:grid-cols-[minmax(0,1fr)_10rem_minmax(0,1fr)]"
        >
          <FormField control={control} name="title" label="Title" required>
            {(field) => (
              <Input
                {...field}
                maxLength={200}
                placeholder="Scheduled maintenance tonight"
                autoComplete="off"
              />
            )}
          </FormField>
          <FormField control={control} name="type" label="Severity">
            {(field) => <Select {...field} options={SEVERITIES} />}
          </FormField>
          <FormField control={control} name="action_url" label="Action URL (optional)">
            {(field) => <Input {...field} placeholder="/dashboard?tab=releases" autoComplete="off" />}
          </FormField>
          <FormField
            control={control}
            name="body"
            label="Message (optional)"
            hint={`${typed.body?.length ?? 0}/${LONGEST_MESSAGE}`}
            className="md:col-span-full"
          >
            {(field) => (
              <Textarea
                {...field}
                rows={2}
                maxLength={LONGEST_MESSAGE}
                placeholder="Brief description users will see in the notification bell"
              />
            )}
          </FormField>
          <Button type="submit" className="md:col-span-full" disabled={form.isSaving || !typed.title?.trim()}>
            <Send /> {form.isSaving ? 'Sending...' : 'Send to All Users'}
          </Button>
        </fieldset>
      </form>
    </Section>
  )
}
