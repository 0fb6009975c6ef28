import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'

interface AskDialogProps {
  title: string
  text: string
  label: string
  placeholder?: string
  hint?: string
  initial: string
  action: string
  /** Leaves all as it is. */
  back?: string
  isRequired?: boolean
  isDestructive?: boolean
  isBusy: boolean
  onAnswer: (text: string) => void
  onClose: () => void
}

/** A question that is answered with a few words. */
export function AskDialog({
  title,
  text,
  label,
  initial,
  action,
  onAnswer,
  onClose,
  ...props
}: AskDialogProps) {
  const [typed, setTyped] = useState(initial)
  const isRefused = props.isBusy || (props.isRequired && !typed.trim())
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <form
          className="contents"
          onSubmit={(event) => {
            event.preventDefault()
            if (!isRefused) onAnswer(typed.trim())
          }}
        >
          <DialogHeader>
            <DialogTitle>{title}</DialogTitle>
          </DialogHeader>
          <DialogBody className="grid gap-4">
            <p>{text}</p>
            <Field label={label} hint={props.hint}>
              {(field) => (
                <Input
                  {...field}
                  autoFocus
                  placeholder={props.placeholder}
                  value={typed}
                  onValueChange={setTyped}
                />
              )}
            </Field>
          </DialogBody>
          <DialogFooter>
            <Button variant="outline" onClick={onClose}>
              {props.back ?? 'Cancel'}
            </Button>
            <Button
              type="submit"
              variant={props.isDestructive ? 'destructive' : 'default'}
              disabled={isRefused}
            >
              {action}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
