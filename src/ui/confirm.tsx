import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/AlertDialog'
import { buttonVariants } from '@/ui/Button'

export interface Question {
  /** The question itself: "Deactivate CPT-T1?" */
  title: string
  /** What happens then, and to whom: "Sipho is selling on it and is signed out at once." */
  consequence: ReactNode
  /** The button that does it, in a word: "Deactivate". */
  action: string
  cancel?: string
  /** It can't be undone. */
  destructive?: boolean
}

/** Longer than any dialog takes to fade. */
const GONE_AFTER_MS = 300

/** One question at a time: the next one waits for the answer. */
let asked: Promise<unknown> = Promise.resolve()

/** Asks before something that can't be taken back, or that stops somebody else's work. True once it was agreed to. */
export function confirm(question: Question): Promise<boolean> {
  const answer = asked.then(() => ask(question))
  asked = answer
  return answer
}

function ask(question: Question): Promise<boolean> {
  // A root of its own: whoever asks needn't stand inside a page, and the page may go while the question stands.
  const root = createRoot(document.createElement('div'))
  return new Promise((resolve) => {
    const draw = (open: boolean) => root.render(<Ask {...question} open={open} onAnswer={settle} />)
    function settle(agreed: boolean) {
      resolve(agreed)
      draw(false)
      setTimeout(() => root.unmount(), GONE_AFTER_MS)
    }
    draw(true)
  })
}

interface AskProps extends Question {
  open: boolean
  onAnswer: (agreed: boolean) => void
}

function Ask({ title, consequence, action, cancel = 'Cancel', destructive, open, onAnswer }: AskProps) {
  return (
    <AlertDialog open={open} onOpenChange={() => onAnswer(false)}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div>{consequence}</div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{cancel}</AlertDialogCancel>
          <AlertDialogAction
            className={buttonVariants({ variant: destructive ? 'destructive' : 'default' })}
            onClick={() => onAnswer(true)}
          >
            {action}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
