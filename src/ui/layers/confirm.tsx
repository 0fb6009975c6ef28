import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { buttonVariants } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'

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

/** One question at a time: the next one waits for the answer. */
let asked: Promise<unknown> = Promise.resolve()

/** Asks before something that can't be taken back, or that stops somebody else's work. True once it was agreed to. */
export function confirm(question: Question): Promise<boolean> {
  const answer = asked.then(() => ask(question))
  asked = answer
  return answer
}

/** Of its own: whoever asks needn't stand inside a page, and the page may go while the question stands. */
let root: Root | undefined
let questions = 0

function ask(question: Question): Promise<boolean> {
  root ??= createRoot(document.createElement('div'))
  const key = ++questions
  return new Promise((resolve) => {
    const draw = (open: boolean) =>
      root!.render(<Ask key={key} {...question} open={open} onAnswer={settle} />)
    function settle(agreed: boolean) {
      resolve(agreed)
      // It fades by itself, and stays there closed until the next question.
      draw(false)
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
