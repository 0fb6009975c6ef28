import { Button } from '@/ui/Button'

interface NumberKeysProps {
  numbers: readonly number[]
  value: number
  label: (number: number) => string
  disabled?: boolean
  onChoose: (number: number) => void
}

/** One touch puts a line of the order under a number. */
export function NumberKeys({ numbers, value, label, disabled, onChoose }: NumberKeysProps) {
  return (
    <div className="flex flex-wrap justify-end gap-1">
      {numbers.map((number) => (
        <Button
          key={number}
          variant="outline"
          className="size-11 px-0 text-lg tabular-nums"
          // In a list that is scrolled by finger.
          instantTouch={false}
          aria-label={label(number)}
          aria-pressed={number === value}
          disabled={disabled}
          onClick={() => onChoose(number)}
        >
          {number}
        </Button>
      ))}
    </div>
  )
}
