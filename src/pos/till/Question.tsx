/*
 * Gives the till's questions one common shape: a title, some text, a way back and one button for
 * each answer. Whether it is open is kept in the till under the dialog's name, so the component
 * that draws a question holds no state for it. An answer does its work in its own onChoose.
 */
import type { ReactNode } from 'react'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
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
import type { DialogName } from './till'
import { useTillDialog } from './useTill'

interface QuestionProps {
  name: DialogName
  title: ReactNode
  /** What leads back to the till as it was. */
  cancel?: string
  /**
   * Labels serve as React keys, so they must differ within one question. A destructive answer that
   * stands alone gets the solid destructive button; among two or more it gets an outline with
   * coloured text, so that it does not outweigh the others.
   */
  answers: { label: string; onChoose: () => unknown; isDestructive?: true; disabled?: boolean }[]
  children: ReactNode
}

/** Asks before something is lost. The safe way out stands first. */
export function Question({ name, title, cancel = 'Cancel', answers, children }: QuestionProps) {
  const { open, onOpenChange } = useTillDialog(name)
  // The children stand in a div of their own, so they may be several blocks, spaced by its grid.
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle className="flex items-center gap-2">{title}</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div className="grid gap-3">{children}</div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{cancel}</AlertDialogCancel>
          {answers.map(({ label, onChoose, isDestructive, disabled }) => (
            <AlertDialogAction
              key={label}
              className={cn(
                buttonVariants({
                  variant:
                    isDestructive && answers.length > 1
                      ? 'outline'
                      : isDestructive
                        ? 'destructive'
                        : 'default',
                }),
                isDestructive && answers.length > 1 && 'text-destructive',
              )}
              disabled={disabled}
              onClick={onChoose}
            >
              {label}
            </AlertDialogAction>
          ))}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
