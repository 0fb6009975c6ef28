/** The names in the device's local storage that begin so; none where it can't be read. */
export function storedKeys(prefix = ''): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at) ?? '')
    return keys.filter((key) => key.startsWith(prefix))
  } catch {
    return []
  }
}
