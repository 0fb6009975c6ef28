import type { ComponentProps } from 'react'

/** The chat with sales opens beside the page. Without a number for it the link leads to our own form, on the page. */
export function OutsideLink({ href, ...props }: ComponentProps<'a'> & { href: string }) {
  const isOurs = href.startsWith('/')
  return <a href={href} {...(!isOurs && { target: '_blank', rel: 'noopener noreferrer' })} {...props} />
}
