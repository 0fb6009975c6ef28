import type { AskCall } from '../runtime/define'
import type { Found } from './model'

/** A passage has to know this much of a question's weight. Below it, what is rare in the question was about something else. */
const ENOUGH = 0.55
/** What is longer is read in its article. */
const LONGEST_PASSAGE = 900
const MOST_PAGES = 2

export interface Passage {
  title: string
  text: string
  /** What else people call it. */
  words?: string
  link?: string
}

type Read = AskCall<unknown>['read']

const PORTALS: Partial<Record<string, string>> = { admin: 'global', branch: 'branch' }

export interface HelpQuestion {
  question: string
  portal?: string | null
  /** The menu, a line for each group: "Stock: Products, Stock Takes". */
  menu?: string | null
}

/** The passage of the help centre that answers a question, and the pages that it names. */
export async function findHelp(read: Read, { question, portal, menu }: HelpQuestion): Promise<Found> {
  if (isSmallTalk(question)) return { text: 'Ask me how something is done in Tillora.', source: null }
  const articles = await read<{ passages: Passage[] }>('select internal.help_passages($1) as passages', [
    PORTALS[portal ?? ''] ?? 'customer',
  ])
  const [passage] = await answering(read, question, articles[0]!.passages)
  const pages = await pagesFor(read, question, menu ?? '')
  if (!passage && !pages.length) return { text: NOTHING_FOUND, source: null }
  const lines = [
    ...(passage ? [shortened(passage)] : []),
    ...(pages.length ? [`Open ${pages.join(' or ')}.`] : []),
    ...(passage?.link ? [`From the Learning Academy: [${passage.title}](${passage.link})`] : []),
  ]
  return { text: lines.join('\n\n'), source: passage?.title ?? pages.join(', ').replaceAll('**', '') }
}

const NOTHING_FOUND =
  'I found nothing about that in the Learning Academy. Ask in other words, or send this conversation to our people with ' +
  '**Support Ticket** below: they answer by e-mail.'

/** Those of the passages that answer the question, the best first. */
export async function answering(read: Read, text: string, passages: readonly Passage[]): Promise<Passage[]> {
  // What stands around a question only explains it.
  const asked = text.match(/[^.?!\n]+\?/g)?.join(' ')
  const found = asked ? await search(read, asked, passages) : []
  return found.length ? found : search(read, text, passages)
}

/** They say nothing of what is asked: "Where do I see…", "Why cant I…". */
const FILLERS =
  /\b(please|help|tell|know|see|look|find|use|want|need|would|like|try|tried|get|much|happens?|works?|good|support|offer|possible|run|goes|(do|does|did|is|are|was|has|have|ca|wo)nt)\b/gi

async function search(read: Read, question: string, passages: readonly Passage[]): Promise<Passage[]> {
  const found = await read<{ passage: Passage }>(
    'select passage from internal.answering_passages($1, $2) where share >= $3 limit 2',
    [question.replace(FILLERS, ' '), JSON.stringify(passages), ENOUGH],
  )
  return found.map(({ passage }) => passage)
}

async function pagesFor(read: Read, question: string, menu: string): Promise<string[]> {
  const groupOf = new Map<string, string>()
  for (const line of menu.split('\n')) {
    const [, group = '', titles = ''] = /^([^:]*): (.*)$/.exec(line) ?? []
    for (const title of titles.split(', ')) if (title) groupOf.set(title, groupOf.get(title) ?? group)
  }
  const named = await read<{ title: string }>(
    'select title from internal.named_pages($1, $2) as title limit $3',
    [question, [...groupOf.keys()], MOST_PAGES],
  )
  return named.map(({ title }) => {
    const group = groupOf.get(title)
    return `**${title}**${group && group !== title ? ` (in the menu under ${group})` : ''}`
  })
}

/** Bold is the one mark-up that the conversation shows. */
function shortened({ text }: Passage): string {
  const plain = text
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/^#{1,3} (.*)$/gm, '**$1**')
    // A table is told as a list, without the heads of its columns.
    .replace(/^\|.*\|\n\|[\s:|-]+\|\n/gm, '')
    .replace(
      /^\| ?(.*?) ?\|$/gm,
      (_, row: string) =>
        `- ${row
          .trim()
          .split(/\s*\|\s*/)
          .join(': ')}`,
    )
    .replace(/^> /gm, '')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  if (plain.length <= LONGEST_PASSAGE) return plain
  const start = plain.slice(0, LONGEST_PASSAGE)
  return `${start.slice(0, Math.max(start.lastIndexOf('\n'), start.lastIndexOf('. ') + 1) || LONGEST_PASSAGE).trim()} …`
}

/** What somebody says who asks nothing. */
const SMALL_TALK =
  /^(hi|hello|hey|howzit|good (morning|afternoon|evening|day)|thanks?( you)?( very much)?|ok(ay)?|great|perfect|cool|bye)\W*$/i

export const isSmallTalk = (text: string): boolean => SMALL_TALK.test(text.trim())
