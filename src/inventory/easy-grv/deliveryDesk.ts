import { callServerFunction } from '@/core/serverFunctions'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionFields, type ActionName, askAtTill, askForBranch } from '@/device/terminalProxy'
import { toBase64 } from '@/shared/base64'
import type { SupplierSource } from '@/suppliers/suppliers'

/** Where a delivery is captured, and by whom. In the office the person who is signed in asks. */
export interface DeliveryDesk {
  branchId: string
  /** At a till: who has entered his code. */
  staffId: string | null
}

type DeskAction = Extract<
  ActionName,
  | 'create_supplier'
  | 'find_goods'
  | 'find_same_delivery'
  | 'match_goods'
  | 'read_goods_draft'
  | 'read_goods_in'
  | 'receive_goods'
  | 'save_goods_in'
>

/** Somebody waits, but a delivery of 300 lines takes its time. */
const WAIT_MS = 30_000

export const askAtDesk = <Name extends DeskAction>(
  { branchId, staffId }: DeliveryDesk,
  action: Name,
  fields: Omit<ActionFields<Name>, 'staffId'>,
) => {
  // The compiler can't add up the fields of an action that it doesn't know yet.
  const request = { ...fields, staffId } as never
  return staffId
    ? askAtTill(action, branchId, request, { timeoutMs: WAIT_MS })
    : askForBranch(action, branchId, null, request, { timeoutMs: WAIT_MS })
}

export const goodsInQuery = (desk: DeliveryDesk) => ({
  queryKey: ['fin_suppliers', 'goods-in', desk.branchId, desk.staffId],
  queryFn: () => askAtDesk(desk, 'read_goods_in', {}),
})

export const suppliersAtDesk = (desk: DeliveryDesk): SupplierSource => ({
  queryKey: ['fin_suppliers', 'goods-in', desk.branchId, desk.staffId, 'list'],
  read: async () => (await askAtDesk(desk, 'read_goods_in', {})).suppliers,
  create: async ({ id, values }) =>
    (await askAtDesk(desk, 'create_supplier', { supplier: { id, ...values } })).supplier,
})

export async function readDeliveryNote({ branchId, staffId }: DeliveryDesk, photo: File) {
  const terminalAuth = staffId ? getTerminalAuth({ branchId, evenIfRefused: true }) : null
  return callServerFunction('ocr-grv', {
    imageBase64: toBase64(new Uint8Array(await photo.arrayBuffer())),
    mimeType: photo.type,
    branchId,
    terminalAuth,
    staffId,
  })
}
