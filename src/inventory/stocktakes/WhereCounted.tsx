import { isMeasuredUnit } from '@/shared/countQuantity'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Dialog, DialogBody, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/ui/Dialog'
import type { CountLine } from './countLines'

export interface SecondCount {
  line: CountLine
  others: number
  mine: number
}

interface WhereCountedProps extends SecondCount {
  onAnswer: (place: 'same' | 'another' | null) => void
}

/** Somebody else has counted the product: on the same shelf, or is there more of it elsewhere? */
export function WhereCounted({ line, others, mine, onAnswer }: WhereCountedProps) {
  const unit = isMeasuredUnit(line.unit) ? ` ${line.unit}` : ''
  return (
    <Dialog open onOpenChange={() => onAnswer(null)}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{`${line.name} has been counted already`}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {`Somebody else has counted ${figure(others)}${unit}, and you ${figure(mine)}${unit}. Did you count the same place, or another one?`}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={() => onAnswer('same')}>
            {`Same place: ${figure(mine)}`}
          </Button>
          <Button variant="outline" onClick={() => onAnswer('another')}>
            {`Another place: ${figure(others + mine)} in all`}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
