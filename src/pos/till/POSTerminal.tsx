import { useEffect, useMemo, useState } from 'react'
import { PortalScopeOf } from '@/core/portal/PortalProvider'
import { setBranchUsesKds } from '@/dayend/kdsUsage'
import { useBranchUsesKds } from '@/dayend/useBranchUsesKds'
import { printQueue } from '@/printing/queue/printQueue'
import { runDesktopBootSync } from '@/terminal/bootSync/desktopBootSync'
import { afterPaint } from '@/ui/afterPaint'
import { useTillDensity } from '@/ui/density'
import { runTill } from './background'
import { GateDialogs } from './GateDialogs'
import { configureTerminalReceiptPrinter } from './receiptPrinter'
import { TillGate } from './TillGate'
import { useAndroidResumeRefresh } from './useAndroidResumeRefresh'
import { useCatalogueOfTill, useNewTill } from './usePlace'
import { TillContext, useTill, useTillState } from './useTill'

const refreshTerminal = () => void runDesktopBootSync({ force: true })

/** The till: what it does by itself, and the screen that it has for whoever stands before it. */
export function POSTerminal() {
  useTillDensity()
  const { till, isUserKnown } = useNewTill()
  const { customer_id: customerId, branch_id: branchId } = till.read().place.session ?? {}
  const scope = useMemo(
    () => ({ type: 'branch' as const, customerId: customerId ?? undefined, branchId: branchId ?? undefined }),
    [customerId, branchId],
  )
  return (
    <PortalScopeOf scope={scope}>
      <TillContext value={till}>
        <Background />
        <TillGate isUserKnown={isUserKnown} />
        <GateDialogs />
      </TillContext>
    </PortalScopeOf>
  )
}

/**
 * Draws nothing. By itself, so that none of it draws the till anew; and after the first picture, for the cashier needs
 * a moment for his code, and on a slow till all that begins here takes longer than the launcher itself.
 */
function Background() {
  const [isDrawn, setDrawn] = useState(false)
  useEffect(() => afterPaint(() => setDrawn(true)), [])
  return isDrawn && <Running />
}

function Running() {
  const till = useTill()
  useEffect(() => runTill(till), [till])
  useAndroidResumeRefresh(refreshTerminal)
  useReceiptPrinter()
  useKitchen()
  useCatalogueOfTill()
  return null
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
  const printers = useTillState(({ place }) => place.receiptPrinters)
  const { branch_id: branchId, terminal_id: terminalId = null } = session ?? {}
  useEffect(() => {
    if (branchId) void configureTerminalReceiptPrinter({ branchId, terminalId }, printers)
  }, [branchId, terminalId, printers])
  // What another till had to print when it was switched off would else never come out.
  useEffect(() => (branchId ? printQueue.watch(branchId) : undefined), [branchId])
}
