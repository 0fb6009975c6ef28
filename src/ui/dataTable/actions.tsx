import { Fragment } from 'react'
import { MenuItem, MenuSeparator } from '@/ui/Menu'

/** Something to do with a row, or with the marked ones. */
export type TableAction<Target = void> = {
  label: string
  onSelect: (target: Target) => unknown
  destructive?: boolean
  disabled?: boolean
}

/** An action that doesn't fit is left out by its condition: `row.is_active && { ... }`. */
export type Optional<Action> = Action | false | null | undefined

export function MenuItems({ actions }: { actions: readonly TableAction[] }) {
  return actions.map((action, place) => (
    <Fragment key={action.label}>
      {action.destructive && place > 0 && !actions[place - 1]!.destructive && <MenuSeparator />}
      <MenuItem
        destructive={action.destructive}
        disabled={action.disabled}
        onSelect={() => void action.onSelect()}
      >
        {action.label}
      </MenuItem>
    </Fragment>
  ))
}
