/*
 * Renders a bar that sticks to the top of the page, with its links in a row on wide windows and in
 * a folding menu on narrower ones. Two pieces of state drive it: whether the page has been
 * scrolled, and whether the menu is open. Either one gives the bar its shadow and blur; the open
 * menu also stops the page behind it from scrolling and listens for Escape. Both lists of links
 * are drawn from the same constant, and both mark the current page.
 */
import { Menu, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { logoWhiteBlueUrl } from '@/core/site/brand'
import { SiteLink } from '@/core/site/SiteLink'
import { cn } from '@/ui/cn'
import { siteButton } from './siteButton'

/**
 * Drawn twice, in the bar and in the menu, so one entry here changes both. Labels are the React
 * keys and must be unique.
 */
const NAV_LINKS = [
  { label: 'Features', href: '/#features' },
  { label: 'Industries', href: '/#industries' },
  { label: 'How It Works', href: '/#how-it-works' },
  { label: 'Pricing', href: '/#pricing' },
  { label: 'Enterprise', href: '/enterprise' },
  { label: 'Contact', href: '/#contact' },
]

/** Below this the header belongs to the first screen. */
const SCROLLED_PX = 50

/**
 * Used by the bar's button, hidden on the narrowest screens, and by the menu's entry, shown only
 * there. Without signInFromMenu such a screen offers neither.
 */
const SIGN_IN = '/auth'

const LINK =
  'focus-ring rounded-sm text-muted-foreground hover:text-foreground aria-[current=page]:text-foreground'

/**
 * Starts as false, on the server as well, since the window can be read only once the effect runs.
 * The comparison is strict: at 50 pixels the answer is still false, at 51 it is true.
 */
function useScrolled(): boolean {
  const [scrolled, setScrolled] = useState(false)
  useEffect(() => {
    const look = () => setScrolled(window.scrollY > SCROLLED_PX)
    // The address may lead straight to a section.
    look()
    // Passive promises the browser that the listener won't cancel the scroll, so scrolling needn't
    // wait for it.
    window.addEventListener('scroll', look, { passive: true })
    return () => window.removeEventListener('scroll', look)
  }, [])
  return scrolled
}

/**
 * The cleanup runs when the flag turns false and also on unmount, so leaving the page with the
 * menu open doesn't leave the next one unable to scroll.
 */
function useStillPage(still: boolean): void {
  useEffect(() => {
    if (!still) return
    document.body.style.overflow = 'hidden'
    return () => {
      // Clearing the inline style hands the decision back to the stylesheet.
      document.body.style.overflow = ''
    }
  }, [still])
}

/**
 * The current address must equal a link's href to the letter: "/enterprise" marks Enterprise,
 * while "/enterprise/" marks nothing.
 */
interface SiteHeaderProps {
  /** The address of the page, where one of the links leads to it. */
  current?: string
  /** On phones, where the bar itself has no room for it. */
  signInFromMenu?: boolean
  /** What the bar asks the visitor to do. */
  children: ReactNode
}

/** The bar at the top of the pages that present the system. */
export function SiteHeader({ current, signInFromMenu, children }: SiteHeaderProps) {
  const scrolled = useScrolled()
  const [menuOpen, setMenuOpen] = useState(false)
  useStillPage(menuOpen)
  const toggle = useRef<HTMLButtonElement>(null)
  // Passed to the logo and to the menu's links: one that leads to a section of the same page can
  // leave this header mounted, and the menu would stay open over the target.
  const close = () => setMenuOpen(false)

  useEffect(() => {
    // Listens only while the menu is open, so Escape is left alone otherwise.
    if (!menuOpen) return
    const leave = ({ key }: KeyboardEvent) => {
      if (key !== 'Escape') return
      setMenuOpen(false)
      // Focus may be on a link inside the menu, which turns inert as it closes; the button gives
      // it a place to go. The button is rendered whatever the state, so the ref is set by the time
      // a key arrives.
      toggle.current!.focus()
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [menuOpen])

  // The folded menu stays in the document at zero height so that it can slide. Height alone would
  // leave its links reachable by keyboard, which is why it is inert as well. The toggle refers to
  // it by a fixed id, so a page can hold only one such header.
  return (
    <header
      data-theme="navy"
      className={cn(
        'sticky top-0 z-40 bg-background px-4 text-foreground sm:px-6 transition-[background-color,box-shadow] duration-300 motion-reduce:transition-none',
        (scrolled || menuOpen) && 'bg-background/98 shadow-lg backdrop-blur-md',
      )}
    >
      <div className="mx-auto flex min-h-16 max-w-7xl flex-wrap items-center justify-between gap-2 py-2">
        <SiteLink href="/" onClick={close} className="focus-ring max-w-40 grow basis-20 rounded-sm">
          <img
            src={logoWhiteBlueUrl}
            alt="Tillora"
            width={157}
            height={40}
            className="h-[32px] w-full object-contain object-left sm:h-[40px]"
          />
        </SiteLink>
        <nav aria-label="Sections" className="flex gap-7 text-sm max-lg:hidden">
          {NAV_LINKS.map(({ label, href }) => (
            <SiteLink
              key={label}
              href={href}
              aria-current={href === current ? 'page' : undefined}
              className={LINK}
            >
              {label}
            </SiteLink>
          ))}
        </nav>
        <div className="flex flex-wrap items-center justify-end gap-2">
          <SiteLink href={SIGN_IN} className={siteButton('ghost', 'small', 'max-sm:hidden')}>
            Sign In
          </SiteLink>
          {children}
          <button
            ref={toggle}
            type="button"
            aria-label={menuOpen ? 'Close menu' : 'Open menu'}
            aria-expanded={menuOpen}
            aria-controls="site-menu"
            onClick={() => setMenuOpen(!menuOpen)}
            className="touch-area focus-ring grid size-[40px] shrink-0 place-items-center rounded-md hover:bg-foreground/10 lg:hidden"
          >
            {menuOpen ? <X aria-hidden className="size-6" /> : <Menu aria-hidden className="size-6" />}
          </button>
        </div>
      </div>
      <nav
        id="site-menu"
        aria-label="Menu"
        inert={!menuOpen}
        className={cn(
          'overflow-hidden transition-[max-height] duration-300 ease-out motion-reduce:transition-none lg:hidden',
          menuOpen ? 'max-h-[80vh] overflow-y-auto' : 'max-h-0',
        )}
      >
        <ul className="grid gap-1 border-foreground/10 border-t py-3">
          {NAV_LINKS.map(({ label, href }) => (
            <li key={label}>
              <SiteLink
                href={href}
                aria-current={href === current ? 'page' : undefined}
                onClick={close}
                className={cn(LINK, 'block py-3')}
              >
                {label}
              </SiteLink>
            </li>
          ))}
          {signInFromMenu && (
            <li className="sm:hidden">
              <SiteLink href={SIGN_IN} onClick={close} className={cn(LINK, 'block py-3')}>
                Sign In
              </SiteLink>
            </li>
          )}
        </ul>
      </nav>
    </header>
  )
}
