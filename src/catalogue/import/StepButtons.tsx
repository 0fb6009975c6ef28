import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'

/** The way back at the left, the way on at the right. */
export function StepButtons({ onBack, children }: { onBack?: () => void; children: ReactNode }) {
  return (
    <div className="flex flex-wrap justify-between gap-2 py-3">
      {onBack && (
        <Button variant="outline" onClick={onBack}>
          Back
        </Button>
      )}
      {children}
    </div>
  )
}
