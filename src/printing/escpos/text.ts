/** Phones and word processors write these by themselves, and printers don't know them. */
const PLAIN_PUNCTUATION: Record<string, string> = {
  '‘': "'",
  '’': "'",
  '‚': ',',
  '“': '"',
  '”': '"',
  '„': '"',
  '‐': '-',
  '‑': '-',
  '–': '-',
  '—': '-',
  '−': '-',
  '•': '*',
}

const withPlainPunctuation = (text: string) =>
  text.replace(/[‘’‚“”„‐‑–—−•]/g, (character) => PLAIN_PUNCTUATION[character]!)

/** "Café Zoë" becomes "Cafe Zoe"; what has no plain letter behind it disappears. */
export function foldToPrintableAscii(text: string | null | undefined): string {
  return withPlainPunctuation(text ?? '')
    .normalize('NFKD')
    .replace(/[^\x20-\x7e\n\r\t]/g, '')
}

/**
 * The one way in which a text enters a stream of printer commands. Accents stay; what printers don't know is
 * folded, and nothing can act as a command.
 */
export function printerText(text: unknown): string {
  return withPlainPunctuation(String(text ?? ''))
    .normalize('NFC')
    .replace(/\r\n?/g, '\n')
    .replace(/\t/g, ' ')
    .replace(/[^\x20-\x7e\n\xa0-\xac\xae-\xff]/g, (character) =>
      foldToPrintableAscii(character > '\xff' ? character : ''),
    )
}
