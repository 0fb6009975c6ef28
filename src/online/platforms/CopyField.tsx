/*
 * Shows a text that cannot be edited, with a button that copies it. Focusing the field selects all
 * of it, so copying by hand still works where the browser refuses.
 */
import { copyText } from '@/shared/files'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'

/** What has to be pasted at the platform. */
export function CopyField({ label, text, hint }: { label: string; text: string; hint?: string }) {
  // A false result from copyText leads to the message with the way out.
  async function copy() {
    if (await copyText(text)) notify.success('Copied!')
    else notify.error('The browser refuses to copy. Mark the text and copy it by hand.')
  }
  return (
    <Field label={label} hint={hint}>
      {(aria) => (
        <span className="flex gap-2">
          <Input {...aria} readOnly value={text} onFocus={(event) => event.target.select()} />
          <Button variant="outline" onClick={copy}>
            Copy
          </Button>
        </span>
      )}
    </Field>
  )
}
