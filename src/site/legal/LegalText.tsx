/*
 * Turns the text of a legal document into React elements. The company's details are put in first,
 * since they bring marks of their own, such as a mailto link; then blocksOf cuts the text into
 * blocks, and LegalBlock draws each by its kind. Within a block, runs finds bold, italic, links
 * and gaps, and calls itself through runOf for what is nested in them. LegalLine skips the blocks
 * and goes straight to runs.
 */
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { type Block, blocksOf } from './blocks'
import { withCompany } from './company'

/** A whole document. */
export function LegalText({ text }: { text: string }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: the text never changes
  return blocksOf(withCompany(text)).map((block, i) => <LegalBlock key={i} {...block} />)
}

/** A line that names the company, outside a document. */
export const LegalLine = ({ children }: { children: string }) => runs(withCompany(children))

/**
 * A new kind in Block needs a case here. Lines and list items serve as React keys, so within one
 * box or one list no two may be the same.
 */
function LegalBlock(block: Block) {
  switch (block.kind) {
    case 'heading':
      return <LegalHeading {...block} />
    case 'paragraph':
      return <p className="my-3">{runs(block.text)}</p>
    case 'note':
      return (
        <p className={cn('my-4 text-muted-foreground text-sm', isCapitals(block.text) && 'tracking-wider')}>
          {runs(block.text)}
        </p>
      )
    case 'rule':
      return <hr className="my-8" />
    case 'box':
      return (
        <address className="my-4 rounded-md bg-muted p-4 text-muted-foreground text-sm not-italic">
          {block.lines.map((line, i) => (
            <p key={line} className={cn(i === 0 && 'font-medium text-base text-foreground')}>
              {runs(line)}
            </p>
          ))}
        </address>
      )
    case 'list': {
      const List = block.numbered ? 'ol' : 'ul'
      return (
        <List className={cn('my-3 space-y-1.5 pl-6', block.numbered ? 'list-decimal' : 'list-disc')}>
          {block.items.map(({ text, items }) => (
            <li key={text}>
              {runs(text)}
              {items.length > 0 && (
                <ul className="list-[circle] pl-6">
                  {items.map((item) => (
                    <li key={item}>{runs(item)}</li>
                  ))}
                </ul>
              )}
            </li>
          ))}
        </List>
      )
    }
  }
}

/**
 * The text is set without runs, so marks such as ** would show in a heading.
 */
function LegalHeading({ level, text, id }: Extract<Block, { kind: 'heading' }>) {
  // A section that was put in between later, such as "10A.", changes what stands before it.
  const isInserted = /^\d+[A-Z]\./.test(text)
  // "10A. Title" matches and is coloured, "10. Title" isn't. As blocksOf derives an id from plain
  // numbers alone, an inserted section can be linked to only if its text spells out an id.
  const look = cn('scroll-mt-10 font-semibold', isInserted && 'text-warning')
  return level === 2 ? (
    <h2 id={id} className={cn('mt-10 mb-3 text-xl leading-7', look)}>
      {text}
    </h2>
  ) : (
    <h3 id={id} className={cn('mt-7 mb-2 text-base', look)}>
      {text}
    </h3>
  )
}

/**
 * A single lower-case letter is enough to make this false; digits and signs don't count against
 * it.
 */
const isCapitals = (text: string) => text === text.toUpperCase()

/**
 * Matches "5.1. " but neither "5. " nor "5.1.2. ".
 */
const SUB_CLAUSE = /^\d+\.\d+\. /

/**
 * Bold has to be tried before italic, which would otherwise take "**a*" out of "**a**". The part
 * in round brackets is optional: without it, [label] is a gap to be filled in. An address can hold
 * neither a space nor a closing bracket.
 */
const RUN = /\*\*(.+?)\*\*|\*(.+?)\*|\[([^\]]+)\](?:\(([^)\s]+)( "same tab")?\))?/g

/**
 * Returns the plain text between the marks and the elements for them, in order: "see
 * [Terms](/terms)." gives "see ", a link and ".".
 */
function runs(text: string): ReactNode[] {
  const number = SUB_CLAUSE.exec(text)?.[0]
  // The number is cut off before the rest is read, so this goes one level deeper and then finds
  // none: "5.1. At least" gives a bold "5.1. " and "At least".
  if (number) return [<b key="number">{number}</b>, ...runs(text.slice(number.length))]

  const nodes: ReactNode[] = []
  let end = 0
  // matchAll works on a copy of RUN, so the nested calls of runs don't disturb the position of
  // this loop.
  for (const found of text.matchAll(RUN)) {
    nodes.push(text.slice(end, found.index), runOf(found))
    end = found.index + found[0].length
  }
  return [...nodes, text.slice(end)]
}

/**
 * Takes the groups of RUN by their position, so a new group there shifts the numbers here. The
 * offset of the match is the key, which no two matches in the same text share.
 */
function runOf({ index, 1: bold, 2: italic, 3: label, 4: href, 5: sameTab }: RegExpExecArray): ReactNode {
  if (bold) return <b key={index}>{runs(bold)}</b>
  if (italic) return <i key={index}>{runs(italic)}</i>
  // A gap keeps its brackets, and its label may hold marks: [**12** months] shows as [12 months]
  // with a bold 12. The label of a link, in contrast, is shown as it stands.
  if (!href) {
    return (
      <mark key={index} className="rounded-sm bg-warning/15 px-0.5 text-inherit">
        [{runs(label!)}]
      </mark>
    )
  }
  const look = 'focus-ring rounded-sm text-primary underline underline-offset-4 wrap-anywhere'
  // Addresses within the application go through the router, which changes the page without loading
  // it anew.
  if (href.startsWith('/')) {
    return (
      <Link key={index} to={href} className={look}>
        {label}
      </Link>
    )
  }
  // Addresses with mailto: or # stay in the same tab too, as they don't begin with https:.
  const isOutside = href.startsWith('https:') && !sameTab
  return (
    <a key={index} href={href} className={look} {...(isOutside && { target: '_blank', rel: 'noreferrer' })}>
      {label}
    </a>
  )
}
