import { createTill, type PlaceSlice, type Till } from './till'

/** A till for tests: signed in at a branch, with nobody at it and nothing in its cart. */
export function testTill(place: Partial<PlaceSlice> = {}, goTo: Till['goTo'] = () => {}): Till {
  return createTill(
    {
      session: { terminal_id: 'terminal', terminal_code: 'T1', branch_id: 'branch', customer_id: 'company' },
      branchData: null,
      customerBranding: null,
      loyaltySettings: null,
      receiptTemplate: null,
      receiptPrinters: [],
      officeSettings: null,
      displayName: 'Corner Shop',
      shiftStart: new Date(2027, 0, 1),
      businessName: 'Corner Shop',
      logoUrl: null,
      vatRate: 15,
      isOnline: true,
      userId: null,
      permissions: {},
      catalogue: [],
      isUsingOfflineCatalog: false,
      ...place,
    },
    goTo,
  )
}

interface Shop {
  id: string
  branchId: string
  terminalId: string
}

/** The till of a company that stands in a backend. */
export const tillOf = ({ id, branchId, terminalId }: Shop, place: Partial<PlaceSlice> = {}): Till =>
  testTill({ session: { terminal_id: terminalId, branch_id: branchId, customer_id: id }, ...place })
