/** Scanners and people add blanks; a code is looked up by its exact text. */
export function normalizeBarcode(text: string | null | undefined): string {
  return (text ?? '').replace(/\s+/g, '')
}

/** The check digit that ends EAN-8, UPC-A and EAN-13 codes, for the digits before it. */
export function barcodeCheckDigit(digits: string): number {
  const sum = [...digits]
    .reverse()
    .reduce((total, digit, position) => total + Number(digit) * (position % 2 === 0 ? 3 : 1), 0)
  return (10 - (sum % 10)) % 10
}

export function isRetailBarcode(code: string): boolean {
  return /^(\d{8}|\d{12}|\d{13})$/.test(code) && barcodeCheckDigit(code.slice(0, -1)) === Number(code.at(-1))
}
