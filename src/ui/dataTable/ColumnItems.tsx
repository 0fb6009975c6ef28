import type { ColumnChoice } from '@/ui/dataTable/useColumnChoice'
import { MenuCheckboxItem, MenuItem, MenuLabel } from '@/ui/layers/Menu'

type ColumnItemsProps = {
  columns: readonly { key: string; label: string }[]
  choice: ColumnChoice
}

/** The part of a menu in which columns are shown and hidden. It stays open, for few want to change just one. */
export function ColumnItems({ columns, choice }: ColumnItemsProps) {
  return (
    <>
      <div className="flex items-center justify-between gap-6">
        <MenuLabel>Show columns</MenuLabel>
        <MenuItem
          className="text-muted-foreground text-xs"
          onSelect={(event) => {
            event.preventDefault()
            choice.reset()
          }}
        >
          Reset
        </MenuItem>
      </div>
      {columns.map(({ key, label }) => (
        <MenuCheckboxItem
          key={key}
          checked={!choice.isHidden(key)}
          onCheckedChange={() => choice.toggle(key)}
          onSelect={(event) => event.preventDefault()}
        >
          {label}
        </MenuCheckboxItem>
      ))}
    </>
  )
}
