/** Standard base64, also for texts with letters outside Latin-1, which `btoa` alone refuses. */
export function toBase64(content: string | Uint8Array): string {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
  let binary = ''
  for (const byte of bytes) binary += String.fromCharCode(byte)
  return btoa(binary)
}

/** Throws for a text that isn't base64. */
export function bytesFromBase64(base64: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
}

/** Throws for a text that isn't base64, or doesn't hold text. */
export function textFromBase64(base64: string): string {
  return new TextDecoder('utf-8', { fatal: true }).decode(bytesFromBase64(base64))
}
