import { ChevronsUpDown } from 'lucide-react'
import { type ComponentProps, type KeyboardEvent, useState } from 'react'
import { cn } from '@/ui/cn'
import { Choices, type SearchOption } from '@/ui/fields/Choices'
import { fieldClasses } from '@/ui/fields/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'

export type { SearchOption } from '@/ui/fields/Choices'

export interface SearchSelectProps<V extends string>
  extends Omit<ComponentProps<'button'>, 'value' | 'defaultValue' | 'onChange' | 'children'>,
    Pick<ComponentProps<typeof Choices>, 'searchLabel' | 'nothingFound' | 'newLabel' | 'createsUnnamed'> {
  options: readonly SearchOption<V>[]
  value?: V | null
  onValueChange?: (value: V) => void
  placeholder?: string
  /** Offers a look at an option before it is chosen. */
  onDetails?: (value: V) => void
  /** Offers to create what was searched for and isn't there. */
  onCreate?: (text: string) => void
  /** Offers it in an empty list too, with no text: for what is named in a form of its own. */
  createsFirst?: boolean
}

/** A select for long lists: opens with a search line, and draws only the options in view. */
export function SearchSelect<V extends string>({
  options,
  value,
  onValueChange,
  placeholder = 'Select',
  onDetails,
  onCreate,
  createsFirst,
  searchLabel,
  nothingFound,
  newLabel,
  createsUnnamed,
  className,
  ...props
}: SearchSelectProps<V>) {
  const [open, setOpen] = useState(false)
  const [firstKey, setFirstKey] = useState('')
  const chosen = options.find((option) => option.value === value)

  function toggle(next: boolean, key = '') {
    setFirstKey(key)
    setOpen(next)
  }

  function openByKey(event: KeyboardEvent) {
    const letter =
      event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey
    if (!letter && event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
    event.preventDefault()
    toggle(true, letter ? event.key : '')
  }

  return (
    // Modal, or the list can't be scrolled inside a dialog.
    <Popover modal open={open} onOpenChange={toggle}>
      <PopoverTrigger asChild>
        <button
          type="button"
          role="combobox"
          aria-expanded={open}
          aria-haspopup="listbox"
          className={cn(
            fieldClasses,
            'flex h-control items-center justify-between gap-2 text-left',
            !chosen && 'text-muted-foreground',
            className,
          )}
          onKeyDown={openByKey}
          {...props}
        >
          <span className="truncate">
            {chosen?.label ?? placeholder}
            {chosen?.aside && (
              <span className="ml-2 text-muted-foreground text-xs max-lg:hidden">{chosen.aside}</span>
            )}
          </span>
          <ChevronsUpDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        </button>
      </PopoverTrigger>
      <PopoverContent
        aria-label={placeholder}
        align="start"
        className="w-(--radix-popover-trigger-width) min-w-64 p-0"
      >
        <Choices
          options={options}
          isChosen={(each) => each === value}
          firstKey={firstKey}
          searchLabel={searchLabel}
          nothingFound={nothingFound}
          newLabel={newLabel}
          createsUnnamed={createsUnnamed}
          onChoose={(option) => {
            toggle(false)
            onValueChange?.(option.value)
          }}
          onDetails={
            onDetails &&
            ((option) => {
              toggle(false)
              onDetails(option.value)
            })
          }
          createsFirst={createsFirst}
          onCreate={
            onCreate &&
            ((text) => {
              toggle(false)
              onCreate(text)
            })
          }
        />
      </PopoverContent>
    </Popover>
  )
}
