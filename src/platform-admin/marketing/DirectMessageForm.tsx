import { useAuth } from '@/core/session/AuthProvider'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { nameOf, sendDirectMessage } from './directMessage'
import type { OnlinePerson } from './onlinePeople'

const schema = z.object({ message: z.string().check(z.trim(), z.minLength(1, 'Write a message')) })
const EMPTY = {}

export function DirectMessageForm({ to }: { to: OnlinePerson }) {
  const { user } = useAuth()
  const form = useRecordForm({
    schema,
    record: EMPTY,
    save: ({ values }) => sendDirectMessage(to.id, values.message, user),
    success: `Message delivered to ${nameOf(to)}`,
    failure: 'Failed to send message',
  })
  return (
    <RecordForm
      form={form}
      title={`Chat with ${nameOf(to)}`}
      subtitle="Your message will pop up in their Zippi chat bubble immediately."
      saveLabel="Send via Zippi"
      savingLabel="Sending..."
      incomplete={!form.watch('message')?.trim()}
    >
      <FormField control={form.control} name="message" label="Message" required>
        {(field) => (
          <Textarea
            {...field}
            rows={5}
            placeholder="Hi! 👋 I'm reaching out from Tillora — how is everything going?"
          />
        )}
      </FormField>
    </RecordForm>
  )
}
