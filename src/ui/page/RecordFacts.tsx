import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { type Fact, Facts } from '@/ui/page/Facts'

interface RecordFactsProps {
  title: string
  facts: readonly Fact[]
  /** Longer than a fact, such as a message. */
  text?: string | null
  onClose: () => void
}

/** All that a row of a list says: lists cut long texts off, and phones have no room for most columns. */
export function RecordFacts({ title, facts, text, onClose }: RecordFactsProps) {
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <Facts className="select-text [&_dd]:wrap-anywhere [&_dd]:whitespace-pre-line" facts={facts} />
          {text && <p className="wrap-anywhere mt-3 select-text whitespace-pre-wrap border-t pt-3">{text}</p>}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
