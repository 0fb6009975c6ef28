/*
 * Renders the footer of the public pages from two sources: the link columns written out here and
 * the operator's details, which come from another module. The columns are mapped to one labelled
 * navigation block each, between the logo with its tagline and the contact block. Phone and email
 * pass through a small helper that makes a link only where there is an address to link to. Nothing
 * here holds state, so the output follows from those constants alone.
 */
import { Phone } from 'lucide-react'
import type { ReactNode } from 'react'
import { logoWhiteBlueUrl } from '@/core/site/brand'
import { SiteLink } from '@/core/site/SiteLink'
import { OPERATOR_DETAILS } from './operator'

/**
 * Headings serve as React keys and as the accessible names of the navigation blocks, so they must
 * differ from one another; labels must differ within their column. The wide layout has five
 * tracks: logo, these three columns, contact. A fourth column would wrap onto a new row unless the
 * grid class changes too.
 */
const COLUMNS = [
  {
    heading: 'Pages',
    links: [
      { label: 'Features', href: '/#features' },
      { label: 'Pricing', href: '/#pricing' },
      { label: 'Contact', href: '/#contact' },
      { label: 'Sign Up', href: '/auth?mode=signup' },
    ],
  },
  {
    heading: 'Quick Links',
    links: [
      { label: 'Customer Portal', href: '/auth' },
      { label: 'Request A Demo', href: '/#contact' },
      { label: 'FAQ', href: '/#faq' },
    ],
  },
  {
    heading: 'Legal',
    links: [
      { label: 'Legal Hub', href: '/legal' },
      { label: 'Customer Terms', href: '/legal/customer-terms' },
      { label: 'Privacy Policy', href: '/legal/privacy-policy' },
      { label: 'Security Practices', href: '/legal/security-practices' },
      { label: 'Acceptable Use', href: '/legal/acceptable-use-policy' },
    ],
  },
]

const HEADING = 'mb-3 font-semibold text-primary text-sm'
/**
 * Shared by the column links and the contact links, so that both get the same focus ring and touch
 * area.
 */
const LINK = 'touch-area focus-ring rounded-sm hover:text-foreground'

/** Closes every page of the public site. */
export function MarketingFooter() {
  const { tagline, phone, phoneLink, address, email, emailLink, copyright } = OPERATOR_DETAILS
  return (
    <footer data-theme="navy" className="border-foreground/10 border-t bg-background px-4 py-12 sm:px-6">
      <div className="mx-auto grid max-w-7xl gap-10 md:grid-cols-5 md:gap-6">
        <div>
          <img src={logoWhiteBlueUrl} alt="Tillora" width={157} height={40} className="h-10 w-auto" />
          <p className="mt-3 text-muted-foreground text-sm italic">{tagline}</p>
        </div>
        {COLUMNS.map(({ heading, links }) => (
          <nav key={heading} aria-label={heading}>
            <h2 className={HEADING}>{heading}</h2>
            <ul className="grid justify-items-start gap-2.5 text-muted-foreground text-sm">
              {links.map(({ label, href }) => (
                <li key={label}>
                  <SiteLink href={href} className={LINK}>
                    {label}
                  </SiteLink>
                </li>
              ))}
            </ul>
          </nav>
        ))}
        <div className="grid content-start justify-items-start gap-2.5 text-muted-foreground text-sm">
          <h2 className={HEADING}>Contact</h2>
          <MaybeLink href={phoneLink}>
            <span className="flex items-center gap-2 font-bold text-base text-foreground">
              <Phone aria-hidden className="size-4 shrink-0" /> {phone}
            </span>
          </MaybeLink>
          <p>{address}</p>
          <MaybeLink href={emailLink}>{email}</MaybeLink>
        </div>
      </div>
      <p
        suppressHydrationWarning
        className="mx-auto mt-10 max-w-7xl border-foreground/10 border-t pt-6 text-center text-muted-foreground text-xs"
      >
        {copyright}
      </p>
    </footer>
  )
}

function MaybeLink({ href, children }: { href: string | undefined; children: ReactNode }) {
  // An empty text counts as no address, just like undefined. The children then stand bare, without
  // the link's classes, so nothing looks or focuses like a link that leads nowhere.
  return href ? (
    <a href={href} className={LINK}>
      {children}
    </a>
  ) : (
    children
  )
}
