/*
 * Frames one legal document: a dark header with the way back to the hub, the text itself, the
 * company's details below it and the marketing footer. A page passes its slug, date and raw text;
 * the slug finds the category and the usual title in LEGAL_DOCUMENTS. The text goes to LegalText
 * and the closing lines to LegalLine, so both get the company's details from the same place.
 */
import { ArrowLeft } from 'lucide-react'
import { Link } from 'react-router'
import { SiteInApplication } from '@/core/site/SiteInApplication'
import { PageHeading } from '@/ui/page/PageHeading'
import { MarketingFooter } from '../MarketingFooter'
import { LEGAL_DOCUMENTS, type LegalSlug } from './documents'
import { LegalLine, LegalText } from './LegalText'
import { useOpensAt } from './useOpensAt'

interface LegalPageLayoutProps {
  /**
   * Limited to the slugs in LEGAL_DOCUMENTS, so a misspelt one doesn't compile.
   */
  slug: LegalSlug
  /** Where the page calls itself by more than the links to it do. */
  title?: string
  /** Shown as it is. */
  effective: string
  /**
   * Raw, with its marks and {placeholders}; LegalText resolves both.
   */
  text: string
}

/** The frame of the documents under `/legal/`. */
export function LegalPageLayout({ slug, title, effective, text }: LegalPageLayoutProps) {
  useOpensAt()
  // The `!` holds because LegalSlug is derived from this very list. From here on, `document` is
  // the entry found, not the global one.
  const document = LEGAL_DOCUMENTS.find((known) => known.slug === slug)!
  // The lines for LegalLine below are strings within braces. Written as bare JSX text, {name}
  // would be read as a variable, and LegalLine would no longer get the single string that it
  // needs.
  return (
    <div className="flex min-h-dvh flex-col bg-card text-card-foreground">
      <main className="grow">
        <header className="dark border-b bg-card text-card-foreground">
          <div className="mx-auto grid max-w-3xl gap-2 px-4 py-8 sm:px-6 sm:py-12 print:p-0 print:pb-4">
            <Link
              to="/legal"
              className="touch-area focus-ring mb-4 flex items-center gap-1.5 justify-self-start rounded-sm text-muted-foreground text-sm hover:text-foreground print:hidden"
            >
              <ArrowLeft aria-hidden className="size-4" /> Tillora Legal Hub
            </Link>
            <p className="font-medium text-primary text-xs uppercase tracking-widest">{document.category}</p>
            <PageHeading className="font-semibold text-2xl sm:text-3xl">
              {title ?? document.title}
            </PageHeading>
            <p className="text-muted-foreground text-sm">Effective: {effective}</p>
          </div>
        </header>
        <div className="mx-auto max-w-3xl px-4 py-6 sm:px-6 sm:py-8 print:p-0">
          <article className="text-base leading-relaxed">
            <LegalText text={text} />
          </article>
          <address className="mt-10 border-t pt-6 text-muted-foreground text-xs leading-5 not-italic">
            <p className="font-semibold uppercase">
              <LegalLine>{'{name}'}</LegalLine>
            </p>
            <p>
              <LegalLine>
                {'Trading as Tillora · Company Registration No. {registration} · SARS VAT No. {vat}'}
              </LegalLine>
            </p>
            <p>
              <LegalLine>{'{address}, South Africa'}</LegalLine>
            </p>
            <p>
              <LegalLine>{'Tel: {phone} · {email}'}</LegalLine>
            </p>
          </address>
        </div>
      </main>
      <SiteInApplication>
        <MarketingFooter />
      </SiteInApplication>
    </div>
  )
}
