import { Button, type ButtonProps } from '@/ui/Button'

interface SumKeysProps {
  /** What stands in the field. */
  text: string
  onValueChange: (text: string) => void
  /** For goods that are counted in packs of a weight. */
  hasTimes?: boolean
  size?: ButtonProps['size']
}

/** The signs of a sum, which the number pad of an iPhone doesn't have. */
export const SumKeys = ({ text, onValueChange, hasTimes, size }: SumKeysProps) => (
  <span className="flex gap-1 pointer-fine:hidden">
    {[
      { sign: '+', name: 'Plus' },
      { sign: 'x', name: 'Times' },
    ].map(
      ({ sign, name }) =>
        (sign === '+' || hasTimes) && (
          <Button
            key={sign}
            variant="outline"
            size={size}
            className="px-4"
            aria-label={name}
            disabled={!/\d$/.test(text)}
            // The field keeps the focus, and with it the pad.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onValueChange(text + sign)}
          >
            {sign === 'x' ? '×' : sign}
          </Button>
        ),
    )}
  </span>
)
