/*
 * Asks what a second count of a product means and answers with the resulting total. Each possible
 * meaning is worked out beforehand as a label with its total, and the button pressed passes that
 * total to onAnswer. Closing the dialog passes null.
 */
import { isMeasuredUnit } from '@/shared/countQuantity'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { addUp, type SecondCount } from './countLines'

interface WhereCountedProps extends SecondCount {
  onAnswer: (total: number | null) => void
}

/**
 * Somebody else has counted the product: on the same shelf, or is there more of it elsewhere? The shop has sold meanwhile, and
 * what left the first place after its count isn't there any more.
 */
export function WhereCounted({ line, others, mine, moved, onAnswer }: WhereCountedProps) {
  // Only measured units are written out; for others the bare figure is shown.
  const unit = isMeasuredUnit(line.unit) ? ` ${line.unit}` : ''
  // The sign goes into the words, so the figure itself is shown without it. The sentence appears
  // only where moved isn't 0.
  const change = `${figure(Math.abs(moved))}${unit} ${moved < 0 ? 'left the shelves' : 'came in'}`
  const how = moved < 0 ? 'taken from' : 'put in'
  // With others 10, mine 4 and moved -3, the same place gives 4. Another place gives 14 if the 3
  // left mine, as my later count lacks them already, and 11 if they left the first. Without
  // movement both would be equal, so one choice is enough.
  const choices = [
    { label: 'Same place', total: mine },
    ...(moved === 0
      ? [{ label: 'Another place', total: addUp([others, mine]) }]
      : [
          { label: `Another place, ${how} mine`, total: addUp([others, mine]) },
          { label: `Another place, ${how} the first`, total: addUp([others, moved, mine]) },
        ]),
  ]
  return (
    <Dialog open onOpenChange={() => onAnswer(null)}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{`${line.name} has been counted already`}</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-2">
          <p>
            {`Somebody else has counted ${figure(others)}${unit}, and you ${figure(mine)}${unit}. Did you count the same place, or another one?`}
          </p>
          {moved !== 0 && <p>{`Since the first count ${change}.`}</p>}
        </DialogBody>
        <DialogFooter className="sm:flex-col">
          {choices.map(({ label, total }) => (
            <Button key={label} variant="outline" onClick={() => onAnswer(total)}>
              {`${label}: ${figure(total)}`}
            </Button>
          ))}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
