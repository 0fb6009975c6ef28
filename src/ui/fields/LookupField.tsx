import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { type ComponentProps, type KeyboardEvent, useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Input } from '@/ui/fields/Input'
import { Popover, PopoverAnchor, PopoverContent } from '@/ui/layers/Popover'
import { choiceClasses } from '@/ui/layers/popup'
import { useSettled } from '@/ui/useSettled'

export interface LookupOption {
  value: string
  label: string
  /** A second, muted text on the line, such as a code. */
  detail?: string | null
  /** Stands under the label, where a line has no room for more. */
  under?: string
}

export interface LookupFieldProps<Option extends LookupOption>
  extends Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'type'> {
  /** What is chosen, as people know it. */
  shown: string
  onChoose: (option: Option | null) => void
  /** Names the answers in memory, with the place that they are for. */
  queryKey: readonly unknown[]
  /** Asks the backend for the handful that fits best. */
  search: (text: string) => Promise<Option[]>
  nothingFound?: string
  /** What is offered before anything is typed. Without it the list opens with the first letter. */
  first?: () => Promise<Option[]>
  /** Offers to create what was typed and isn't there. */
  onCreate?: (text: string) => void
  /** "Quick add", before the text. */
  createLabel?: string
  /** With it, what was typed counts as it stands where nothing is chosen. Then `shown` follows it. */
  onText?: (text: string) => void
}

const KEPT_MS = 60_000

/** A field that finds its value on the backend, for what is too much to be offered in a list. */
export function LookupField<Option extends LookupOption>(props: LookupFieldProps<Option>) {
  const {
    shown,
    onChoose,
    queryKey,
    search,
    onText,
    nothingFound = 'Nothing found',
    first,
    onCreate,
    createLabel = 'Create',
    onBlur,
    onKeyDown,
    ...rest
  } = props
  const listId = useId()
  const input = useRef<HTMLInputElement>(null)
  const client = useQueryClient()
  /** Null while nothing is typed: then the field shows what is chosen. */
  const [typed, setTyped] = useState<string | null>(null)
  /** Something was typed and nothing chosen. It stays in sight, or a form would be saved without it. */
  const [isUnchosen, setUnchosen] = useState(false)
  const [active, setActive] = useState(0)
  const [isFocused, setFocused] = useState(false)
  const text = typed?.trim() ?? ''
  const settled = useSettled(text)
  const offersFirst = first !== undefined && isFocused && text === '' && !shown
  const lookup = (wanted: string) => ({
    queryKey: [...queryKey, wanted],
    queryFn: () => (wanted === '' && first ? first() : search(wanted)),
    staleTime: KEPT_MS,
  })
  const {
    data: found,
    error,
    isPlaceholderData,
  } = useQuery({
    ...lookup(offersFirst ? '' : settled),
    enabled: offersFirst || (settled !== '' && text !== ''),
    placeholderData: keepPreviousData,
    retry: false,
  })
  const isOpen = (text !== '' || offersFirst) && !isUnchosen && (found !== undefined || error !== null)

  function choose(option: Option | null) {
    setTyped(null)
    onChoose(option)
    // Whoever listens may have moved on to the next field, which left this one with its text.
    setUnchosen(false)
  }

  function handleKey(event: KeyboardEvent<HTMLInputElement>) {
    onKeyDown?.(event)
    if (!isOpen && text === '') return
    // Whoever has typed nothing and chosen nothing goes on to the next field.
    if (text === '' && event.key === 'Enter' && active < 0) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      setActive(Math.min((found?.length ?? 1) - 1, Math.max(0, active + step)))
    } else if (event.key === 'Escape') {
      setFocused(false)
      // The dialog around it stays.
      event.stopPropagation()
      setTyped(null)
    } else if (event.key === 'Enter') {
      // Until the answer is there, the list is still that of an earlier text; only who moved in it means one of its lines.
      const isMeant = text === (offersFirst ? '' : settled) && (!isPlaceholderData || active > 0)
      const option = isMeant ? found?.[active] : undefined
      if (option) choose(option)
      else {
        event.stopPropagation()
        void chooseOnceFound()
      }
    } else return
    event.preventDefault()
  }

  /** A scanner's Enter comes with the last digit, before anybody could have looked it up. */
  async function chooseOnceFound() {
    const found = await client.fetchQuery(lookup(text)).catch(() => null)
    const best = found?.[0]
    if (!found || !(best || onText) || input.current?.value.trim() !== text) return
    // The field must have let go of the text, or it would look it up once more.
    flushSync(() => (best ? choose(best) : setTyped(null)))
    input.current.dispatchEvent(new window.KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  }

  return (
    <Popover open={isOpen}>
      <PopoverAnchor asChild>
        <Input
          role="combobox"
          aria-expanded={isOpen}
          aria-controls={listId}
          aria-activedescendant={isOpen ? `${listId}-${active}` : undefined}
          autoComplete="off"
          {...rest}
          data-unchosen={isUnchosen || undefined}
          aria-invalid={isUnchosen || rest['aria-invalid']}
          ref={(element) => {
            input.current = element
            if (typeof rest.ref === 'function') rest.ref(element)
          }}
          value={typed ?? shown}
          onValueChange={(next) => {
            setTyped(next)
            setActive(next.trim() ? 0 : -1)
            setFocused(true)
            onText?.(next)
          }}
          onFocus={(event) => {
            setUnchosen(false)
            setFocused(true)
            if (text === '') setActive(-1)
            event.target.select()
          }}
          onMouseDown={(event) => {
            if (typed !== null || document.activeElement !== event.currentTarget) return
            // What is typed over a choice is another search. The browser would set the cursor into the chosen name.
            event.preventDefault()
            event.currentTarget.select()
          }}
          onBlur={(event) => {
            setFocused(false)
            if (typed !== null && text === '' && shown) onChoose(null)
            if (text === '' || shown) setTyped(null)
            else setUnchosen(true)
            onBlur?.(event)
          }}
          onKeyDown={handleKey}
        />
      </PopoverAnchor>
      <PopoverContent
        align="start"
        onOpenAutoFocus={(event) => event.preventDefault()}
        onCloseAutoFocus={(event) => event.preventDefault()}
        className="w-(--radix-popover-trigger-width) min-w-72 p-1"
      >
        <div
          id={listId}
          role="listbox"
          aria-label="Found"
          className={first && 'max-h-72 overflow-y-auto overscroll-contain'}
        >
          {error && !found && <p className="px-2 py-1.5 text-destructive">The server did not answer</p>}
          {found?.length === 0 && <p className="px-2 py-1.5 text-muted-foreground">{nothingFound}</p>}
          {found?.length === 0 && onCreate && text !== '' && (
            <button
              type="button"
              className={choiceClasses}
              // The field keeps what was typed until it has been taken along.
              onPointerDown={(event) => event.preventDefault()}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => {
                setTyped(null)
                onCreate(text)
              }}
            >
              {`${createLabel} "${text}"`}
            </button>
          )}
          {found?.map((option, place) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field above handles the keys
            <div
              key={option.value}
              id={`${listId}-${place}`}
              role="option"
              tabIndex={-1}
              aria-selected={place === active}
              data-highlighted={place === active ? '' : undefined}
              className={choiceClasses}
              onPointerMove={() => setActive(place)}
              // The field keeps the focus, and with it what was typed.
              onPointerDown={(event) => event.preventDefault()}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => choose(option)}
            >
              <span className="min-w-0 grow truncate">
                {option.label}
                {option.under && (
                  <span className="block truncate text-muted-foreground text-xs">{option.under}</span>
                )}
              </span>
              <span className="shrink-0 text-muted-foreground text-xs">{option.detail}</span>
            </div>
          ))}
        </div>
      </PopoverContent>
    </Popover>
  )
}
