import { Link } from 'react-router'

const MARKED = /\*\*(.+?)\*\*|\[([^\]\n]+)\]\((\/dashboard\?[\w=&.%-]+)\)/g

interface InlineBoldTextProps {
  text: string
  /** Where a page of this name is, if the reader can open it. */
  pathOf: (title: string) => string | undefined
  onFollow: () => void
}

/** Text in which only two things are marked: **bold**, which leads to the page it names, and links into the back office. */
export function InlineBoldText({ text, pathOf, onFollow }: InlineBoldTextProps) {
  const parts = []
  let end = 0
  for (const found of text.matchAll(MARKED)) {
    const [whole, bold, title = bold, path = bold && pathOf(bold)] = found
    parts.push(text.slice(end, found.index))
    end = found.index + whole.length
    const words = bold ? <strong key={end}>{bold}</strong> : title
    parts.push(
      path ? (
        <Link key={end} to={path} className="underline underline-offset-4" onClick={onFollow}>
          {words}
        </Link>
      ) : (
        words
      ),
    )
  }
  return (
    <span className="whitespace-pre-wrap wrap-anywhere">
      {parts}
      {text.slice(end)}
    </span>
  )
}
