import { useEffect, useSyncExternalStore } from 'react'
import { setBranchUsesKds } from '@/device/kitchen/kdsUsage'
import { useBranchUsesKds } from '@/device/kitchen/useBranchUsesKds'
import { printQueue } from '@/printing/queue/printQueue'
import { followReceiptPrinter } from '@/printing/receiptPrinter'
import { runDesktopBootSync } from '@/terminal/bootSync/desktopBootSync'
import { useFollowKind } from '@/terminal/session/useFollowKind'
import { runTill } from './background'
import { GateDialogs } from './gates/GateDialogs'
import { TillGate } from './gates/TillGate'
import { useCatalogueOfTill, usePlace } from './gates/usePlace'
import { FailuresOverLauncher } from './PrintFailures'
import { useAndroidResumeRefresh } from './useAndroidResumeRefresh'
import { useTill, useTillState } from './useTill'

const refreshTerminal = () => void runDesktopBootSync({ force: true })

/** All of the till but its launcher: what it does by itself, and the screen that it has for whoever stands before it. */
export default function OpenTill() {
  const { isPlaceKnown, isUserKnown } = usePlace()
  if (!isPlaceKnown) return null
  return (
    <>
      <Background />
      <TillGate isUserKnown={isUserKnown} />
      <GateDialogs />
      <FailuresOverLauncher />
    </>
  )
}

/** Draws nothing. By itself, so that none of it draws the till anew. */
function Background() {
  const till = useTill()
  useEffect(() => runTill(till), [till])
  useAndroidResumeRefresh(refreshTerminal)
  useReceiptPrinter()
  useKitchen()
  useCatalogueOfTill()
  useKind()
  return null
}

/** Whoever has goods on the screen is served first. */
function useKind(): void {
  const { cart } = useTill()
  const kind = useTillState(({ place }) => place.officeSettings?.kind)
  const isBusy = useSyncExternalStore(
    cart.subscribe,
    () => kind !== undefined && kind !== 'pos' && cart.readCart().lines.length > 0,
  )
  useFollowKind(kind, isBusy)
}

/** Shops without a kitchen send it nothing. */
function useKitchen(): void {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const { data: usesKds } = useBranchUsesKds(branchId)
  useEffect(() => {
    if (usesKds !== undefined) setBranchUsesKds(branchId, usesKds)
  }, [branchId, usesKds])
}

function useReceiptPrinter(): void {
  const session = useTillState(({ place }) => place.session)
  const { branch_id: branchId, terminal_id: terminalId = null } = session ?? {}
  useEffect(() => {
    return branchId ? followReceiptPrinter({ branchId, terminalId }) : undefined
  }, [branchId, terminalId])
  // What another till had to print when it was switched off would else never come out.
  useEffect(() => (branchId ? printQueue.watch(branchId) : undefined), [branchId])
}
