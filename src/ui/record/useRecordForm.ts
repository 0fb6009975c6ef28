import { zodResolver } from '@hookform/resolvers/zod'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type DefaultValues, type Path, type PathValue, useForm } from 'react-hook-form'
import { isNoReply, refusedColumns, refusedValueText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { layOver } from '@/shared/layOver'
import type { z } from '@/shared/zod'
import { notify } from '@/ui/layers/toast'
import { findDraft, forgetDraft, keepDraft, placeOf } from './drafts'
import {
  type FormValues,
  hasLines,
  isSame,
  type ReadRecord,
  type RecordSchema,
  toForm,
  toStored,
} from './formValues'
import { useRecordFrame } from './frame'
import { useLeaveGuard } from './useLeaveGuard'
import { type SaveOptions, sayDone, useSave } from './useSave'

/** What a form hands over to be saved. */
export interface RecordChange<Values = Record<string, unknown>> {
  /** Of a new record it is made once, so that a repeat after a lost answer adds nothing. */
  id: string
  isNew: boolean
  /** All fields, as the schema has checked them. */
  values: Values
  /** Only the fields that were changed; of a new record all. */
  changes: Partial<Values>
  /** What stood in the changed fields when the user saw them. */
  seen: Partial<Values>
}

interface RecordFormOptions<Schema extends RecordSchema, Result>
  extends Omit<SaveOptions<RecordChange<z.output<Schema>>, Result>, 'onFailed'> {
  /** Its fields are the form's, called as the columns are. */
  schema: Schema
  /** The row as it was read; for a new record what it begins with, without an id. */
  record: ReadRecord<Schema>
  /** `saveRow('products')`, or the document's own function. */
  save: (change: RecordChange<z.output<Schema>>) => Promise<Result>
  /** Work beside the fields that would be lost with the page. */
  hasMore?: boolean
}

/** What `RecordForm` needs of it. */
export interface RecordFormState {
  submit: () => unknown
  discard: () => void
  isNew: boolean
  isDirty: boolean
  isSaving: boolean
  changeCount: number
  hasFaults: boolean
  mayLeave: () => Promise<boolean>
}

interface Draft {
  /** Of a new record: a repeat after a lost answer adds nothing. */
  id: string
  typed: Record<string, unknown>
  before: Record<string, unknown>
}

const ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** Of a choice only the id is known here, which says nothing to people. */
const changedText = (value: unknown, own: unknown): string =>
  Array.isArray(own) && !hasLines(own)
    ? 'Somebody else has changed this too. It shows both changes.'
    : ['string', 'number'].includes(typeof value) && value !== '' && !ID.test(String(value))
      ? `Somebody else has written: ${value}`
      : 'Somebody else has changed this'

/** A form over one record: what is sent, what is asked and what is said come out the same on every page. */
export function useRecordForm<Schema extends RecordSchema, Result = unknown>({
  schema,
  record,
  save,
  success = 'Saved',
  onSaved,
  hasMore = false,
  ...options
}: RecordFormOptions<Schema, Result>) {
  type Fields = FormValues<Schema>
  type Change = RecordChange<z.output<Schema>>
  const frame = useRecordFrame()
  const [place] = useState(() => placeOf(record.id, ...Object.keys(schema.shape)))
  const [draft] = useState(() => findDraft<Draft>(place))
  const [id] = useState(() => record.id ?? draft?.id ?? newId())
  /** The row that the fields are compared with, and the one that the page last handed in. */
  const seen = useRef<object>(record)
  const handedIn = useRef<object>(record)
  const isNew = useRef(!record.id)
  const isUnanswered = useRef(false)
  const form = useForm<Fields, unknown, z.output<Schema>>({
    // Its types know the fields as they are checked, and not as they are typed.
    resolver: zodResolver(schema) as never,
    defaultValues: toForm(schema, record) as DefaultValues<Fields>,
  })
  const { isDirty } = form.formState
  const { mayLeave, letGo } = useLeaveGuard(isDirty || hasMore)

  /** Shows a newer state of the record, and keeps what was typed since `before`. Returns the fields with such text. */
  function showNewer(
    next: object,
    before = toForm(schema, seen.current),
    typed = form.getValues() as Record<string, unknown>,
  ): string[] {
    const fresh = toForm(schema, next)
    seen.current = next
    form.reset(fresh as Fields)
    // What both have done to a list stands there together; a document's lines belong to each other.
    const own = Object.fromEntries(
      Object.keys(fresh).map((name) => {
        const isDocument = [typed[name], fresh[name]].some(hasLines)
        const isKept = isDocument && !isSame(typed[name], before[name])
        return [name, isKept ? typed[name] : layOver(before[name], typed[name], fresh[name])]
      }),
    )
    const kept = Object.keys(fresh).filter((name) => !isSame(own[name], fresh[name]))
    for (const name of kept) {
      form.setValue(name as Path<Fields>, own[name] as PathValue<Fields, Path<Fields>>, {
        shouldDirty: true,
      })
    }
    return kept
  }

  /** Where two people have typed, the field says what the other one did: it shows the user's own value. */
  function followOthers(): boolean {
    const before = toForm(schema, seen.current)
    const fresh = toForm(schema, record)
    const kept = showNewer(record)
    for (const name of kept.filter((name) => !isSame(before[name], fresh[name]))) {
      form.setError(name as Path<Fields>, {
        type: 'changed',
        message: changedText(fresh[name], form.getValues(name as Path<Fields>)),
      })
    }
    return kept.length > 0
  }

  const resume = useEffectEvent(() => {
    if (!draft) return
    forgetDraft(place)
    if (showNewer(record, draft.before, draft.typed).length === 0) return
    notify.info('What you had typed here is back', {
      description: 'You were signed out before it was saved.',
    })
  })
  const keep = useEffectEvent(() => {
    const typed = structuredClone(form.getValues()) as Record<string, unknown>
    const before = toForm(schema, seen.current)
    if (!isSame(typed, before)) keepDraft(place, { id, typed, before } satisfies Draft)
  })
  useEffect(() => {
    resume()
    return () => keep()
  }, [])

  const follow = useEffectEvent(() => {
    const isNewer = !isSame(toForm(schema, record), toForm(schema, handedIn.current))
    handedIn.current = record
    if (!isNewer || followOthers() || !isUnanswered.current) return
    // All that was typed stands there now: only the answer was lost.
    isUnanswered.current = false
    sayDone(typeof success === 'function' ? 'Saved' : success)
    letGo()
    frame.onSaved(id, false)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the record is what is followed
  useEffect(follow, [record])

  const saving = useSave<Change & { typed: Record<string, unknown> }, Result>(save, {
    ...options,
    refresh: options.refresh ?? frame.refresh,
    success: typeof success === 'function' ? (result, change) => success(result, change) : success,
    async onSaved(result, change) {
      const wasNew = isNew.current
      isNew.current = false
      isUnanswered.current = false
      const isTyping =
        showNewer({ ...seen.current, ...change.values, ...Object(result) }, change.typed).length > 0
      await onSaved?.(result, change)
      if (isTyping) return
      letGo()
      frame.onSaved(id, wasNew)
    },
    onFailed(error) {
      isUnanswered.current = isNoReply(error)
      const field = refusedColumns(error).findLast((column) => column in schema.shape)
      if (!field) return false
      const message = refusedValueText(error)
      form.setError(field as Path<Fields>, { type: 'refused', message }, { shouldFocus: true })
      return true
    },
  })

  const submit = form.handleSubmit((values) => {
    if (saving.isPending) return
    const typed = structuredClone(form.getValues()) as Record<string, unknown>
    const before = toForm(schema, seen.current)
    const changed = Object.keys(schema.shape).filter(
      (name) => isNew.current || !isSame(typed[name], before[name]),
    )
    const pick = (from: object, read = (value: unknown) => value) =>
      Object.fromEntries(changed.map((name) => [name, read((from as Record<string, unknown>)[name]) ?? null]))
    saving.mutate({
      id,
      isNew: isNew.current,
      values,
      changes: pick(values, toStored) as Partial<z.output<Schema>>,
      seen: pick(seen.current) as Partial<z.output<Schema>>,
      typed,
    })
  })

  return {
    control: form.control,
    watch: form.watch,
    setValue: form.setValue,
    submit,
    discard: () => form.reset(),
    isNew: !record.id,
    isDirty,
    changeCount: Object.keys(form.formState.dirtyFields).length,
    hasFaults: Object.keys(form.formState.errors).length > 0,
    isSaving: saving.isPending,
    mayLeave,
  }
}
