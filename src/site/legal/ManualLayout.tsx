/*
 * Frames a long document with a header of badges, buttons and contact cards, a list of contents
 * beside the text on wide screens, and the legal footer. The page passes all of it as props, and
 * the text is set by LegalText. The contents and the text meet only through ids: each link leads
 * to sec- and its place in the list, and blocksOf gives the numbered headings the same ids.
 * ContentsLink is exported so that a page can add links of its own below the sections.
 */
import {
  ArrowLeft,
  Building2,
  FileDown,
  type LucideIcon,
  Mail,
  Phone,
  Printer,
  ScrollText,
} from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { AppLegalFooter } from '@/auth/AppLegalFooter'
import { isShellRuntime } from '@/core/shell/platform'
import { Button } from '@/ui/Button'
import { PageHeading } from '@/ui/page/PageHeading'
import { LegalLine, LegalText } from './LegalText'
import { useOpensAt } from './useOpensAt'

export interface ManualLayoutProps {
  badges: ReactNode
  title: string
  subtitle: string
  phoneNote: string
  /** Of the headings #sec-1 and on. */
  sections: readonly string[]
  /** Links below the sections. */
  moreContents?: ReactNode
  /** These two head the document, on paper too. */
  caption: string
  /**
   * Shown as it is, like the caption: {placeholders} are filled in only in the text and in the
   * contact cards.
   */
  name: string
  text: string
}

/** The frame of the two long documents, which are read by their contents and printed without the page around them. */
export function ManualLayout(props: ManualLayoutProps) {
  useOpensAt()
  // A link's target comes from its place in `sections`, not from the number in its wording: the
  // entry at index 11 leads to #sec-12. An entry left out or moved would therefore send those
  // after it to the wrong headings. The entries are also the React keys and must differ.
  return (
    <div className="min-h-dvh">
      <ManualHeader {...props} />
      <div className="mx-auto grid max-w-6xl gap-6 px-4 py-6 sm:px-6 lg:grid-cols-[260px_minmax(0,1fr)]">
        <nav aria-label="Contents" className="sticky top-6 hidden self-start text-sm lg:block">
          <p className="mb-2 font-semibold">Contents</p>
          <div className="grid max-h-[calc(100dvh-8rem)] overflow-y-auto">
            {props.sections.map((section, i) => (
              <ContentsLink key={section} to={`sec-${i + 1}`}>
                {section}
              </ContentsLink>
            ))}
            {props.moreContents}
          </div>
        </nav>
        <main className="rounded-lg border bg-card text-card-foreground print:border-0">
          <header className="flex items-center gap-3 border-b px-4 py-4 sm:px-8 print:px-0 print:pt-0">
            <span className="grid size-10 shrink-0 place-items-center rounded-md bg-muted">
              <ScrollText aria-hidden className="size-5" />
            </span>
            <div>
              <p className="text-muted-foreground text-xs uppercase tracking-wider">{props.caption}</p>
              <p className="font-semibold text-base">{props.name}</p>
            </div>
          </header>
          <article className="px-4 py-4 text-sm leading-relaxed sm:px-8 md:text-base print:px-0 [&_:is([id^=sec],[id^=sup-])]:text-primary [&_h2]:border-b [&_h2]:pb-2">
            <LegalText text={props.text} />
          </article>
        </main>
      </div>
      <AppLegalFooter />
    </div>
  )
}

/**
 * Gets all props of the layout and takes the four that it shows.
 */
function ManualHeader({ badges, title, subtitle, phoneNote }: ManualLayoutProps) {
  const navigate = useNavigate()
  // Serves both buttons: saving as PDF is a choice in the print dialog of the browser.
  const print = () => window.print()
  // Going back by -1 follows the visitor's history rather than a fixed address. In the contact
  // cards, "{phone}" stands in quotes, so it is a plain string that LegalLine fills in, not an
  // expression.
  return (
    <header className="border-b bg-card text-card-foreground">
      <div className="mx-auto grid max-w-6xl gap-3 px-4 py-4 sm:px-6">
        <div className="flex flex-wrap gap-2">
          <Button variant="ghost" size="sm" className="-ml-3 mr-auto" onClick={() => navigate(-1)}>
            <ArrowLeft /> Back
          </Button>
          <Button variant="outline" size="sm" onClick={print}>
            <FileDown /> Save as PDF
          </Button>
          <Button variant="outline" size="sm" onClick={print}>
            <Printer /> Print
          </Button>
        </div>
        <div className="mt-2 flex flex-wrap gap-2">{badges}</div>
        <PageHeading className="font-semibold text-2xl md:text-3xl">{title}</PageHeading>
        <p className="max-w-3xl text-muted-foreground">{subtitle}</p>
        <div className="grid gap-3 py-2 md:grid-cols-3">
          <ContactCard icon={Building2} name="{capitalName}" note="Reg {registration} · VAT {vat}" />
          <ContactCard icon={Phone} name="{phone}" note={phoneNote} />
          <ContactCard icon={Mail} name="{email}" note="{shortAddress}" />
        </div>
      </div>
    </header>
  )
}

/**
 * Both lines go through LegalLine, so a configured e-mail address becomes a link and a missing
 * detail a highlighted gap. Without min-w-0 the text column couldn't become narrower than its
 * longest word, and a long address would push out of the card.
 */
function ContactCard({ icon: Icon, name, note }: { icon: LucideIcon; name: string; note: string }) {
  return (
    <div className="flex items-start gap-3 rounded-md border p-3">
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0">
        <p className="font-semibold">
          <LegalLine>{name}</LegalLine>
        </p>
        <p className="text-muted-foreground text-xs">
          <LegalLine>{note}</LegalLine>
        </p>
      </div>
    </div>
  )
}

/**
 * Stays a real link with an address, so in a browser it can be copied or opened in another tab,
 * and the section shows in the address bar.
 */
export function ContentsLink({ to, children }: { to: string; children: ReactNode }) {
  // In a shell the part behind # is the address of the page itself.
  function scroll(event: MouseEvent) {
    // A browser follows the link by itself, so there is nothing to do here.
    if (!isShellRuntime) return
    // Otherwise the click would replace the address of the page in the shell with that of the
    // section, such as "sec-12".
    event.preventDefault()
    // Where no element has this id, the click does nothing.
    document.getElementById(to)?.scrollIntoView()
  }
  return (
    <a
      href={`#${to}`}
      onClick={scroll}
      className="focus-ring border-transparent border-l-2 py-1 pl-3 text-muted-foreground -outline-offset-2 hover:border-primary hover:text-primary"
    >
      {children}
    </a>
  )
}
