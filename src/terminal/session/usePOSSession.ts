import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { readSessionPart } from '@/device/posSessionCache'
import { onTerminalRefused } from '@/device/terminalAuth'
import { readTerminalSession, type TerminalSession } from '@/device/terminalSession'
import { useOfflineSync } from '../connectivity/useOfflineSync'
import { terminalHeartbeat } from '../heartbeat/terminalHeartbeat'
import { signOutPerson } from '../signin/signOutPerson'
import { followCommands } from './commands'
import { readBranch, readBranding, readLoyaltySettings, readReceiptTemplate } from './directSessionReads'
import { bootstrapIdentity, fetchBootstrap } from './terminalBootstrap'
import { onTillMessage, openTillLine } from './tillLine'

const FRESH_FOR_MS = 5 * 60_000

/** Often it is a sale that the backend refuses first. It is still to be kept, its slip printed and its change given. */
const SALE_ENDS_WITHIN_MS = 20_000

/**
 * What a till needs to know of itself before any sale. While it is open, its heartbeat runs and it listens for the
 * back office. A terminal that was blocked is led back to its sign-in.
 */
export function usePOSSession() {
  const [session] = useState(readTerminalSession)
  const [shiftStart] = useState(() => new Date(new Date().setHours(0, 0, 0, 0)))
  const [saleCount, setSaleCount] = useState(0)
  const incrementSaleCount = useCallback(() => setSaleCount((count) => count + 1), [])

  const { terminal_id: terminalId, branch_id: branchId, customer_id: tenantId } = session ?? {}
  const [identity] = useState(() => bootstrapIdentity(session))
  const bootstrap = useQuery({
    queryKey: ['terminal-bootstrap', terminalId, branchId, tenantId, identity?.deviceId],
    queryFn: () => fetchBootstrap(identity!),
    enabled: identity !== null,
    staleTime: FRESH_FOR_MS,
    // Tills stay on for weeks, and receipts are to follow their design.
    refetchInterval: FRESH_FOR_MS,
    retry: false,
  })
  useLeaveWhenShutOut(bootstrap.error)
  useAskWhenRefused(identity !== null, bootstrap.refetch)
  useNobodySignedIn(identity !== null)
  useHeartbeat(terminalId, branchId)
  const { status: offlineStatus } = useOfflineSync()
  useCommands(session)
  useNewsOfOffice(identity !== null, bootstrap.refetch)

  const direct = identity === null
  const branch = useQuery({
    queryKey: ['branch-details', branchId],
    queryFn: () => readBranch(branchId!),
    enabled: direct && Boolean(branchId),
  })
  const branding = useQuery({
    queryKey: ['customer-branding', tenantId],
    queryFn: () => readBranding(tenantId!),
    enabled: direct && Boolean(tenantId),
  })
  const loyalty = useQuery({
    queryKey: ['loyalty-settings', tenantId],
    queryFn: () => readLoyaltySettings(tenantId!),
    enabled: direct && Boolean(tenantId),
  })
  const template = useQuery({
    queryKey: ['receipt-template', tenantId, branchId],
    queryFn: () => readReceiptTemplate(tenantId!, branchId),
    enabled: direct && Boolean(tenantId),
  })

  const { data } = bootstrap
  const branchData = data?.branch ?? branch.data ?? readSessionPart('branch', branchId)
  const customerBranding = data?.customerBranding ?? branding.data ?? readSessionPart('branding', tenantId)
  return {
    session,
    branchData,
    customerBranding,
    loyaltySettings:
      data?.loyaltySettings ??
      (direct ? (loyalty.data ?? null) : readSessionPart('loyaltySettings', tenantId)),
    receiptTemplate: data?.receiptTemplate ?? template.data ?? readSessionPart('receiptTemplate', tenantId),
    receiptPrinters: data?.receiptPrinters ?? readSessionPart('receiptPrinters', branchId) ?? [],
    officeSettings: data?.terminal ?? readSessionPart('terminal', terminalId),
    offlineStatus,
    saleCount,
    incrementSaleCount,
    shiftStart,
    displayName:
      branchData?.name ||
      customerBranding?.business_display_name ||
      customerBranding?.name ||
      'Point of Sale',
  }
}

export type POSSession = ReturnType<typeof usePOSSession>

/** Tills stay open for weeks. One that was switched off or moved would go on selling what nobody takes. */
function useAskWhenRefused(isTerminal: boolean, ask: () => unknown): void {
  useEffect(() => {
    if (!isTerminal) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = onTerminalRefused(() => {
      clearTimeout(timer)
      timer = setTimeout(ask, SALE_ENDS_WITHIN_MS)
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [isTerminal, ask])
}

/** Managers open their office on a till too, also in a window beside it, and come back to the till. */
function useNobodySignedIn(isTerminal: boolean): void {
  useEffect(() => {
    if (!isTerminal) return
    const signOut = () => void (document.visibilityState === 'visible' && signOutPerson())
    signOut()
    document.addEventListener('visibilitychange', signOut)
    return () => document.removeEventListener('visibilitychange', signOut)
  }, [isTerminal])
}

/** Who changes a till's settings in the office wants to see it follow. */
function useNewsOfOffice(isTerminal: boolean, ask: () => unknown): void {
  useEffect(() => {
    if (!isTerminal) return
    return onTillMessage('commands', (event) => void (event === 'sync-now' && ask()))
  }, [isTerminal, ask])
}

function useLeaveWhenShutOut(refusal: Error | null): void {
  const navigate = useNavigate()
  useEffect(() => {
    if (refusal) navigate(TERMINAL_SIGN_IN, { replace: true, state: { shutOut: refusal.message } })
  }, [refusal, navigate])
}

function useHeartbeat(terminalId?: string, branchId?: string | null): void {
  useEffect(() => {
    if (!terminalId || !branchId) return
    terminalHeartbeat.start(terminalId, branchId)
    return () => terminalHeartbeat.stop()
  }, [terminalId, branchId])
}

function useCommands(session: TerminalSession | null): void {
  useEffect(() => {
    if (!session?.branch_id) return
    const stopListening = followCommands(session.branch_id)
    const closeLine = openTillLine(session)
    return () => {
      stopListening()
      closeLine()
    }
  }, [session])
}
