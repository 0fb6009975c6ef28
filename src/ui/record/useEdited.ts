import { layOver } from '@/shared/layOver'
import { useDraft } from './drafts'
import { isSame } from './formValues'

interface Edit<Value> {
  /** As it was stored when he began. */
  before: Value
  value: Value
}

/**
 * What stands on a page that is saved whole and is no record's form: `stored` as it is by now, with what its user has
 * changed laid over it. So nothing that others save meanwhile is taken back, and nothing that he did is lost. Things that
 * have an id or a place stand in an object by that: a list is taken for a set. `name` tells what he works at.
 */
export function useEdited<Value>(stored: Value, ...name: string[]) {
  const [edit, setEdit] = useDraft<Edit<Value>>(...name)
  const current = (edited: Edit<Value> | null) =>
    edited ? layOver(edited.before, edited.value, stored) : stored
  const value = current(edit)
  return {
    value,
    isDirty: !isSame(value, stored),
    change: (next: (now: Value) => Value) =>
      setEdit((now) => ({ before: stored, value: next(current(now)) })),
    discard: () => setEdit(null),
    /** After a save. What was changed while it went on stays. */
    settle: () => setEdit((now) => (now === edit ? null : now)),
  }
}
