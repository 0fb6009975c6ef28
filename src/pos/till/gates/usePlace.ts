import { replaceEqualDeep } from '@tanstack/react-query'
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { usePermissions } from '@/frame/permissions/usePermissions'
import { businessNameOf, sellerVatPercent } from '@/printing/receiptBusiness'
import { readSortMode, sortCatalogue } from '@/terminal/catalogue/catalogueView'
import { useCatalogueNews, useCatalogueRows } from '@/terminal/catalogue/useCatalogueRows'
import { type POSSession, usePOSSession } from '@/terminal/session/usePOSSession'
import type { PlaceSlice } from '../till'
import { TILL_PERMISSION_KEYS } from '../tillRights'
import { useTill, useTillState } from '../useTill'

type KnownPlace = Omit<PlaceSlice, 'catalogue' | 'isUsingOfflineCatalog'>

function placeOf(
  { offlineStatus, saleCount, incrementSaleCount, ...known }: POSSession,
  user: { userId: string | null; permissions: Record<string, boolean> },
): KnownPlace {
  const { branchData, customerBranding, receiptTemplate } = known
  const seller = { template: receiptTemplate, branch: branchData, company: customerBranding }
  return {
    ...known,
    ...user,
    businessName: businessNameOf(seller),
    logoUrl: (receiptTemplate?.show_logo && receiptTemplate.logo_url) || null,
    vatRate: sellerVatPercent(seller),
    isOnline: offlineStatus.isOnline,
  }
}

/** Keeps the till's knowledge of its place up to date. Nothing that sells may stand before it is there. */
export function usePlace() {
  const till = useTill()
  const known = usePOSSession()
  const { user, loading } = useAuth()
  const { session } = known
  const rights = usePermissions(TILL_PERMISSION_KEYS, session?.customer_id, session?.branch_id)
  const place = placeOf(known, { userId: user?.id ?? null, permissions: rights.permissions })

  const [isPlaceKnown, setPlaceKnown] = useState(false)
  useLayoutEffect(() => {
    // What comes from the device is read anew each time; only what differs may draw the till anew.
    till.change('place', replaceEqualDeep(till.read().place, { ...till.read().place, ...place }))
    setPlaceKnown(true)
  })
  return { isPlaceKnown, isUserKnown: !loading && !rights.isLoading }
}

/** What the branch sells, for whoever looks something up in it. */
export function useCatalogueOfTill(): void {
  const till = useTill()
  const session = useTillState(({ place }) => place.session)
  const cashSessionId = useTillState(({ shift }) => shift.cashSessionId)
  const { rows, isUsingOfflineCatalog } = useCatalogueRows({
    branchId: session?.branch_id,
    tenantId: session?.customer_id,
    cashSessionId,
  })
  const { subscribe, readCart } = till.cart
  const customers = useMemo(
    () => ({ subscribe, isServing: () => readCart().lines.length > 0 }),
    [subscribe, readCart],
  )
  useCatalogueNews(session?.branch_id, customers)
  useEffect(
    () => till.change('place', { catalogue: rows, isUsingOfflineCatalog }),
    [till, rows, isUsingOfflineCatalog],
  )
  // While the cashier types his code, and not when he waits for the products.
  useEffect(() => void sortCatalogue(rows, readSortMode()), [rows])
}
