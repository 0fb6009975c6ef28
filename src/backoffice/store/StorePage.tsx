import { lazy, Suspense } from 'react'
import { findTab } from '@/frame/tabs/officeTabs'
import { useTabPlace } from '@/frame/tabs/useTabPlace'
import { BackOfficeLayout } from '../frame/BackOfficeLayout'
import { StoreOverview } from './StoreOverview'
import { StoreTabRouter } from './StoreTabRouter'

/** It brings the uploads of a terminal along, and shows only where some wait. */
const OfflineStatusBanner = lazy(async () => ({
  default: (await import('@/terminal/connectivity/OfflineStatusBanner')).OfflineStatusBanner,
}))

/** Only what didn't print shows it. */
const PrintFailureAlert = lazy(async () => ({
  default: (await import('@/printing/queue/PrintFailureAlert')).PrintFailureAlert,
}))

/** The back office of one branch. */
export function StorePage() {
  const place = useTabPlace()
  const tab = findTab('branch', place.tab)
  return (
    <BackOfficeLayout title="Store">
      <Suspense>
        <OfflineStatusBanner />
        {place.branchId && <PrintFailureAlert key={place.branchId} branchId={place.branchId} />}
      </Suspense>
      {tab ? <StoreTabRouter tab={tab} place={place} /> : <StoreOverview />}
    </BackOfficeLayout>
  )
}
