import { ListFilter, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { FilterEditor } from '@/ui/dataTable/FilterEditor'
import { type DataFilter, type FilterOption, filterText } from '@/ui/dataTable/filters'
import { chosenFilters } from '@/ui/dataTable/foundRows'
import type { TableView } from '@/ui/dataTable/tableView'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Select } from '@/ui/fields/Select'
import { FilterChip } from '@/ui/figures/FilterChip'
import {
  Dialog,
  DialogBody,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '@/ui/layers/Menu'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { SheetContent } from '@/ui/layers/Sheet'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'

export type FiltersProps<Row> = {
  filters: readonly DataFilter<Row>[]
  optionsOf: (filter: DataFilter<Row>) => readonly FilterOption[]
  view: TableView
}

const quiet = 'px-2 text-muted-foreground'

/** What the list is narrowed to, and the way to narrow it further. */
export function FilterChips<Row>({ filters, optionsOf, view }: FiltersProps<Row>) {
  const [opened, setOpened] = useState<string>()
  const add = useRef<HTMLButtonElement>(null)
  const inSight = filters.flatMap((filter) => {
    if (filter.kind !== 'choice') return []
    const all = filter.asButtons ?? filter.asSelect
    return all ? { filter, all } : []
  })
  const folded = filters.filter((filter) => !inSight.some((each) => each.filter === filter))
  const shown = folded.filter(({ key }) => key === opened || view.valuesOf(key).length > 0)
  const left = folded.filter((filter) => !shown.includes(filter))

  // The chip that had the focus goes with its filter.
  function clear(filter: string) {
    view.choose(filter, [])
    add.current?.focus()
  }

  return (
    <>
      {inSight.map(({ filter, all }) => {
        const choice = {
          options: [{ value: '', label: all }, ...optionsOf(filter)],
          value: view.valuesOf(filter.key)[0] ?? '',
        }
        const choose = (value: string) => view.choose(filter.key, value ? [value] : [])
        return filter.asButtons ? (
          <SegmentedToggle
            key={filter.key}
            size="sm"
            {...(filter.named ? { label: `${filter.label}:` } : { name: filter.label })}
            {...choice}
            onChange={choose}
          />
        ) : (
          <Select
            key={filter.key}
            aria-label={filter.label}
            {...choice}
            onValueChange={choose}
            className="h-control-sm w-auto min-w-32"
          />
        )
      })}
      {shown.map((filter) => {
        const values = view.valuesOf(filter.key)
        const options = optionsOf(filter)
        return (
          <Popover
            key={filter.key}
            open={opened === filter.key}
            onOpenChange={(open) => setOpened(open ? filter.key : undefined)}
          >
            <PopoverTrigger asChild>
              <FilterChip
                label={filter.label}
                value={values.length > 0 ? filterText({ filter, values }, options) : 'any'}
                onRemove={() => clear(filter.key)}
                className="max-w-80"
              />
            </PopoverTrigger>
            <PopoverContent
              align="start"
              aria-label={filter.label}
              className="p-0"
              onCloseAutoFocus={(event) => {
                if (view.valuesOf(filter.key).length > 0) return
                event.preventDefault()
                add.current?.focus()
              }}
            >
              <FilterEditor
                filter={filter}
                options={options}
                values={values}
                onChange={(next) => view.choose(filter.key, next)}
              />
            </PopoverContent>
          </Popover>
        )
      })}
      <Menu>
        <MenuTrigger asChild>
          <Button
            ref={add}
            variant="ghost"
            size="sm"
            className={cn(quiet, folded.length === 0 && 'hidden')}
            disabled={left.length === 0}
          >
            <Plus /> Filter
          </Button>
        </MenuTrigger>
        <MenuContent
          align="start"
          // The chosen filter has the focus by now.
          onCloseAutoFocus={(event) => opened && event.preventDefault()}
        >
          {left.map(({ key, label }) => (
            <MenuItem key={key} onSelect={() => setOpened(key)}>
              {label}
            </MenuItem>
          ))}
        </MenuContent>
      </Menu>
      {shown.length > 1 && (
        <Button
          variant="ghost"
          size="sm"
          className={quiet}
          onClick={() => {
            view.clear()
            add.current?.focus()
          }}
        >
          Clear all
        </Button>
      )}
    </>
  )
}

/** The same for phones, folded into one button with the number of filters that are set. */
export function FilterSheet<Row>(props: FiltersProps<Row> & { found: string | undefined }) {
  const { filters, optionsOf, view, found } = props
  const [open, setOpen] = useState(false)
  const chosen = chosenFilters(props)
  const set = chosen.length
  const needsSomebody = filters.some((filter) => optionsOf(filter).some(({ marked }) => marked))
  return (
    <Dialog open={open} onOpenChange={setOpen}>
      <Button
        variant="outline"
        size="sm"
        aria-label={set > 0 ? `Filters, ${set} set` : 'Filters'}
        data-printed={
          chosen
            .map((each) => `${each.filter.label}: ${filterText(each, optionsOf(each.filter))}`)
            .join(' · ') || undefined
        }
        onClick={() => setOpen(true)}
      >
        <ListFilter /> {set > 0 && set}
        {needsSomebody && <span aria-hidden className="size-1.5 rounded-full bg-warning" />}
      </Button>
      <SheetContent>
        <DialogHeader>
          <DialogTitle>Filters</DialogTitle>
          <DialogDescription className="sr-only">What the list is narrowed to</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Accordion
            type="single"
            collapsible
            defaultValue={filters.length === 1 ? filters[0]!.key : undefined}
          >
            {filters.map((filter) => {
              const options = optionsOf(filter)
              const values = view.valuesOf(filter.key)
              return (
                <AccordionItem key={filter.key} value={filter.key}>
                  <AccordionTrigger>
                    <span className="flex min-w-0 grow items-baseline justify-between gap-3">
                      {filter.label}
                      <span className="truncate font-normal text-muted-foreground">
                        {values.length > 0 && filterText({ filter, values }, options)}
                      </span>
                    </span>
                  </AccordionTrigger>
                  <AccordionContent className="-mx-3">
                    <FilterEditor
                      filter={filter}
                      options={options}
                      values={values}
                      onChange={(next) => view.choose(filter.key, next)}
                    />
                  </AccordionContent>
                </AccordionItem>
              )
            })}
          </Accordion>
        </DialogBody>
        <DialogFooter className="flex-row">
          <Button variant="outline" className="grow" disabled={set === 0} onClick={view.clear}>
            Clear all
          </Button>
          <Button className="grow" onClick={() => setOpen(false)}>
            Show {found}
          </Button>
        </DialogFooter>
      </SheetContent>
    </Dialog>
  )
}
