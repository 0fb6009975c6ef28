/**
 * One text for one content, whatever order its keys were written in. A member without a value keeps its key and
 * gets a word that no JSON value can be, so that "absent" and null have different fingerprints.
 */
export function stableStringify(value: unknown): string {
  if (value === undefined) return 'undefined'
  // Dates and the like decide their own form, as in JSON.stringify.
  const plain =
    typeof (value as { toJSON?: unknown } | null)?.toJSON === 'function'
      ? JSON.parse(JSON.stringify(value))
      : value
  if (plain === null || typeof plain !== 'object') return JSON.stringify(plain) ?? 'undefined'
  if (Array.isArray(plain)) return `[${plain.map(stableStringify).join(',')}]`
  const members = Object.keys(plain)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${stableStringify((plain as Record<string, unknown>)[key])}`)
  return `{${members.join(',')}}`
}

export async function sha256Hex(content: string | BufferSource): Promise<string> {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
  const digest = await crypto.subtle.digest('SHA-256', bytes)
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
