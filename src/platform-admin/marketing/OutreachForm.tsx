import { useQuery } from '@tanstack/react-query'
import { count } from '@/shared/officeText'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { Client } from './clients'
import {
  CHANNELS,
  clientsText,
  type OutreachChannel,
  outcomeText,
  outreachSchema,
  reachOut,
  wantingNews,
} from './outreach'

const NAMED = 5

function namesOf(clients: readonly Client[]): string {
  const names = clients.slice(0, NAMED).map(({ name }) => name)
  const more = clients.length - names.length
  return names.join(', ') + (more > 0 ? ` +${count(more)} more` : '')
}

interface OutreachFormProps {
  clients: readonly Client[]
  /** The one that was chosen last on this page. */
  channel: OutreachChannel
  onChannel: (channel: OutreachChannel) => void
}

export function OutreachForm({ clients, channel, onChannel }: OutreachFormProps) {
  const form = useRecordForm({
    schema: outreachSchema,
    record: { channel },
    async save({ values }) {
      const reached = await reachOut(clients, values)
      // The dialog stays open, with what was typed.
      if (reached.told + reached.sent === 0) {
        throw new Error(`Nobody was reached. ${outcomeText(reached, values.channel)}`)
      }
      return reached
    },
    success: (reached, { values }) => ({
      title: `Outreach sent to ${clientsText(clients.length)}`,
      description: outcomeText(reached, values.channel),
    }),
    failure: 'Failed to send',
    refresh: ['email_audit_log', 'notifications'],
  })
  const { control } = form
  const isMailed = form.watch('channel') !== 'inapp'
  return (
    <RecordForm
      form={form}
      title={`Reach out to ${clientsText(clients.length)}`}
      subtitle={`Recipients: ${namesOf(clients)}`}
      saveLabel="Send"
      savingLabel="Sending..."
    >
      <FormField control={control} name="channel" label="Channel">
        {({ onValueChange, ...field }) => (
          <Select
            {...field}
            options={CHANNELS}
            className="w-56"
            onValueChange={(next) => {
              onValueChange(next)
              onChannel(next)
            }}
          />
        )}
      </FormField>
      {isMailed && <LeftOut clients={clients} />}
      <FormField control={control} name="title" label="Title / Subject" required>
        {(field) => (
          <Input
            {...field}
            maxLength={200}
            placeholder="e.g. New feature: AI-powered insights"
            autoComplete="off"
          />
        )}
      </FormField>
      <FormField control={control} name="message" label="Message" required>
        {(field) => <Textarea {...field} rows={6} placeholder="Write your message..." />}
      </FormField>
    </RecordForm>
  )
}

function LeftOut({ clients }: { clients: readonly Client[] }) {
  const { data: reached } = useQuery(wantingNews(clients))
  if (reached === undefined) return null
  const leftOut = clients.length - reached
  return (
    <p className="text-muted-foreground text-sm">
      {`The e-mail goes to ${clientsText(reached)}.`}
      {leftOut > 0 && ` Left out: ${count(leftOut)}, where nobody has agreed to receive product updates.`}
    </p>
  )
}
