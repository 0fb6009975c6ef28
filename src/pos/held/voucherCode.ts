/** What a kiosk's voucher says in its QR code. */
export interface ScannedVoucher {
  id: string
  code: string
  branchId: string
}

/** Null for any other code. With Caps Lock on, a scanner types all letters the other way round. */
export function readVoucherCode(text: string): ScannedVoucher | null {
  if (!isVoucherCode(text)) return null
  try {
    const { t, h: id, c: code, b: branchId } = JSON.parse(text.toLowerCase())
    return t === 'kv' && id && code && branchId ? { id, code: String(code).toUpperCase(), branchId } : null
  } catch {
    return null
  }
}

/** No product's code begins like this, and nothing that people type. */
export const isVoucherCode = (text: string) => text.trimStart().startsWith('{"')

/** Read off a guest's phone. Digits alone are a barcode, and some words look alike. */
const TYPED_CODE = /^(?=.*[a-z])[a-hj-np-z2-9]{8}$/i

export const mayBeVoucher = (text: string) => isVoucherCode(text) || TYPED_CODE.test(text.trim())
