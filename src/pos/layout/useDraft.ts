import { type KeyboardEvent, useState } from 'react'

/**
 * A field that is saved when it is left, and with Enter. Saved with every key, an older text could arrive last. `save` says
 * when it is done: until then the field shows what was typed.
 */
export function useDraft<Value>(value: Value, save: (value: Value) => Promise<unknown>) {
  const [draft, setDraft] = useState<{ value: Value; isSaving?: true } | null>(null)
  async function leave() {
    // Enter has saved it before the field is left.
    if (!draft || draft.isSaving) return
    const sent = { value: draft.value, isSaving: true } as const
    setDraft(sent)
    if (sent.value !== value) await save(sent.value)
    setDraft((now) => (now === sent ? null : now))
  }
  return {
    value: draft ? draft.value : value,
    onValueChange: (next: Value) => setDraft({ value: next }),
    onBlur: () => void leave(),
    onKeyDown: ({ key }: KeyboardEvent) => key === 'Enter' && void leave(),
  }
}
