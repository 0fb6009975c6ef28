/*
 * Controls for editing the terminal's settings. They hold no settings of their own: values come in
 * through the props, and each edit goes out as a partial object with the changed key, which the
 * parent has to merge. Choices pass through the form fields as strings and are turned back into
 * the setting's own type before they are reported. Only the minutes field keeps local state, for
 * what is being typed.
 */
import { type ReactNode, useState } from 'react'
import { DEFAULT_TERMINAL_SETTINGS, type TerminalSettings } from '@/device/settings/terminalSettings'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { LOCK_MODES, type SettingOption } from './settingChoices'

export interface SettingControl {
  settings: TerminalSettings
  onChange: (changes: Partial<TerminalSettings>) => void
}

/**
 * The name ties the options to the type of that setting, so the compiler rejects values the
 * setting can't hold.
 */
interface SettingChoiceProps<Name extends keyof TerminalSettings> extends SettingControl {
  name: Name
  options: readonly SettingOption<TerminalSettings[Name]>[]
}

export function SettingChoice<Name extends keyof TerminalSettings>({
  settings,
  onChange,
  name,
  options,
}: SettingChoiceProps<Name>) {
  return (
    <RadioGroup
      value={String(settings[name])}
      onValueChange={(chosen) => {
        // Finding the option again recovers the original type: a numeric 5 is compared as '5' but
        // reported as 5. Two options must therefore not have the same text form.
        const option = options.find(({ value }) => String(value) === chosen)
        if (option) onChange({ [name]: option.value })
      }}
    >
      {options.map(({ value, label, hint }) => (
        <RadioItem key={label} value={String(value)} hint={hint}>
          {label}
        </RadioItem>
      ))}
    </RadioGroup>
  )
}

interface SettingSwitchProps extends SettingControl {
  /**
   * Only settings with a boolean value belong here, since the value is used directly as the
   * checked state.
   */
  name: 'scanOnly' | 'requireClient' | 'offlineCatalog'
  children: ReactNode
}

export const SettingSwitch = ({ settings, onChange, name, children }: SettingSwitchProps) => (
  <Field inline label={children}>
    {(aria) => (
      <Switch {...aria} checked={settings[name]} onCheckedChange={(isOn) => onChange({ [name]: isOn })} />
    )}
  </Field>
)

/**
 * The minutes field is mounted in inactivity mode alone, so it starts from the saved number each
 * time that mode is chosen.
 */
export function LockMode(control: SettingControl) {
  return (
    <div className="grid gap-3">
      <SettingChoice {...control} name="lockMode" options={LOCK_MODES} />
      {control.settings.lockMode === 'inactivity' && <IdleMinutes {...control} />}
    </div>
  )
}

/** Nothing and zero count as never having been set. */
export const idleMinutes = (typed: number | null): number =>
  Math.max(1, typed || DEFAULT_TERMINAL_SETTINGS.inactivityMinutes)

function IdleMinutes({ settings, onChange }: SettingControl) {
  // Whoever empties the field to type another number must find it empty.
  const [typed, type] = useState<number | null>(settings.inactivityMinutes)
  return (
    <Field inline label="minutes of inactivity" className="pl-9">
      {(aria) => (
        <NumberField
          {...aria}
          className="w-20"
          decimals={0}
          value={typed}
          onValueChange={(minutes) => {
            // The field keeps the raw input while the setting gets a usable number. Typing 5 saves
            // 5, -3 saves 1, and an emptied field stays empty while the default is saved; leaving
            // the field then shows the saved number.
            type(minutes)
            onChange({ inactivityMinutes: idleMinutes(minutes) })
          }}
          onBlur={() => type(settings.inactivityMinutes)}
        />
      )}
    </Field>
  )
}

/**
 * There is no entry for one. With a limit of 8 the array has 7 places, and at + 2 runs from 2 to 8
 * after 'Auto', which is stored as 0.
 */
const sizes = (what: string, most: number) => [
  { value: '0', label: 'Auto' },
  ...Array.from({ length: most - 1 }, (_, at) => ({ value: String(at + 2), label: `${at + 2} ${what}` })),
]

const COLUMNS = sizes('columns', 8)
const ROWS = sizes('rows', 6)

export const GridSize = ({ settings, onChange }: SettingControl) => (
  <div className="grid gap-3 sm:grid-cols-2">
    <Field label="Columns">
      {(aria) => (
        <Select
          {...aria}
          options={COLUMNS}
          value={String(settings.gridCols)}
          onValueChange={(columns) => onChange({ gridCols: Number(columns) })}
        />
      )}
    </Field>
    <Field label="Rows">
      {(aria) => (
        <Select
          {...aria}
          options={ROWS}
          value={String(settings.gridRows)}
          onValueChange={(rows) => onChange({ gridRows: Number(rows) })}
        />
      )}
    </Field>
    <p className="text-muted-foreground text-sm sm:col-span-2">
      Tip: for a small monitor, try 3 columns × 3 rows to see the product pictures clearly.
    </p>
  </div>
)
