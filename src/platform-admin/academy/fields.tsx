import { useState } from 'react'
import { Checkbox } from '@/ui/fields/Checkbox'
import type { BoundField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { isSame } from '@/ui/record/formValues'
import { NEW_CATEGORY, typedTags } from './academyAdmin'

/** Who sees the article or category. */
export function PortalLevels({ id, value, onValueChange, ...field }: BoundField<string[]>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws its legend into its frame
    <div
      id={id}
      role="group"
      aria-label="Portal Levels"
      className="flex min-h-control flex-wrap items-center gap-x-5"
    >
      {NEW_CATEGORY.portal_levels.map((level) => (
        <Label key={level} className="gap-2 font-normal">
          <Checkbox
            disabled={field.disabled}
            checked={value.includes(level)}
            onCheckedChange={(ticked) =>
              onValueChange(ticked ? [...value, level] : value.filter((each) => each !== level))
            }
          />
          {level}
        </Label>
      ))}
    </div>
  )
}

export function TagsField({ value, onValueChange, ...field }: BoundField<string[]>) {
  // A comma that was just typed is no tag yet, and must not vanish under the finger.
  const [draft, setDraft] = useState('')
  const text = isSame(typedTags(draft), value) ? draft : value.join(', ')
  return (
    <Input
      {...field}
      autoComplete="off"
      value={text}
      onValueChange={(next) => {
        setDraft(next)
        onValueChange(typedTags(next))
      }}
    />
  )
}
