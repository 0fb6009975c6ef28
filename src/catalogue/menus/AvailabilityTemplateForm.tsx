import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { type Guard, guarded } from '@/catalogue/governance/useHqEditGuard'
import { useAuth } from '@/core/session/AuthProvider'
import { WEEKDAY_OPTIONS } from '@/dayend/tradingSchedule'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createTemplate, newSlot, newTemplate, type Slot, templateSchema, withDay } from './availability'

export function AvailabilityTemplateForm({ tenantId, guard }: { tenantId: string; guard: Guard }) {
  const { user } = useAuth()
  const [record] = useState(newTemplate)
  const form = useRecordForm({
    schema: templateSchema,
    record,
    save: createTemplate(tenantId, user?.id),
    success: 'Template created',
    refresh: ['availability_templates'],
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Create availability template')}
      title="New Availability Template"
      saveLabel="Create"
      savingLabel="Creating..."
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Breakfast Menu" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <fieldset>
        <legend className="text-muted-foreground text-xs">Active Days</legend>
        <div className="flex flex-wrap gap-x-5 gap-y-1 pt-1">
          {WEEKDAY_OPTIONS.map(({ value: day, short }) => {
            const days = form.watch('days_of_week')
            return (
              <Field key={day} inline label={short}>
                {(aria) => (
                  <Checkbox
                    {...aria}
                    checked={days.includes(day)}
                    onCheckedChange={(isOn) =>
                      form.setValue('days_of_week', withDay(days, day, isOn === true), { shouldDirty: true })
                    }
                  />
                )}
              </Field>
            )
          })}
        </div>
      </fieldset>
      <FormField control={control} name="time_slots" label="Time Slots">
        {({ value, onValueChange }) => <Slots slots={value} onChange={onValueChange} />}
      </FormField>
    </RecordForm>
  )
}

function Slots({ slots, onChange }: { slots: readonly Slot[]; onChange: (slots: Slot[]) => void }) {
  const change = (slot: Slot, changes: Partial<Slot>) =>
    onChange(slots.map((each) => (each === slot ? { ...each, ...changes } : each)))
  return (
    <div className="grid gap-2">
      {slots.map((slot, place) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in ways of its own
        <div
          key={slot.id}
          role="group"
          aria-label={`Time slot ${place + 1}`}
          className="grid grid-cols-[1fr_1fr_auto] gap-2 sm:grid-cols-[minmax(0,1fr)_8rem_8rem_auto]"
        >
          <Input
            aria-label="Label"
            placeholder="Label"
            autoComplete="off"
            className="max-sm:col-span-3"
            value={slot.label}
            onValueChange={(label) => change(slot, { label })}
          />
          <Input
            type="time"
            aria-label="Start"
            value={slot.start}
            onValueChange={(start) => change(slot, { start })}
          />
          <Input
            type="time"
            aria-label="End"
            value={slot.end}
            onValueChange={(end) => change(slot, { end })}
          />
          <Button
            variant="ghost"
            size="icon"
            className="text-muted-foreground"
            aria-label={`Remove time slot ${place + 1}`}
            disabled={slots.length === 1}
            onClick={() => onChange(slots.filter((each) => each !== slot))}
          >
            <X />
          </Button>
        </div>
      ))}
      <Button
        variant="outline"
        size="sm"
        className="justify-self-start"
        onClick={() => onChange([...slots, newSlot()])}
      >
        <Plus /> Add
      </Button>
    </div>
  )
}
