/**
 * A launch link carries a till's password, a recovery link its tokens, that of a customer display its code. Whoever has a
 * voucher's link has its money, and with the one to a count he changes stock: none may reach a log or a disk.
 */
const SECRET_VALUES =
  /([?&#](?:tu|tp|pin|pair|token|token_hash|code|access_token|refresh_token)=)[^&#\s]*|(\/(?:join\/v|count)\/)[^?#\s]*/gi

/** Cuts what is secret from an address, or from any text that may hold addresses. */
export function safeAddress(text: string): string {
  return text.replace(SECRET_VALUES, '$1$2')
}
