import { useMutation, useQueryClient } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { failureText } from '@/shared/failures/failures'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
} from '@/ui/AlertDialog'
import { buttonVariants } from '@/ui/Button'
import { notify } from '@/ui/toast'
import { deleteTerminal } from './terminals'

/** The button among its children asks before it deletes. */
export function DeleteTerminal({ id, code, children }: { id: string; code: string; children: ReactNode }) {
  const queryClient = useQueryClient()
  const deletion = useMutation({
    mutationFn: () => deleteTerminal(id),
    onSuccess() {
      notify.success('Terminal deleted successfully')
      return queryClient.invalidateQueries({ queryKey: ['terminals'] })
    },
    onError: (error) => notify.error(`Failed to delete terminal: ${failureText(error)}`),
  })
  return (
    <AlertDialog>
      <AlertDialogTrigger asChild>{children}</AlertDialogTrigger>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Delete Terminal</AlertDialogTitle>
          <AlertDialogDescription>
            Are you sure you want to delete this terminal? This action cannot be undone.
          </AlertDialogDescription>
          <p className="font-medium">{code}</p>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          <AlertDialogAction
            className={buttonVariants({ variant: 'destructive' })}
            onClick={() => deletion.mutate()}
          >
            Delete
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
