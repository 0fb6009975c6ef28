import { Check, X } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import type { Control } from 'react-hook-form'
import { saveRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { type RecordFrame, RecordFrameContext } from '@/ui/record/frame'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { LineCost } from './LineCost'
import { LineFields, type LineValues } from './LineFields'
import { lineSchema } from './lineSchema'
import type { EditGuard } from './Recipe'
import { type BookLine, lineProblem, type RecipeBook, soldUnitOf } from './recipes'
import { takenText } from './recipeTexts'

interface EditedLineProps extends Pick<EditGuard, 'guard'> {
  line: BookLine
  /** With what is being typed here. */
  typed: RecipeBook
  onDraft: (draft: BookLine | null) => void
  /** Says whoever wants to edit another line whether what was typed here may go. */
  leaving: RecordFrame['guard']
  onClose: () => void
}

export function EditedLine(props: EditedLineProps) {
  const { leaving, onClose } = props
  const frame = useMemo(
    (): RecordFrame => ({ kind: 'page', guard: leaving, onSaved: onClose, leave: onClose }),
    [leaving, onClose],
  )
  return (
    <RecordFrameContext value={frame}>
      <LineForm {...props} />
    </RecordFrameContext>
  )
}

function LineForm({ line, typed, onDraft, guard, leaving, onClose }: EditedLineProps) {
  const form = useRecordForm({
    schema: lineSchema,
    record: line,
    save: saveRow('recipe_items'),
    success: 'Component updated',
    failure: 'Error',
    refresh: ['recipe_items'],
  })
  const [quantity, unit, waste_factor] = form.watch(['quantity', 'unit', 'waste_factor'])
  useEffect(() => {
    onDraft({ ...line, quantity, unit, waste_factor })
    return () => onDraft(null)
  }, [line, quantity, unit, waste_factor, onDraft])
  useEffect(() => {
    leaving.current = form.mayLeave
    return () => {
      leaving.current = null
    }
  }, [leaving, form.mayLeave])

  // The button that was pressed is gone.
  const fields = useRef<HTMLFormElement>(null)
  useEffect(() => fields.current?.querySelector('input')?.focus(), [])

  const draft = { ...line, quantity, unit, waste_factor }
  const problem = line.component && lineProblem(draft, line.component, typed.recipes)
  const name = line.component?.name ?? 'Unknown'
  return (
    <form
      ref={fields}
      noValidate
      aria-label={`Edit ${name}`}
      className="grid gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        if (!problem) void guard('Update component', form.submit)
      }}
    >
      <p className="flex flex-wrap items-baseline justify-between gap-x-4">
        <span className="font-medium">{name}</span>
        <span className="tabular-nums">
          <span className="text-muted-foreground">Takes {takenText(draft, typed)} from stock · </span>
          <LineCost line={draft} book={typed} />
        </span>
      </p>
      <div className="grid grid-cols-2 items-start gap-3 sm:grid-cols-[7rem_11rem_8rem_minmax(0,1fr)_auto]">
        <LineFields
          control={form.control as unknown as Control<LineValues>}
          fixedUnit={line.is_sub_recipe ? soldUnitOf(line.component) : null}
        />
        <FormField control={form.control} name="notes" label="Notes">
          {(field) => <Input {...field} autoComplete="off" placeholder="Notes" />}
        </FormField>
        <div className="flex gap-2 self-end max-sm:col-span-2 max-sm:justify-end">
          <Button variant="outline" onClick={onClose}>
            <X /> Cancel
          </Button>
          <Button type="submit" disabled={form.isSaving || !form.isDirty || problem !== null}>
            <Check /> Save
          </Button>
        </div>
      </div>
      {problem && <p className="text-warning">{problem}</p>}
    </form>
  )
}
