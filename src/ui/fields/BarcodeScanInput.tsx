import { Check, Grid3x3, Package, ScanBarcode, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'
import { useKeptFocus, useStrayTyping } from '@/ui/touch/useKeptFocus'

/** What the last code has found, for a look before the next one. */
export interface LastScannedItem {
  name: string
  variantName?: string
  barcode?: string
  quantity: number
  price: number
  imageUrl?: string
}

interface BarcodeScanInputProps {
  onScan: (code: string) => void
  placeholder?: string
  autoFocus?: boolean
  lastScanned?: LastScannedItem | null
  /** In one line, for a place among a list's other controls. */
  compact?: boolean
}

/** Some scanners send no Enter: a code ends when nothing follows it. */
const QUIET_MS = 250
const SHORTEST_CODE = 4
const HIGHLIGHT_MS = 700

/** Takes codes from a scanner that types them, or from whoever types them himself. */
export function BarcodeScanInput({
  onScan,
  placeholder = 'Scan or type barcode…',
  autoFocus = true,
  lastScanned = null,
  compact = false,
}: BarcodeScanInputProps) {
  const field = useRef<HTMLInputElement>(null)
  const [text, setText] = useState('')
  const [isReading, setIsReading] = useState(false)
  const [hasNumpad, setHasNumpad] = useState(false)
  const quiet = useRef<ReturnType<typeof setTimeout>>(undefined)
  useKeptFocus(compact ? null : field, autoFocus)
  useStrayTyping(compact ? field : null)
  useEffect(() => () => clearTimeout(quiet.current), [])

  function change(next: string) {
    clearTimeout(quiet.current)
    setText(next)
    setIsReading(next !== '')
    if (next === '') return
    quiet.current = setTimeout(() => {
      setIsReading(false)
      if (next.length >= SHORTEST_CODE) submit(next)
    }, QUIET_MS)
  }

  function submit(typed: string) {
    const code = typed.trim()
    if (!code) return
    change('')
    onScan(code)
    // One message, that changes: twenty codes a minute would cover the screen.
    notify.success(`Scanned: ${code}`, { id: 'scanned', duration: 1500 })
    field.current?.focus()
  }

  function clear() {
    change('')
    field.current?.focus()
  }

  const typing = (
    <div className={cn('relative min-w-0', compact ? 'w-52' : 'flex-1')}>
      <ScanBarcode
        aria-hidden
        className={cn(
          'absolute top-1/2 -translate-y-1/2',
          compact ? 'left-2.5 size-4' : 'left-3 size-5',
          isReading ? 'text-primary' : 'text-muted-foreground',
        )}
      />
      <Input
        ref={field}
        aria-label="Barcode"
        inputMode="numeric"
        autoComplete="off"
        placeholder={placeholder}
        className={
          compact ? 'h-control-sm pl-8' : cn('pl-10', text && 'pr-10 font-mono text-lg tracking-wider')
        }
        value={text}
        onValueChange={change}
        onEnter={submit}
      />
      {text && !compact && (
        <Button
          variant="ghost"
          size="icon"
          aria-label="Clear"
          className="absolute inset-y-0 right-0"
          onClick={clear}
        >
          <X />
        </Button>
      )}
    </div>
  )
  const numpad = (
    <OnScreenKeyboardDialog
      open={hasNumpad}
      onOpenChange={setHasNumpad}
      mode="numeric"
      title="Enter Barcode"
      placeholder="Tap digits…"
      submitLabel="Add Item"
      onSubmit={submit}
    />
  )
  if (compact) {
    return (
      <div className="flex gap-1.5">
        {typing}
        <Button size="sm" variant="outline" disabled={!text.trim()} onClick={() => submit(text)}>
          Scan
        </Button>
        {/* A phone brings up one of its own. */}
        <Button size="sm" variant="outline" className="max-sm:hidden" onClick={() => setHasNumpad(true)}>
          <Grid3x3 /> Numpad
        </Button>
        {numpad}
      </div>
    )
  }
  return (
    <div className="grid grid-cols-1 gap-2">
      {/* One line less would be left for the order if these had a row each. */}
      <div className="flex items-center justify-between gap-2">
        <div className="min-w-0 text-xs leading-4">
          <h3 className="font-semibold">Barcode Scanner</h3>
          <p className="text-muted-foreground">
            {isReading ? 'Reading barcode…' : 'Scan to auto-add. Tap Numpad to enter a code manually.'}
          </p>
        </div>
        <Button variant="outline" className="px-3" onClick={() => setHasNumpad(true)}>
          <Grid3x3 /> Numpad
        </Button>
      </div>
      <div className="flex gap-1.5">
        {typing}
        <Button className="px-4" disabled={!text.trim()} onClick={() => submit(text)}>
          Scan
        </Button>
      </div>
      {numpad}
      <LastScanned item={lastScanned} />
    </div>
  )
}

function LastScanned({ item }: { item: LastScannedItem | null }) {
  const [isNew, setIsNew] = useState(false)
  const scanned = item && `${item.barcode}|${item.name}|${item.quantity}`
  useEffect(() => {
    if (!scanned) return
    setIsNew(true)
    const timer = setTimeout(() => setIsNew(false), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [scanned])

  if (!item) {
    return (
      <p className="flex min-h-16 items-center gap-3 rounded-md border border-dashed px-3 text-muted-foreground text-sm">
        <ScanBarcode aria-hidden className="size-5 shrink-0" />
        Scanned items will appear here for verification.
      </p>
    )
  }
  return (
    <div
      className={cn(
        'flex min-h-16 items-center gap-3 rounded-md border px-2 py-1.5',
        isNew && 'border-success ring-2 ring-success',
      )}
    >
      <Thumbnail key={item.imageUrl} url={item.imageUrl} />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-1 text-muted-foreground text-xs">
          <Check aria-hidden className="size-3" />
          Last scanned
        </p>
        <p className="truncate font-medium">{item.name}</p>
        <p className="truncate text-muted-foreground text-xs">
          {[item.variantName, item.barcode].filter(Boolean).join(' · ')}
        </p>
      </div>
      <div className="shrink-0 text-right tabular-nums">
        <p className="text-muted-foreground text-sm">Qty {item.quantity}</p>
        <p className="font-semibold">R{(item.price * item.quantity).toFixed(2)}</p>
      </div>
    </div>
  )
}

function Thumbnail({ url }: { url?: string }) {
  const [isBroken, setIsBroken] = useState(false)
  if (isBroken) return null
  return url ? (
    <img
      src={url}
      alt=""
      className="size-12 shrink-0 rounded-sm object-cover"
      onError={() => setIsBroken(true)}
    />
  ) : (
    <Package aria-hidden className="size-12 shrink-0 rounded-sm bg-muted p-3 text-muted-foreground" />
  )
}
