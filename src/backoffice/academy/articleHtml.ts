import DOMPurify from 'dompurify'
import { cn } from '@/ui/cn'
import { renderAcademyMarkdown } from './markdown'

/** An article's body as it may stand on the page: without scripts, frames, forms and styles of its own. */
export const articleHtml = (content: string | null): string =>
  DOMPurify.sanitize(renderAcademyMarkdown(content), {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['style', 'iframe', 'object', 'embed', 'form', 'input', 'script'],
    FORBID_ATTR: ['style', 'onerror', 'onload', 'onclick'],
  })

/** What the element around it adds. */
export const ARTICLE_LOOK = cn(
  'wrap-anywhere leading-relaxed *:first:mt-0',
  // Every line end became a break, also those behind a block, which ends its line by itself.
  '[&_:is(h1,h2,h3,li,blockquote,div,p)+br]:hidden [&_p:empty]:hidden',
  // Steps have no list around them that would count them. A picture or a remark between two steps doesn't end the list.
  '[&_.list-disc]:[counter-increment:list-item_0] [&_[data-first]]:[counter-set:list-item_1]',
)
