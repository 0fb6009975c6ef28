import { useVirtualizer } from '@tanstack/react-virtual'
import { Check, ChevronsUpDown, Plus } from 'lucide-react'
import { type ComponentProps, type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { fieldClasses } from '@/ui/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/Popover'
import { plainText } from '@/ui/plainText'
import { choiceClasses } from '@/ui/popup'

export interface SearchOption<V extends string = string> {
  value: V
  label: string
  /** A second, muted text on the line, such as a code; it is searched too. */
  detail?: string
  disabled?: boolean
}

export interface SearchSelectProps<V extends string>
  extends Omit<ComponentProps<'button'>, 'value' | 'defaultValue' | 'onChange' | 'children'> {
  options: readonly SearchOption<V>[]
  value?: V | null
  onValueChange?: (value: V) => void
  placeholder?: string
  /** Offers to create what was searched for and isn't there. */
  onCreate?: (text: string) => void
}

/** A select for long lists: opens with a search line, and draws only the options in view. */
export function SearchSelect<V extends string>({
  options,
  value,
  onValueChange,
  placeholder = 'Select',
  onCreate,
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
          <span className="truncate">{chosen?.label ?? placeholder}</span>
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
          value={value}
          firstKey={firstKey}
          onChoose={(option) => {
            toggle(false)
            onValueChange?.(option.value)
          }}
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

interface ChoicesProps<V extends string> {
  options: readonly SearchOption<V>[]
  value?: V | null
  firstKey: string
  onChoose: (option: SearchOption<V>) => void
  onCreate?: (text: string) => void
}

function Choices<V extends string>({ options, value, firstKey, onChoose, onCreate }: ChoicesProps<V>) {
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  const [search, setSearch] = useState(firstKey)
  const searchable = useMemo(
    () => options.map((option) => ({ option, text: plainText(`${option.label} ${option.detail ?? ''}`) })),
    [options],
  )
  const found = useMemo(() => {
    const words = plainText(search).split(/\s+/)
    return searchable
      .filter(({ text }) => words.every((word) => text.includes(word)))
      .map(({ option }) => option)
  }, [searchable, search])
  const wanted = search.trim()
  const creates = Boolean(
    onCreate && wanted && !found.some((option) => plainText(option.label) === plainText(wanted)),
  )
  const count = found.length + (creates ? 1 : 0)

  const [active, setActive] = useState(() =>
    Math.max(0, firstKey ? 0 : options.findIndex((o) => o.value === value)),
  )
  const rows = useVirtualizer({
    count,
    getScrollElement: () => list.current,
    estimateSize: () => 36,
    overscan: 8,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: only on opening, to show what is chosen
  useEffect(() => rows.scrollToIndex(active, { align: 'center' }), [])

  function move(to: number) {
    const next = Math.min(count - 1, Math.max(0, to))
    setActive(next)
    rows.scrollToIndex(next)
  }

  function choose(index: number) {
    const option = found[index]
    if (option && !option.disabled) onChoose(option)
    if (!option && creates) onCreate?.(wanted)
  }

  function handleKey(event: KeyboardEvent) {
    const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 }
    const step = steps[event.key]
    if (step) move(active + step)
    else if (event.key === 'Enter') choose(active)
    else return
    event.preventDefault()
  }

  return (
    <>
      <input
        role="combobox"
        aria-label="Search"
        aria-expanded
        aria-controls={id}
        aria-activedescendant={count > 0 ? `${id}-${active}` : undefined}
        autoComplete="off"
        placeholder="Search"
        className="h-control w-full border-b bg-transparent px-3 text-control outline-none placeholder:text-muted-foreground"
        value={search}
        onChange={(event) => {
          setSearch(event.target.value)
          setActive(0)
          rows.scrollToOffset(0)
        }}
        onKeyDown={handleKey}
      />
      <div
        ref={list}
        id={id}
        role="listbox"
        aria-label="Choices"
        className="max-h-72 overflow-y-auto overscroll-contain p-1"
      >
        {count === 0 && <p className="px-2 py-3 text-center text-muted-foreground">Nothing found</p>}
        <div className="relative" style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map((row) => {
            const option = found[row.index]
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the search line above handles the keys
              <div
                key={row.key}
                ref={rows.measureElement}
                data-index={row.index}
                id={`${id}-${row.index}`}
                role="option"
                tabIndex={-1}
                aria-selected={option !== undefined && option.value === value}
                aria-disabled={option?.disabled}
                aria-setsize={count}
                aria-posinset={row.index + 1}
                data-highlighted={row.index === active ? '' : undefined}
                data-disabled={option?.disabled ? '' : undefined}
                className={cn(choiceClasses, 'absolute inset-x-0 top-0')}
                style={{ transform: `translateY(${row.start}px)` }}
                onPointerMove={() => setActive(row.index)}
                onClick={() => choose(row.index)}
              >
                {option ? (
                  <OptionLine option={option} chosen={option.value === value} />
                ) : (
                  <CreateLine text={wanted} />
                )}
              </div>
            )
          })}
        </div>
      </div>
    </>
  )
}

function OptionLine({ option, chosen }: { option: SearchOption; chosen: boolean }) {
  return (
    <>
      <span className="min-w-0 flex-1 truncate">{option.label}</span>
      {option.detail && <span className="shrink-0 text-xs opacity-75">{option.detail}</span>}
      {chosen && <Check aria-hidden />}
    </>
  )
}

function CreateLine({ text }: { text: string }) {
  return (
    <>
      <Plus aria-hidden />
      <span className="truncate">Create “{text}”</span>
    </>
  )
}
