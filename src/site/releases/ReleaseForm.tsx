/*
 * Edits an existing release or starts a new one. The stored record, or a blank one, fills the
 * form; the schema trims the texts and refuses the save while a required one is empty; saveRelease
 * then writes the row. The words on the save button and the message after saving both hang on two
 * things: whether the publish switch is on, and whether people were told of this release before.
 */
import { z } from '@/shared/zod'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { isAnnounced, type Release, saveRelease } from './releases'

const REQUIRED = ['version', 'title', 'summary'] as const
const text = z.string().check(z.trim())

const schema = z
  .object({ version: text, title: text, summary: text, notes: text, is_published: z.boolean() })
  .check(({ value, issues }) => {
    // The texts are trimmed by now, so a version of three spaces counts as missing. Only the first
    // gap in the order of REQUIRED is marked: with title and summary both empty, the one issue
    // lands on title.
    const missing = REQUIRED.find((name) => !value[name])
    if (!missing) return
    const message = 'Version, title and summary are required'
    issues.push({ code: 'custom', input: value, path: [missing], message })
  })

const EMPTY = { version: '', title: '', summary: '', notes: '', is_published: false }

export function ReleaseForm({ release }: { release?: Release }) {
  // A new release has no published_at to look at, so it counts as not yet announced.
  const tellsPeople = !release || !isAnnounced(release)
  const form = useRecordForm({
    schema,
    record: release ?? EMPTY,
    save: saveRelease,
    success(_, { values }) {
      // Goes by the saved values and not by the record, since the switch may have been turned in
      // this very form.
      if (!values.is_published) return 'Release saved as draft'
      return tellsPeople ? 'Release published — users notified' : 'Release saved'
    },
  })
  const { control } = form
  const published = tellsPeople ? 'Save & Notify' : 'Save'
  return (
    <RecordForm
      form={form}
      title={release ? 'Edit Release' : 'New Release'}
      saveLabel={form.watch('is_published') ? published : 'Save Draft'}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="version" label="Version" required>
          {(field) => <Input {...field} placeholder="2.4.0" />}
        </FormField>
        <FormSwitch
          control={control}
          name="is_published"
          label="Publish now"
          hint={tellsPeople ? 'Notifies all users' : 'All users were notified already'}
        />
      </div>
      <FormField control={control} name="title" label="Title" required>
        {(field) => <Input {...field} placeholder="Kitchen printing improvements" />}
      </FormField>
      <FormField
        control={control}
        name="summary"
        label="Summary"
        required
        hint="(shown in the bell notification)"
      >
        {(field) => (
          <Textarea
            {...field}
            rows={2}
            placeholder="Modifiers now print on kitchen tickets, plus faster station routing."
          />
        )}
      </FormField>
      <FormField control={control} name="notes" label="Full Notes" hint="(shown on /changelog)">
        {(field) => (
          <Textarea
            {...field}
            className="min-h-46"
            placeholder={'• What changed\n• Why it matters\n• Known issues'}
          />
        )}
      </FormField>
    </RecordForm>
  )
}
