import { Command } from 'cmdk'
import { Search } from 'lucide-react'
import { type DataFilter, type FilterOption, periodOf, periodText } from '@/ui/dataTable/filters'
import { CheckMark } from '@/ui/fields/Checkbox'
import { DateField } from '@/ui/fields/DateField'

/** A longer list opens with a line to search it. */
const SEARCHED_FROM = 9

export type FilterEditorProps<Row> = {
  filter: DataFilter<Row>
  options: readonly FilterOption[]
  values: readonly string[]
  onChange: (values: readonly string[]) => void
}

function ChoiceEditor<Row>({ filter, options, values, onChange }: FilterEditorProps<Row>) {
  return (
    // Without a search line the list itself takes the arrow keys.
    <Command
      label={filter.label}
      loop
      tabIndex={options.length < SEARCHED_FROM ? 0 : -1}
      className="outline-none"
    >
      {options.length >= SEARCHED_FROM && (
        <div className="flex items-center gap-2 border-b px-3 text-muted-foreground">
          <Search aria-hidden="true" className="size-4 shrink-0" />
          <Command.Input
            placeholder="Search"
            className="h-control w-full bg-transparent text-control text-foreground outline-none placeholder:text-muted-foreground max-sm:text-base"
          />
        </div>
      )}
      <Command.List className="max-h-72 outline-none overflow-y-auto overscroll-contain p-1">
        <Command.Empty className="px-2 py-3 text-muted-foreground text-control">Nothing found</Command.Empty>
        {options.map(({ value, label }) => {
          const checked = values.includes(value)
          return (
            <Command.Item
              key={value}
              // The same name may stand for two values, such as two branches in different towns.
              value={`${label} ${value}`}
              onSelect={() =>
                onChange(checked ? values.filter((each) => each !== value) : [...values, value])
              }
              className="flex min-h-8 cursor-pointer select-none items-center gap-2 rounded-sm px-2 py-1 text-control pointer-coarse:min-h-10 pointer-fine:data-[selected=true]:bg-muted"
            >
              <CheckMark checked={checked} />
              <span className="truncate">{label}</span>
              {checked && <span className="sr-only">, chosen</span>}
            </Command.Item>
          )
        })}
      </Command.List>
    </Command>
  )
}

function DaysEditor<Row>({ values, onChange }: FilterEditorProps<Row>) {
  const { from, to } = periodOf(values)
  const field = 'grid gap-1 text-muted-foreground text-xs'
  return (
    <div className="grid grid-cols-1 gap-2 p-3">
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the date field is one */}
      <label className={field}>
        From
        <DateField
          value={from}
          max={to || undefined}
          onValueChange={(day) => onChange(periodText(day, to))}
        />
      </label>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the date field is one */}
      <label className={field}>
        To
        <DateField
          value={to}
          min={from || undefined}
          onValueChange={(day) => onChange(periodText(from, day))}
        />
      </label>
    </div>
  )
}

export function FilterEditor<Row>(props: FilterEditorProps<Row>) {
  return props.filter.kind === 'days' ? <DaysEditor {...props} /> : <ChoiceEditor {...props} />
}
