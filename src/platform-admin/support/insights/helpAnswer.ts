const PENDING = '(streaming...)'

/** An answer in one line: its marks and addresses are for the conversation. */
export function answerLine(answer: string | null): string {
  if (answer === PENDING) return '⏳ Pending...'
  return (answer ?? '').replace(/\[([^\]]*)\]\([^)]*\)/g, '$1').replaceAll('**', '') || '—'
}
