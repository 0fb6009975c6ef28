import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { type Fact, Facts } from '@/ui/Facts'

interface RecordFactsProps {
  title: string
  facts: readonly Fact[]
  /** What a row of the list has no room for. */
  text: string | null
  onClose: () => void
}

export function RecordFacts({ title, facts, text, onClose }: RecordFactsProps) {
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <Facts className="select-text [&_dd]:wrap-anywhere" facts={facts} />
          {text && <p className="wrap-anywhere mt-3 select-text whitespace-pre-wrap border-t pt-3">{text}</p>}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
