/** Scanners and people add blanks; a code is looked up by its exact text. */
export function normalizeBarcode(text: string | null | undefined): string {
  return (text ?? '').replace(/\s+/g, '')
}
