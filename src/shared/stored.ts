/** The names in the device's local storage that begin so; none where it can't be read. */
export function storedKeys(prefix = ''): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at) ?? '')
    return keys.filter((key) => key.startsWith(prefix))
  } catch {
    return []
  }
}

/** What the device's local storage has under the name; the other value where that is nothing, or can't be read. */
export function storedJson<Value>(key: string, otherwise: Value): Value {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? otherwise
  } catch {
    return otherwise
  }
}

export function storedList<Entry>(key: string): Entry[] {
  const list = storedJson<unknown>(key, null)
  return Array.isArray(list) ? list : []
}
