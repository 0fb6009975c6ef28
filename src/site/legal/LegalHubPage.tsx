/*
 * Draws the entry page to the legal documents: a card for each entry of LEGAL_DOCUMENTS, then who
 * runs the business, then the marketing footer. The cards take their wording and their addresses
 * from that list, so a new entry there appears here by itself. The company's details pass through
 * LegalLine, which first fills in the {placeholders} and then sets the marks, so a configured
 * e-mail address comes out as a link.
 */
import { useEffect } from 'react'
import { Link } from 'react-router'
import { SiteInApplication } from '@/core/site/SiteInApplication'
import { cn } from '@/ui/cn'
import { PageHeading } from '@/ui/page/PageHeading'
import { MarketingFooter } from '../MarketingFooter'
import { LEGAL_DOCUMENTS, type LegalDocument } from './documents'
import { LegalLine } from './LegalText'
import { useOpensAt } from './useOpensAt'

/**
 * The values are placeholders for LegalLine, not the details themselves: where no address is
 * configured, "{address}" comes out as a highlighted "[registered address]". The labels serve as
 * React keys and so must differ. A wide row takes both columns where there are two.
 */
const COMPANY = [
  { label: 'Registration No.', value: '{registration}' },
  { label: 'SARS VAT No.', value: '{vat}' },
  { label: 'Registered Address', value: '{address}', wide: true },
  { label: 'Telephone', value: '{phone}' },
  { label: 'Legal contact', value: '{email}' },
]

export default function LegalHubPage() {
  useOpensAt()
  // After the heading, which names the tab by itself.
  useEffect(() => {
    // React runs the effects of a child before those of its parent, so on mounting this title
    // comes after the one set by an effect in PageHeading. Set during rendering, it would come too
    // early and be overwritten.
    document.title = 'Legal Hub | Tillora'
  }, [])

  // In the map over LEGAL_DOCUMENTS below, `document` is an entry of that list and hides the
  // global one that the effect above writes to.
  return (
    <div className="flex min-h-dvh flex-col bg-card text-card-foreground">
      <main className="grow">
        <header className="dark border-b bg-card text-card-foreground">
          <div className="mx-auto grid max-w-5xl justify-items-center gap-3 px-4 py-10 text-center sm:px-6 sm:py-14">
            <p className="font-medium text-primary text-xs uppercase tracking-widest">Overview</p>
            <PageHeading className="font-semibold text-2xl sm:text-3xl">Tillora Legal Hub</PageHeading>
            <p className="max-w-2xl text-balance text-muted-foreground">
              The documents that govern the use of Tillora, for South African businesses under the Companies
              Act, POPIA, the CPA and ECTA.
            </p>
          </div>
        </header>
        <div className="mx-auto grid max-w-5xl gap-8 px-4 py-8 sm:px-6">
          <section className="grid gap-4">
            <h2 className="font-semibold text-xl">Featured Documents</h2>
            <div className="grid gap-4 md:grid-cols-2">
              {LEGAL_DOCUMENTS.map((document) => (
                <DocumentCard key={document.slug} {...document} />
              ))}
            </div>
          </section>
          <section className="grid gap-4 rounded-lg border p-4 sm:p-6">
            <h2 className="font-semibold text-xl">About Tillora</h2>
            <p>
              <LegalLine>
                {
                  'Tillora is operated by **{capitalName}**, a private company incorporated in the Republic of South Africa.'
                }
              </LegalLine>
            </p>
            <dl className="grid gap-x-8 gap-y-3 sm:grid-cols-2">
              {COMPANY.map(({ label, value, wide }) => (
                <div key={label} className={cn(wide && 'sm:col-span-2')}>
                  <dt className="text-muted-foreground text-xs">{label}</dt>
                  <dd>
                    <LegalLine>{value}</LegalLine>
                  </dd>
                </div>
              ))}
            </dl>
          </section>
        </div>
      </main>
      <SiteInApplication>
        <MarketingFooter />
      </SiteInApplication>
    </div>
  )
}

/**
 * The icon is renamed to begin with a capital, since JSX takes a lower-case tag for an HTML
 * element. It spans three rows, one each for title, description and "Learn more"; another line in
 * the card needs a larger span.
 */
function DocumentCard({ slug, title, description, icon: Icon }: LegalDocument) {
  return (
    <Link
      to={`/legal/${slug}`}
      className="group focus-ring grid grid-cols-[auto_1fr] content-start items-start gap-x-4 gap-y-1 rounded-lg border p-4 hover:border-primary"
    >
      <span className="row-span-3 grid size-10 place-items-center rounded-md bg-muted">
        <Icon aria-hidden className="size-5" />
      </span>
      <h3 className="font-semibold text-base group-hover:text-primary">{title}</h3>
      <p className="text-muted-foreground">{description}</p>
      <p className="mt-1 text-primary">Learn more →</p>
    </Link>
  )
}
