import { Eye, EyeOff } from 'lucide-react'
import { deleteRow } from '@/core/writes'
import type { ModuleSetting, NavigationModule } from '@/frame/navigation/moduleVisibility'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { useSave } from '@/ui/record/useSave'
import { GATE_OPTIONS, type ModuleChoice, type ModulePlace, saveModuleChoice } from './moduleSettings'

const REFRESHED = { refresh: ['module_visibility_settings'] }

interface ModuleLineProps {
  module: NavigationModule
  place: ModulePlace
  /** The choice that was made for this place; none where the module follows another, or nothing. */
  setting?: ModuleSetting
  mayChange: boolean
}

/** One module at one place. Every change is saved at once. */
export function ModuleLine({ module: { title, moduleKey }, place, setting, mayChange }: ModuleLineProps) {
  const saving = useSave((choice: ModuleChoice) => saveModuleChoice(place, choice), REFRESHED)
  const resetting = useSave((id: string) => deleteRow('module_visibility_settings', id), REFRESHED)
  const stored = { visible: setting?.visible ?? true, gate: setting?.required_permission ?? null }
  // Until the answer is there the line shows what was pressed, and not what it was before.
  const { visible, gate } = saving.isPending ? saving.variables : stored
  const disabled = !mayChange || saving.isPending || resetting.isPending
  const Icon = visible ? Eye : EyeOff

  return (
    <li className="grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3 gap-y-2 py-2 sm:grid-cols-[auto_minmax(0,1fr)_17rem_auto_4.5rem]">
      <Icon aria-hidden className="size-4 text-muted-foreground" />
      <div className="min-w-0">
        <p className={visible ? 'truncate' : 'truncate text-muted-foreground'}>{title}</p>
        <p className="truncate text-muted-foreground text-xs">{moduleKey}</p>
      </div>
      <Select
        aria-label={`Who sees ${title}`}
        className="max-sm:col-span-2 max-sm:col-start-2 max-sm:row-start-2"
        options={GATE_OPTIONS}
        value={gate ?? ''}
        disabled={disabled}
        onValueChange={(chosen) => saving.mutate({ moduleKey, visible, gate: chosen || null })}
      />
      <Switch
        aria-label={`Show ${title}`}
        checked={visible}
        disabled={disabled}
        onCheckedChange={(shown) => saving.mutate({ moduleKey, visible: shown, gate })}
      />
      {setting && mayChange && (
        <Button
          size="sm"
          variant="ghost"
          className="max-sm:col-start-2 max-sm:justify-self-start"
          disabled={disabled}
          onClick={() => resetting.mutate(setting.id)}
        >
          Reset<span className="sr-only"> {title}</span>
        </Button>
      )}
    </li>
  )
}
