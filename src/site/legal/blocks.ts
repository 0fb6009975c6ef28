export type Block =
  | { kind: 'heading'; level: 2 | 3; text: string; id?: string }
  | { kind: 'paragraph' | 'note'; text: string }
  | { kind: 'list'; numbered: boolean; items: { text: string; items: string[] }[] }
  | { kind: 'box'; lines: string[] }
  | { kind: 'rule' }

const HEADING = /^(##|###) (.+?)(?: \{#([\w-]+)\})?$/

/**
 * The little of Markdown that legal texts need, so that a phone loads no library for it. Beyond Markdown: "~ " begins what
 * is set smaller, and what stands in [brackets] is still to be filled in. Numbered headings can be linked to, as #sec-12.
 */
export const blocksOf = (text: string): Block[] =>
  text
    .trim()
    .split(/\n{2,}/)
    .map(blockOf)

function blockOf(text: string): Block {
  const heading = HEADING.exec(text)
  if (heading) {
    const [, marks, title, id] = heading
    const number = /^(\d+)\. /.exec(title!)?.[1]
    return {
      kind: 'heading',
      level: marks === '##' ? 2 : 3,
      text: title!,
      id: id ?? (number && `sec-${number}`),
    }
  }
  if (text === '---') return { kind: 'rule' }
  if (text.startsWith('~ ')) return { kind: 'note', text: text.slice(2) }
  if (text.startsWith('> ')) return { kind: 'box', lines: text.split('\n').map((line) => line.slice(2)) }
  if (/^(- |1\. )/.test(text)) return listOf(text)
  return { kind: 'paragraph', text }
}

function listOf(text: string): Block {
  const items: { text: string; items: string[] }[] = []
  for (const line of text.split('\n')) {
    if (line.startsWith('  - ')) items.at(-1)!.items.push(line.slice(4))
    else items.push({ text: line.replace(/^(- |\d+\. )/, ''), items: [] })
  }
  return { kind: 'list', numbered: text.startsWith('1. '), items }
}
