import { Scale } from 'lucide-react'
import { useState } from 'react'
import { isCountExpression, isMeasuredUnit, parseCountQuantity } from '@/shared/countQuantity'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { SumKeys } from '@/ui/touch/SumKeys'
import { TOUCH, useMediaQuery } from '@/ui/useMediaQuery'
import type { CountLine } from './countLines'
import { PackSizeHelper } from './PackSizeHelper'
import type { Unsaved } from './useCounting'

/** By which a scan finds the field of its product. */
export const countFieldId = (lineId: string) => `count-${lineId}`

interface CountQuantityInputProps {
  line: CountLine
  unsaved?: Unsaved
  /** The field was left with another text than it had. */
  onCommit: (text: string) => Promise<unknown>
}

/** Takes a count as people have it in their heads, such as "3+4", and says what it makes of it while they type. */
export function CountQuantityInput({ line, unsaved, onCommit }: CountQuantityInputProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const [isFocused, setFocused] = useState(false)
  const [isHelping, setHelping] = useState(false)
  const isTouched = useMediaQuery(TOUCH)
  const settled = unsaved?.text ?? (line.counted_qty === null ? '' : String(line.counted_qty))
  const text = typed ?? settled
  const unit = line.unit?.trim().toLowerCase() ?? ''
  const result = text.trim() ? parseCountQuantity(text, unit) : null
  const problem = result && !result.ok ? result.error : unsaved && typed === null ? unsaved.problem : ''
  const preview = result?.ok && isCountExpression(text) ? `= ${result.value} ${unit}` : ''

  async function commit(next: string) {
    // It stands there until it is saved; by then somebody may have begun to type again.
    setTyped(next)
    await onCommit(next)
    setTyped((now) => (now === next ? null : now))
  }

  return (
    <div className="flex items-center justify-end gap-1">
      {isMeasuredUnit(unit) && (
        <Popover open={isHelping} onOpenChange={setHelping}>
          <PopoverTrigger asChild>
            <Button
              variant="ghost"
              size="icon"
              title="Pack × size helper"
              aria-label={`Pack × size helper for ${line.name}`}
              className="h-control-sm text-muted-foreground"
            >
              <Scale />
            </Button>
          </PopoverTrigger>
          <PopoverContent align="end">
            <PackSizeHelper
              unit={unit}
              onApply={(expression) => {
                setHelping(false)
                void commit(expression)
              }}
            />
          </PopoverContent>
        </Popover>
      )}
      <Popover open={isFocused && Boolean(problem || preview || (isTouched && text))}>
        <PopoverAnchor asChild>
          <Input
            id={countFieldId(line.id)}
            aria-label={`Counted ${line.name}`}
            aria-invalid={Boolean(problem) || undefined}
            title={problem || undefined}
            inputMode="decimal"
            autoComplete="off"
            placeholder="—"
            className={cn(
              'h-control-sm w-24 text-right tabular-nums',
              // Nought is a count too, and easily typed by mistake.
              line.counted_qty === 0 && 'border-warning',
            )}
            value={text}
            onValueChange={setTyped}
            onEnter={() => document.getElementById(countFieldId(line.id))?.blur()}
            onFocus={(event) => {
              setFocused(true)
              event.target.select()
            }}
            onBlur={() => {
              setFocused(false)
              if (typed === null || typed.trim() === settled) setTyped(null)
              else void commit(typed)
            }}
          />
        </PopoverAnchor>
        <PopoverContent
          role="status"
          // A finger goes on to the field below.
          side={isTouched ? 'left' : 'bottom'}
          align={isTouched ? 'center' : 'end'}
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          className={`flex w-auto items-center gap-3 px-3 py-1.5 pointer-fine:pointer-events-none ${problem ? 'text-destructive' : ''}`}
        >
          <SumKeys text={text} onValueChange={setTyped} hasTimes={isMeasuredUnit(unit)} />
          {problem || preview}
        </PopoverContent>
      </Popover>
    </div>
  )
}
