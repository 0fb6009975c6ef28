/** Beyond Latin-1, the letters that every PDF reader brings along have these. */
const UNKNOWN = /[^\n\x20-\x7e\xa0-\xff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/gu

const LOOKALIKES: Record<string, string> = {
  '\t': ' ',
  '\u2011': '-',
  '\u2212': '-',
  '\u202f': '\u00a0',
  '→': '>',
  '←': '<',
  '≤': '<=',
  '≥': '>=',
}

function lookalike(character: string): string {
  const plain = LOOKALIKES[character] ?? character.normalize('NFKD').replace(/[^\x20-\x7e]/g, '')
  return plain || (/\p{L}/u.test(character) ? '?' : '')
}

/**
 * A single letter that the PDF's font lacks turns into some other sign, a minus into a quote. Venda names lose their
 * marks instead.
 */
export const paperText = (text: string): string => text.normalize('NFC').replace(UNKNOWN, lookalike)
