import { useMutation } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cleanUp } from './cleanUp'

export function CleanUpButton() {
  const cleaning = useMutation({ mutationFn: cleanUp })
  return (
    <Button
      size="sm"
      variant="outline"
      className="border-destructive/40 text-destructive"
      title="Remove all ROBOT- seeded products and pricing rows. Production SKUs are preserved."
      disabled={cleaning.isPending}
      onClick={() => cleaning.mutate()}
    >
      <Trash2 />
      {cleaning.isPending ? 'Cleaning…' : 'Cleanup ROBOT- Data'}
    </Button>
  )
}
