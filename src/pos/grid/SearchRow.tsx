import { Keyboard, Search } from 'lucide-react'
import {
  type ComponentProps,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { SortMode } from '@/terminal/catalogue/catalogueView'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'
import { SEARCH_PAUSE_MS } from '../catalogue/productGrid'
import { SCANS_PASS_THROUGH } from './useScannerKeys'

interface SearchBoxProps extends Omit<ComponentProps<typeof Input>, 'value' | 'onChange' | 'onSubmit'> {
  value: string
  onChange: (text: string) => void
  /** Enter, with the text as it stands. True: it has led to something, and the next letter begins a new search. */
  onSubmit?: (text: string) => unknown
  /** For a form with a button of its own, which must know the text as it stands; the till's products needn't. */
  tellsEachKey?: boolean
  keyboardTitle?: string
}

/** The search that has just gone had the focus, and this was being typed in it. */
let lastTyping: { text: string | null } | null = null

/**
 * The first letter leads from the departments to the products, where another search stands, and taking it back leads
 * back again; the departments of a till that has just been opened come a moment after its goods. Whoever types goes on
 * in the next one.
 */
function useLastSearch(
  field: RefObject<HTMLInputElement | null>,
  typed: string | null,
  type: (text: string) => void,
): void {
  const unsettled = useRef(typed)
  useLayoutEffect(() => {
    unsettled.current = typed
  }, [typed])
  useLayoutEffect(() => {
    const input = field.current!
    if (lastTyping) {
      input.focus()
      input.setSelectionRange(input.value.length, input.value.length)
      if (lastTyping.text !== null) type(lastTyping.text)
    }
    return () => {
      lastTyping = document.activeElement === input ? { text: unsettled.current } : null
      // The next one appears in the same step or not at all.
      queueMicrotask(() => {
        lastTyping = null
      })
    }
  }, [field, type])
}

/**
 * A key draws the field alone; the till hears of the text when the fingers pause, or at once when they are done. The pause
 * begins with the key and not when it has been drawn: a busy till is late with that, and the cashier would wait for both.
 */
function useTypedText(value: string, onChange: (text: string) => void) {
  const [typed, setTyped] = useState<{ text: string; at: number } | null>(null)
  const [known, setKnown] = useState(value)
  const keyAt = useRef<number | null>(null)
  // Cleared by the till: what was being typed goes as well.
  if (known !== value) {
    setKnown(value)
    setTyped(null)
  }
  const settle = useCallback(
    (text: string) => {
      setTyped(null)
      onChange(text)
    },
    [onChange],
  )
  useEffect(() => {
    if (typed === null) return
    const timer = setTimeout(settle, typed.at + SEARCH_PAUSE_MS - performance.now(), typed.text)
    return () => clearTimeout(timer)
  }, [typed, settle])
  const type = useCallback((text: string) => {
    // What is pasted or spoken comes without a key.
    setTyped({ text, at: keyAt.current ?? performance.now() })
    keyAt.current = null
  }, [])
  return { typed: typed?.text ?? null, text: typed?.text ?? value, keyAt, type, settle }
}

/** The till's search, by keyboard or on the screen. */
export function SearchBox({
  value,
  onChange,
  onSubmit,
  tellsEachKey,
  keyboardTitle = 'Search Products',
  className,
  ...props
}: SearchBoxProps) {
  const field = useRef<HTMLInputElement>(null)
  const [isKeyboardOpen, setKeyboardOpen] = useState(false)
  const { typed, text, keyAt, type, settle } = useTypedText(value, onChange)
  useLastSearch(field, typed, type)

  return (
    <div className={cn('@container relative min-w-0 flex-1', className)}>
      <Search
        aria-hidden
        // On a small tablet the letters need its room.
        className="pointer-events-none absolute inset-y-0 left-3 my-auto size-5 text-muted-foreground @max-3xs:hidden"
      />
      <Input
        ref={field}
        type="search"
        enterKeyHint="search"
        autoComplete="off"
        spellCheck={false}
        aria-label="Search products"
        {...SCANS_PASS_THROUGH}
        {...props}
        className="pr-13 pl-10 @max-3xs:pl-3 [&::-webkit-search-cancel-button]:hidden"
        value={text}
        onValueChange={tellsEachKey ? onChange : type}
        onKeyDown={(event) => {
          // Keys that a script presses may go by the calendar.
          keyAt.current = Math.min(event.timeStamp, performance.now())
        }}
        onEnter={async (typed) => {
          settle(typed)
          if ((await onSubmit?.(typed)) === true) field.current?.select()
        }}
        onBlur={() => settle(text)}
      />
      <Button
        variant="ghost"
        size="icon"
        title="Open on-screen keyboard"
        aria-label="Open on-screen keyboard"
        className="absolute top-0 right-0"
        onClick={() => setKeyboardOpen(true)}
      >
        <Keyboard className="size-5!" />
      </Button>
      {isKeyboardOpen && (
        <OnScreenKeyboardDialog
          open
          onOpenChange={setKeyboardOpen}
          title={keyboardTitle}
          initialValue={text}
          placeholder="Type to search…"
          submitLabel="Search"
          onSubmit={settle}
        />
      )}
    </div>
  )
}

interface PluBoxProps extends Pick<ComponentProps<typeof Input>, 'placeholder' | 'className'> {
  /** False: there is no such number, and it stays to be corrected. */
  onPlu: (plu: string) => boolean
}

export function PluBox({ onPlu, className, ...props }: PluBoxProps) {
  const [text, setText] = useState('')
  return (
    <Input
      inputMode="numeric"
      autoComplete="off"
      aria-label="PLU number"
      {...SCANS_PASS_THROUGH}
      {...props}
      className={cn('w-24 shrink-0 max-xl:w-20', className)}
      value={text}
      onValueChange={setText}
      onEnter={(typed) => {
        const plu = typed.trim()
        if (plu && onPlu(plu)) setText('')
      }}
    />
  )
}

const SORTS: Record<SortMode, { label: string; title: string; next: SortMode }> = {
  manual: { label: '⇅ Custom', title: 'Sort: Custom order', next: 'az' },
  az: { label: 'A→Z', title: 'Sort: A–Z', next: 'za' },
  za: { label: 'Z→A', title: 'Sort: Z–A', next: 'manual' },
}

export function SortButton({ mode, onChange }: { mode: SortMode; onChange: (mode: SortMode) => void }) {
  const { label, title, next } = SORTS[mode]
  return (
    <Button variant="outline" title={title} className="w-28 px-2" onClick={() => onChange(next)}>
      {label}
    </Button>
  )
}
