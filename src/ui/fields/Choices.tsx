import { useVirtualizer } from '@tanstack/react-virtual'
import { Check, Info, Plus } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useId, useMemo, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { CheckMark } from '@/ui/fields/Checkbox'
import { plainText } from '@/ui/fields/plainText'
import { choiceClasses } from '@/ui/layers/popup'

export interface SearchOption<V extends string = string> {
  value: V
  label: string
  /** A second, muted text on the line, such as a code; it is searched too. */
  detail?: string
  /** The same, but not searched. */
  note?: string
  /** Searched, and not shown. */
  words?: string
  /** Stands under the label, where a line has no room for more. It isn't searched. */
  under?: string
  /** Stands beside the label once it is chosen, where there is room. */
  aside?: string
  /** Stands over the first line of those that share it. While somebody searches, their number stands there. */
  group?: string
  /** Only while nothing is typed: it has its own place further down. */
  isShortcut?: boolean
  disabled?: boolean
}

interface ChoicesProps<Option extends SearchOption> {
  options: readonly Option[]
  isChosen: (value: Option['value']) => boolean
  /** Each line has a box, for any number of them may be chosen. */
  many?: boolean
  firstKey?: string
  searchLabel?: string
  nothingFound?: string
  onChoose: (option: Option) => void
  /** Offers a look at an option before it is chosen. */
  onDetails?: (option: Option) => void
  onCreate?: (text: string) => void
  /** Offers it in an empty list too, with no text: for what is named in a form of its own. */
  createsFirst?: boolean
  /** Stands under the list while nothing is typed, such as "New category…": who never types would not learn that he can. */
  newLabel?: string
  /** It creates at once, for a form asks for the name. Else the search line takes that. */
  createsUnnamed?: boolean
  className?: string
}

/** A search line with what it finds: the arrows go through the list while one types on. Draws only what is in view. */
export function Choices<Option extends SearchOption>(props: ChoicesProps<Option>) {
  const { options, isChosen, many, firstKey = '', onChoose, onCreate, createsFirst, className } = props
  const { onDetails } = props
  const { searchLabel = 'Search', nothingFound = 'Nothing found', newLabel, createsUnnamed } = props
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  const input = useRef<HTMLInputElement>(null)
  const [isNaming, setNaming] = useState(false)
  const [search, setSearch] = useState(firstKey)
  const searchable = useMemo(
    () =>
      options.map((option) => ({
        option,
        text: plainText(`${option.label} ${option.detail ?? ''} ${option.words ?? ''}`),
      })),
    [options],
  )
  const found = useMemo(() => {
    const words = plainText(search).split(/\s+/)
    return searchable
      .filter(({ option }) => !option.isShortcut || !search.trim())
      .filter(({ text }) => words.every((word) => text.includes(word)))
      .map(({ option }) => option)
  }, [searchable, search])
  const wanted = search.trim()
  const creates = Boolean(
    onCreate &&
      (wanted
        ? !found.some((option) => plainText(option.label) === plainText(wanted))
        : createsFirst && options.length === 0),
  )
  const count = found.length + (creates ? 1 : 0)

  const [active, setActive] = useState(() =>
    Math.max(0, firstKey || many ? 0 : options.findIndex((option) => isChosen(option.value))),
  )
  const rows = useVirtualizer({
    count,
    getScrollElement: () => list.current,
    estimateSize: () => 36,
    overscan: 8,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: only on opening, to show what is chosen
  useEffect(() => rows.scrollToIndex(active, { align: 'center' }), [])

  function groupAt(index: number): string | undefined {
    const { group } = found[index]!
    if (group && wanted) return index === 0 ? `Results (${found.length})` : undefined
    return group === found[index - 1]?.group ? undefined : group
  }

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
        ref={input}
        role="combobox"
        aria-label={searchLabel}
        aria-expanded
        aria-controls={id}
        aria-activedescendant={count > 0 ? `${id}-${active}` : undefined}
        autoComplete="off"
        placeholder={isNaming ? newLabel : searchLabel}
        className="h-control w-full border-b bg-transparent px-3 text-control outline-none pointer-coarse:text-base placeholder:text-muted-foreground"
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
        aria-multiselectable={many}
        className={cn('max-h-72 overflow-y-auto overscroll-contain p-1', className)}
      >
        {count === 0 && <p className="px-2 py-3 text-center text-muted-foreground">{nothingFound}</p>}
        <div className="relative" style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map((row) => {
            const option = found[row.index]
            const group = option && groupAt(row.index)
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the search line above handles the keys
              <div
                key={row.key}
                ref={rows.measureElement}
                data-index={row.index}
                id={`${id}-${row.index}`}
                role="option"
                tabIndex={-1}
                aria-selected={option !== undefined && isChosen(option.value)}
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
                  <OptionLine option={option} group={group} chosen={isChosen(option.value)} many={many}>
                    {onDetails && (
                      <button
                        type="button"
                        tabIndex={-1}
                        title="View details"
                        aria-label={`View details of ${option.label}`}
                        className="grid size-7 shrink-0 place-items-center rounded-sm text-muted-foreground hover:bg-foreground/7 hover:text-foreground"
                        onClick={(event) => {
                          event.stopPropagation()
                          onDetails(option)
                        }}
                      >
                        <Info aria-hidden />
                      </button>
                    )}
                  </OptionLine>
                ) : (
                  <CreateLine>{wanted ? `Create “${wanted}”` : 'Add the first one'}</CreateLine>
                )}
              </div>
            )
          })}
        </div>
      </div>
      {onCreate && newLabel && !wanted && !isNaming && (
        <div className="border-t p-1">
          <button
            type="button"
            className={cn(choiceClasses, 'w-full hover:bg-accent')}
            onClick={() => {
              if (createsUnnamed) return onCreate('')
              setNaming(true)
              input.current?.focus()
            }}
          >
            <CreateLine>{newLabel}</CreateLine>
          </button>
        </div>
      )}
    </>
  )
}

interface OptionLineProps {
  option: SearchOption
  group?: string
  chosen: boolean
  many?: boolean
  children?: ReactNode
}

function OptionLine({ option, group, chosen, many, children }: OptionLineProps) {
  return (
    <>
      {many && <CheckMark checked={chosen} />}
      <span className="min-w-0 flex-1 truncate">
        {group && <span className="block pb-1 font-semibold text-muted-foreground text-xs">{group}</span>}
        {option.label}
        {option.under && (
          <span className="block truncate text-muted-foreground text-xs tabular-nums">{option.under}</span>
        )}
      </span>
      {option.detail && <span className="shrink-0 text-xs opacity-75">{option.detail}</span>}
      {option.note && <span className="shrink-0 text-muted-foreground text-xs">{option.note}</span>}
      {chosen && !many && <Check aria-hidden />}
      {children}
    </>
  )
}

function CreateLine({ children }: { children: ReactNode }) {
  return (
    <>
      <Plus aria-hidden />
      <span className="truncate">{children}</span>
    </>
  )
}
