/*
 * Shows the notes of a release, written in Markdown with GitHub's additions such as tables, inside
 * one styled wrapper.
 */
import Markdown from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { cn } from '@/ui/cn'

/**
 * The elements that Markdown makes carry no classes of their own, so the wrapper styles them by
 * descendant selectors. Wide tables and code blocks scroll within themselves instead of stretching
 * the page.
 */
const LOOK = cn(
  'grid gap-3 leading-relaxed wrap-anywhere [&_:is(h1,h2,h3,h4)]:mt-2 [&_:is(h1,h2,h3,h4)]:font-semibold',
  '[&_ul]:list-disc [&_ol]:list-decimal [&_:is(ul,ol)]:grid [&_:is(ul,ol)]:gap-1 [&_:is(ul,ol)]:pl-5',
  // Lists are often written with dots of one's own, which Markdown takes for one long line.
  '[&_:is(p,li)]:whitespace-pre-line',
  '[&_a]:text-primary [&_a]:underline [&_a]:underline-offset-4',
  '[&_code]:rounded-sm [&_code]:bg-muted [&_code]:px-1 [&_pre]:overflow-x-auto [&_pre]:bg-muted [&_pre]:p-3',
  '[&_blockquote]:border-l-2 [&_blockquote]:pl-3 [&_img]:max-w-full',
  '[&_table]:block [&_table]:overflow-x-auto [&_:is(th,td)]:border-hairline [&_:is(th,td)]:border-b [&_:is(th,td)]:py-1 [&_:is(th,td)]:pr-4 [&_th]:text-left',
)

export default function ReleaseNotes({ text }: { text: string }) {
  return (
    <div className={LOOK}>
      <Markdown remarkPlugins={[remarkGfm]}>{text}</Markdown>
    </div>
  )
}
