import { type ReactNode, Suspense } from 'react'
import { readTerminalSession } from '@/device/terminalSession'
import { onDemand } from '@/shared/onDemand'
import { Skeleton } from '@/ui/page/Skeleton'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { CoinTable } from './CoinTable'
import type { DayEndDraft } from './dayEndDraft'

/** Tills count their drawers themselves, so few day ends need it. */
const BranchCounter = onDemand(() => import('@/pos/shift/BranchCounter'))

interface OwnCountProps {
  coins: DayEndDraft['coins']
  onChange: (changes: Partial<DayEndDraft>) => void
  /** What the count comes to. */
  children: ReactNode
}

/** Counts all the branch's cash on one table: where no till has counted its own, or once more. */
export function OwnCount({ coins, onChange, children }: OwnCountProps) {
  // A till's number pad would not fit beside what is counted.
  const isPhone = useMediaQuery(PHONE)
  if (isPhone || !readTerminalSession()) {
    return (
      <>
        <CoinTable coins={coins} onChange={(counted) => onChange({ coins: counted })} />
        {children}
      </>
    )
  }
  return (
    <Suspense fallback={<Skeleton className="h-80" />}>
      <BranchCounter count={coins} onChange={(counted) => onChange({ coins: counted })} disabled={false}>
        {children}
      </BranchCounter>
    </Suspense>
  )
}
