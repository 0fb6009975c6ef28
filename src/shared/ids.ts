/**
 * Ids that a device makes before its first attempt to write, and keeps until the operation is settled: a repeat
 * is then recognised instead of doubled.
 */
export function newId(): string {
  return crypto.randomUUID()
}

const BASE_36 = '0123456789abcdefghijklmnopqrstuvwxyz'

export function randomText(length: number): string {
  // 252 is the largest multiple of 36 in a byte: larger values would favour the first letters.
  let text = ''
  while (text.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length * 2))) {
      if (byte < 252 && text.length < length) text += BASE_36[byte % 36]
    }
  }
  return text
}

/** A readable id of one operation: `payout_lx2k9f3a_7h2kq0`. */
export function clientOperationId(prefix: string): string {
  return `${prefix}_${Date.now().toString(36)}_${randomText(6)}`
}

/** The number of a document that numbers itself, such as `GRV-LX2K9F3A`. */
export function timeDocumentNumber(prefix: string): string {
  return `${prefix}-${Date.now().toString(36).toUpperCase()}`
}
