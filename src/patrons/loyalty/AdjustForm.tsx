import { Minus, Plus } from 'lucide-react'
import { useState } from 'react'
import { isNoReply } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { Alert } from '@/ui/page/Alert'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { adjustPoints, adjustSchema, type Member } from './members'

/** A card holds about as many stamps as a good customer earns points in one visit. */
const STEPS = { points: 10, stamps: 1 }
const TITLES = { points: 'Adjust Points', stamps: 'Adjust Stamps' }

export function AdjustForm({ member, unit }: { member: Member; unit: 'points' | 'stamps' }) {
  const [isUnanswered, setUnanswered] = useState(false)
  const form = useRecordForm({
    schema: adjustSchema,
    record: { points: 0 },
    save: (change) =>
      adjustPoints(member.id)(change).catch((error) => {
        setUnanswered(isNoReply(error))
        throw error
      }),
    success: `${unit === 'stamps' ? 'Stamps' : 'Points'} adjusted successfully!`,
    failure: `Failed to adjust ${unit}`,
    refresh: ['patrons', 'loyalty_transactions'],
  })
  const { control, watch, setValue } = form
  const step = STEPS[unit]
  const balance = unit === 'stamps' ? (member.cards[0]?.stamps_collected ?? 0) : member.loyalty_points
  const add = (points: number) => setValue('points', (watch('points') ?? 0) + points, { shouldDirty: true })
  return (
    <RecordForm
      form={form}
      title={TITLES[unit]}
      subtitle={`Add or remove for ${member.name || member.phone_number}`}
      saveLabel="Apply Adjustment"
      savingLabel="Adjusting..."
      incomplete={!watch('reason').trim()}
    >
      <fieldset disabled={isUnanswered} className="grid grid-cols-1 gap-4">
        <FormField
          control={control}
          name="points"
          label={`Current Balance: ${count(balance)} ${unit}`}
          hint="Below zero it takes away."
        >
          {(field) => (
            <div className="flex gap-2">
              <Button variant="outline" size="icon" aria-label={`${step} less`} onClick={() => add(-step)}>
                <Minus />
              </Button>
              <NumberField {...field} decimals={0} className="text-center" />
              <Button variant="outline" size="icon" aria-label={`${step} more`} onClick={() => add(step)}>
                <Plus />
              </Button>
            </div>
          )}
        </FormField>
        <FormField control={control} name="reason" label="Reason for Adjustment" required>
          {(field) => <Textarea {...field} rows={3} placeholder="e.g., Compensation for service issue" />}
        </FormField>
      </fieldset>
      {isUnanswered && (
        <Alert variant="destructive">
          No answer came, so it may have been done. Press “Apply Adjustment” again: it counts once.
        </Alert>
      )}
    </RecordForm>
  )
}
