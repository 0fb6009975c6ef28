import { Fragment } from 'react'
import { MenuItem, MenuSeparator } from '@/ui/layers/Menu'

/** Something to do with a record, or with the rows that are marked in a list. */
export type MenuAction<Target = void> = {
  label: string
  /** More than its word says. */
  hint?: string
  /** In a list it is a button in its row, where there is room for words. Phones have it in the menu. */
  inRow?: boolean
  onSelect: (target: Target) => unknown
  destructive?: boolean
  disabled?: boolean
}

/** An action that doesn't fit is left out by its condition: `row.is_active && { ... }`. */
export type MenuActions = readonly (MenuAction | false | null | undefined)[]

export function MenuItems({ actions }: { actions: readonly MenuAction[] }) {
  return actions.map((action, place) => (
    <Fragment key={action.label}>
      {action.destructive && place > 0 && !actions[place - 1]!.destructive && <MenuSeparator />}
      <MenuItem
        destructive={action.destructive}
        disabled={action.disabled}
        title={action.hint}
        onSelect={() => void action.onSelect()}
      >
        {action.label}
      </MenuItem>
    </Fragment>
  ))
}
