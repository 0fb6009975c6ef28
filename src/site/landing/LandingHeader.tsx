/*
 * Draws a sticky header with two forms of the same links: a row on wide screens, and a folding
 * menu below that width. Two hooks tie it to the window and the body: one tells whether the page
 * has been scrolled, the other stops it from scrolling while the menu is open. The open state
 * decides the menu's height, its `inert` mark, the button's label and the header's shade, so these
 * can't disagree.
 */
import { Menu, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '@/ui/cn'
import { logoWhiteBlueUrl } from '../brand'
import { SiteLink } from '../SiteLink'
import { siteButton } from '../siteButton'
import { HOME_NAV_LINKS } from './homeNavLinks'

/** Below this the header belongs to the first screen. */
const SCROLLED_PX = 50

const SIGN_IN = '/auth'
const SIGN_UP = '/auth?mode=signup'

const LINK = 'focus-ring rounded-sm text-foreground/85 hover:text-foreground'

/**
 * Exactly 50 pixels still counts as not scrolled, 51 does. The state is a boolean, so scrolling on
 * past the limit doesn't draw the header again at each event.
 */
function useScrolled(): boolean {
  const [scrolled, setScrolled] = useState(false)
  useEffect(() => {
    const look = () => setScrolled(window.scrollY > SCROLLED_PX)
    // The address may lead straight to a section.
    look()
    // A passive listener promises not to cancel the scrolling, so the browser needn't wait for it.
    window.addEventListener('scroll', look, { passive: true })
    return () => window.removeEventListener('scroll', look)
  }, [])
  return scrolled
}

/**
 * The cleanup runs both when `still` turns false and when the header is taken away, so leaving the
 * page with the menu open doesn't leave the next one locked.
 */
function useStillPage(still: boolean): void {
  useEffect(() => {
    if (!still) return
    document.body.style.overflow = 'hidden'
    return () => {
      // Empties the inline style, so that the stylesheets decide again.
      document.body.style.overflow = ''
    }
  }, [still])
}

export function LandingHeader() {
  const scrolled = useScrolled()
  const [menuOpen, setMenuOpen] = useState(false)
  useStillPage(menuOpen)
  // A jump to a section leaves this header in place, so the links in the menu have to close it
  // themselves. Otherwise it would stay open over the section, with the page still locked.
  const close = () => setMenuOpen(false)

  return (
    <header
      data-theme="navy"
      className={cn(
        'sticky top-0 z-40 bg-background px-4 text-foreground sm:px-6 transition-[background-color,box-shadow] duration-300 motion-reduce:transition-none',
        (scrolled || menuOpen) && 'bg-background/98 shadow-lg backdrop-blur-md',
      )}
    >
      <div className="mx-auto flex min-h-16 max-w-7xl flex-wrap items-center justify-between gap-2">
        <SiteLink href="/" onClick={close} className="focus-ring min-w-0 shrink-0 rounded-sm">
          <img
            src={logoWhiteBlueUrl}
            alt="Tillora"
            width={157}
            height={40}
            className="h-[32px] w-auto max-w-full object-contain sm:h-[40px]"
          />
        </SiteLink>
        <nav aria-label="Sections" className="flex gap-7 text-sm max-lg:hidden">
          {HOME_NAV_LINKS.map(({ label, target, isRoute }) => (
            <NavLink key={label} target={target} isRoute={isRoute} className={LINK}>
              {label}
            </NavLink>
          ))}
        </nav>
        <div className="flex items-center gap-2">
          <SiteLink href={SIGN_IN} className={siteButton('ghost', 'small', 'max-sm:hidden')}>
            Sign In
          </SiteLink>
          <SiteLink href={SIGN_UP} className={siteButton('filled', 'small')}>
            Get Started
          </SiteLink>
          <button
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
          {HOME_NAV_LINKS.map(({ label, target, isRoute }) => (
            <li key={label}>
              <NavLink target={target} isRoute={isRoute} onClick={close} className={cn(LINK, 'block py-3')}>
                {label}
              </NavLink>
            </li>
          ))}
          <li className="sm:hidden">
            <SiteLink href={SIGN_IN} onClick={close} className={cn(LINK, 'block py-3')}>
              Sign In
            </SiteLink>
          </li>
        </ul>
      </nav>
    </header>
  )
}

interface NavLinkProps {
  target: string
  /**
   * Set for an address of its own, such as `/enterprise`. Without it the target is a section of
   * the page, such as `#pricing`.
   */
  isRoute?: boolean
  className: string
  onClick?: () => void
  children: string
}

/**
 * A section gets a plain anchor, which leaves the jump to the browser. Only a route goes through
 * the site's own link.
 */
function NavLink({ target, isRoute, ...props }: NavLinkProps) {
  return isRoute ? <SiteLink href={target} {...props} /> : <a href={target} {...props} />
}
