/** Customers read codes out to a cashier: no letter among them looks like a digit. */
const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** Names an order that is to be paid at the counter. */
export function generateKioskVoucherCode(): string {
  // 32 goes into 256 without a rest, so each letter is as likely as the others.
  return Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => ALPHABET[byte % 32]).join('')
}
