import { type ComponentProps, createContext, type MouseEvent, use } from 'react'

/** Visitors' pages stand by themselves too, without the application and its router: there a link opens a page anew. */
export const SiteNavigation = createContext((path: string): void => window.location.assign(path))

const isPlainClick = ({ button, metaKey, ctrlKey, shiftKey, altKey }: MouseEvent) =>
  button === 0 && !metaKey && !ctrlKey && !shiftKey && !altKey

/** A link to one of our pages, or by `/#id` to a section of the first one. */
export function SiteLink({ href, onClick, ...props }: ComponentProps<'a'> & { href: string }) {
  const navigate = use(SiteNavigation)

  function follow(event: MouseEvent<HTMLAnchorElement>) {
    onClick?.(event)
    const [path, section] = href.split('#')
    // The browser itself scrolls to what stands on this page. On terminals the page is named behind the #.
    const { pathname, hash } = window.location
    const isHere = section !== undefined && path === pathname && !hash.startsWith('#/')
    if (event.defaultPrevented || isHere || !isPlainClick(event)) return
    event.preventDefault()
    navigate(href)
  }
  return <a href={href} onClick={follow} {...props} />
}
