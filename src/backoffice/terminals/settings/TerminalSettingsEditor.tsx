import { useState } from 'react'
import { pullFromTerminal } from '@/dayend/audit/terminalPull'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { confirm } from '@/ui/layers/confirm'
import { Alert } from '@/ui/page/Alert'
import { FormSection } from '@/ui/page/Section'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordForm } from '@/ui/record/RecordForm'
import { whoSells } from '../terminals'
import { FloorSectionsTab } from './FloorSectionsTab'
import {
  SETTING_SECTIONS,
  type SettingSection,
  type SettingValue,
  type TerminalSettingsRecord,
} from './settingFields'
import type { TerminalWithSettings } from './terminalSettingsRecord'
import { useSettingsForm } from './useSettingsForm'

const FLOOR = 'floor_sections'
const MODE = SETTING_SECTIONS[0]!
const TABS = SETTING_SECTIONS.filter(({ tab }) => tab)

/** Tills obey these. All else is kept for them, and changes nothing yet. */
const OBEYED =
  'Tills follow Terminal Mode, Scan-Only Mode and Floor Sections. All other settings are only stored.'

interface TerminalSettingsEditorProps {
  terminal: TerminalWithSettings
  readOnly: boolean
}

export function TerminalSettingsEditor({ terminal, readOnly }: TerminalSettingsEditorProps) {
  const [tab, setTab] = useState(TABS[0]!.name)
  const { form, settings, change } = useSettingsForm(terminal, (next) => mayChangeMode(terminal, next))
  const fields = (section: SettingSection) => (
    <SettingFields section={section} values={settings[section.name]} onChange={change} />
  )
  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RecordForm
        form={form}
        title="Terminal Settings"
        subtitle={terminal.terminal_code}
        readOnly={readOnly}
        saveLabel="Save Settings"
        tabs={
          <TabsList className="max-sm:max-w-full max-sm:flex-nowrap max-sm:overflow-x-auto">
            {TABS.map(({ name, tab }) => (
              <TabsTrigger key={name} value={name}>
                {tab}
              </TabsTrigger>
            ))}
            <TabsTrigger value={FLOOR}>Floor Sections</TabsTrigger>
          </TabsList>
        }
        instead={
          tab === FLOOR && (
            <TabsContent value={FLOOR}>
              <FloorSectionsTab terminalId={terminal.id} branchId={terminal.branch_id} readOnly={readOnly} />
            </TabsContent>
          )
        }
      >
        <Alert className="max-w-[51rem]">{OBEYED}</Alert>
        {TABS.map((section) => (
          <TabsContent key={section.name} value={section.name}>
            {section === TABS[0] && terminal.kind !== 'kiosk' && (
              <FormSection title="Terminal Mode" className="border-t-0">
                {fields(MODE)}
              </FormSection>
            )}
            <FormSection title={section.title!}>{fields(section)}</FormSection>
          </TabsContent>
        ))}
      </RecordForm>
    </Tabs>
  )
}

interface SettingFieldsProps {
  section: SettingSection
  values?: TerminalSettingsRecord[string]
  onChange: (section: string, name: string, value: SettingValue) => void
}

const LOOKUP_HINT = 'Lookup-only terminals open the price-check station at /lookup and cannot tender sales.'

function SettingFields({ section, values = {}, onChange }: SettingFieldsProps) {
  return section.fields.map(({ name, initial, label, placeholder, options }) => {
    if (!label) return null
    const value = values[name]
    const set = (next: SettingValue) => onChange(section.name, name, next)
    if (typeof initial === 'boolean') {
      return (
        <Field key={name} inline label={label} className="sm:col-span-3">
          {(aria) => <Switch {...aria} checked={value === true} onCheckedChange={set} />}
        </Field>
      )
    }
    return (
      <Field key={name} label={label} hint={section === MODE && LOOKUP_HINT} className="sm:col-span-6">
        {(aria) =>
          options ? (
            <Select {...aria} options={options} value={String(value ?? initial)} onValueChange={set} />
          ) : (
            <Input {...aria} placeholder={placeholder} value={String(value ?? '')} onValueChange={set} />
          )
        }
      </Field>
    )
  })
}

/** A till has some seconds to send its sales before it is only a price checker. */
const SEND_LIMIT_MS = 10_000

/**
 * The backend takes no sales from a price checker: what a till hasn't sent by then stays on it until it is a till again.
 */
async function mayChangeMode(terminal: TerminalWithSettings, next: TerminalSettingsRecord): Promise<boolean> {
  const isNewLookup =
    next.terminal_mode?.mode === 'lookup' && terminal.settings.terminal_mode?.mode !== 'lookup'
  if (!isNewLookup) return true
  const hasSent = await pullFromTerminal(terminal.id, SEND_LIMIT_MS).catch(() => false)
  return confirm({
    title: `Make ${terminal.terminal_code} a price checker?`,
    consequence: [
      whoSells(terminal),
      hasSent
        ? 'The till was just asked to send its sales, and answered.'
        : 'The till doesn’t answer, so it may hold sales that it hasn’t sent.',
      'Sales that are still on it can’t be sent until you switch it back to Point of Sale.',
    ]
      .filter(Boolean)
      .join(' '),
    action: 'Make It a Price Checker',
    destructive: !hasSent,
  })
}
