export function downloadFile(name: string, content: Blob | string, type = 'text/plain;charset=utf-8'): void {
  const blob = typeof content === 'string' ? new Blob([content], { type }) : content
  const address = URL.createObjectURL(blob)
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
  // Some browsers read the address only after the click has returned.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

export function downloadCsv(name: string, csv: Blob | string): void {
  downloadFile(name, csv, 'text/csv;charset=utf-8')
}

/** What a stored file's name may end in: the storage refuses most signs and all letters with accents. */
export const extensionOf = (fileName: string, otherwise: string): string =>
  fileName.split('.').at(-1)!.replace(/\W/g, '') || otherwise

/** False when the browser refuses, so that the caller can show the text for copying by hand. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}
