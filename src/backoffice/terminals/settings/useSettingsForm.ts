import { useState } from 'react'
import { callTerminal } from '@/core/callTerminal'
import { stableStringify } from '@/shared/stableJson'
import { useDraft } from '@/ui/record/drafts'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import type { RecordFormState } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { SettingValue, TerminalSettingsRecord } from './settingFields'
import { saveTerminalSettings, type TerminalWithSettings } from './terminalSettingsRecord'

/**
 * The record is one column, so what is saved is all of it: as it is stored by now, with this page's edits. `maySave` may
 * think better of it.
 */
export function useSettingsForm(
  terminal: TerminalWithSettings,
  maySave: (settings: TerminalSettingsRecord) => Promise<boolean>,
) {
  const stored = terminal.settings
  const [edits, setEdits] = useDraft<TerminalSettingsRecord>('terminal settings', terminal.id)
  const settings: TerminalSettingsRecord = Object.fromEntries(
    Object.entries(stored).map(([name, section]) => [name, { ...section, ...edits?.[name] }]),
  )
  const changeCount = Object.entries(settings).reduce(
    (sum, [name, section]) =>
      sum +
      Object.keys(section).filter(
        (key) => stableStringify(section[key]) !== stableStringify(stored[name]?.[key]),
      ).length,
    0,
  )
  const isDirty = changeCount > 0
  const { mayLeave } = useLeaveGuard(isDirty)
  const saving = useSave((changed: TerminalSettingsRecord) => saveTerminalSettings(terminal, changed), {
    success: 'Terminal settings saved',
    refresh: ['terminal-settings', 'terminals'],
    // One that doesn't hear it asks by itself within minutes, or when it is switched on.
    onSaved: () => void callTerminal(terminal.id, 'sync-now').catch(() => {}),
  })

  const [isAsking, setAsking] = useState(false)
  async function submit() {
    if (saving.isPending || isAsking || !isDirty) return
    setAsking(true)
    const isAgreed = await maySave(settings).finally(() => setAsking(false))
    if (isAgreed) saving.mutate(settings)
  }

  const form: RecordFormState = {
    submit,
    discard: () => setEdits(null),
    isNew: false,
    isDirty,
    isSaving: saving.isPending || isAsking,
    changeCount,
    hasFaults: false,
    mayLeave,
  }
  const change = (section: string, name: string, value: SettingValue) =>
    setEdits((before) => ({ ...before, [section]: { ...before?.[section], [name]: value } }))
  return { form, settings, change }
}
