/*
 * Articles are written in a small Markdown of their own: line by line, without links or lists in lists, and with
 * ordinary HTML wherever the author likes. The fragment that comes out is neither clean nor well-formed; `articleHtml`
 * makes it safe to show.
 */

const CLASSES = {
  p: 'my-3 leading-relaxed',
  h1: 'mt-0 mb-3 font-semibold text-xl',
  h2: 'mt-8 mb-2 font-semibold text-lg',
  h3: 'mt-6 mb-1 font-semibold',
  img: 'my-4 w-full cursor-pointer rounded-lg border hover:opacity-90',
  blockquote: 'my-3 border-l-2 pl-4 text-muted-foreground italic',
  bullet: 'my-1 ml-5 list-disc leading-relaxed',
  number: 'my-1 ml-5 list-decimal leading-relaxed',
  code: 'rounded-sm bg-muted px-1 font-mono text-xs',
  th: 'border-b px-3 py-2 text-left font-semibold',
  td: 'border-hairline border-b px-3 py-2 align-top',
}

const P = `<p class="${CLASSES.p}">`

/** "1." begins a list anew; see `articleHtml.ts`. */
const numbered = (number: string) => (Number(number) === 1 ? ' data-first=""' : '')

type Rule = [pattern: RegExp, html: (...groups: string[]) => string]

/** Each rule sees what the ones before it have made. */
const RULES: Rule[] = [
  [/^### (.+)$/gm, (_, text) => `<h3 class="${CLASSES.h3}">${text}</h3>`],
  [/^## (.+)$/gm, (_, text) => `<h2 class="${CLASSES.h2}">${text}</h2>`],
  [/^# (.+)$/gm, (_, text) => `<h1 class="${CLASSES.h1}">${text}</h1>`],
  [
    /!\[([^\]]*)\]\(([^)]+)\)/g,
    (_, alt, source) => `<img src="${source}" alt="${alt}" loading="lazy" class="${CLASSES.img}">`,
  ],
  [/^> (.+)$/gm, (_, text) => `<blockquote class="${CLASSES.blockquote}">${text}</blockquote>`],
  [/^- (.+)$/gm, (_, text) => `<li class="${CLASSES.bullet}">${text}</li>`],
  [/^(\d+)\. (.+)$/gm, (_, number, text) => `<li class="${CLASSES.number}"${numbered(number!)}>${text}</li>`],
  [/\*\*(.+?)\*\*/g, (_, text) => `<strong>${text}</strong>`],
  [/`([^`]+)`/g, (_, text) => `<code class="${CLASSES.code}">${text}</code>`],
  [/✅/g, (tick) => `<span class="text-success">${tick}</span>`],
  [/❌/g, (cross) => `<span class="text-destructive">${cross}</span>`],
  [/\n\n/g, () => `</p>${P}`],
  [/\n/g, () => '<br>'],
]

export function renderAcademyMarkdown(content: string | null | undefined): string {
  // Texts that came as JSON have brought their line ends along as two characters.
  const lines = (content ?? '').replaceAll('\\n', '\n').split('\n')
  const html = RULES.reduce(
    (text, [pattern, make]) => text.replace(pattern, make),
    withTables(lines).join('\n'),
  )
  const opened = html.startsWith('<') ? html : P + html
  return opened.endsWith('>') ? opened : `${opened}</p>`
}

function withTables(lines: readonly string[]): string[] {
  const done: string[] = []
  let run: string[] = []
  const endRun = () => {
    done.push(...(run.length > 1 ? [renderAcademyTable(run)] : run))
    run = []
  }
  for (const line of lines) {
    const trimmed = line.trim()
    if (trimmed.startsWith('|') && trimmed.endsWith('|')) run.push(trimmed)
    else {
      endRun()
      done.push(line)
    }
  }
  endRun()
  return done
}

const SEPARATOR = /^\|[\s:|-]+\|$/

/** One line of HTML, so that no rule for lines finds anything in it. */
export function renderAcademyTable(lines: readonly string[]): string {
  const [header, ...rows] = lines
    .filter((line) => !SEPARATOR.test(line))
    .map((line) =>
      line
        .split('|')
        .slice(1, -1)
        .map((cell) => cell.trim()),
    )
  if (!header) return ''
  const row = (cells: readonly string[], tag: 'th' | 'td') =>
    cells.map((cell) => `<${tag} class="${CLASSES[tag]}">${cell}</${tag}>`).join('')
  const body = rows.map((cells) => `<tr class="hover:bg-muted">${row(cells, 'td')}</tr>`).join('')
  return `<div class="my-4 overflow-x-auto"><table class="w-full"><thead><tr class="bg-muted">${row(header, 'th')}</tr></thead><tbody>${body}</tbody></table></div>`
}
