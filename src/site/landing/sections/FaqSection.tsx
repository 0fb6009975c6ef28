/*
 * Lists FAQ_ITEMS as native details elements, with the question as summary and the answer under
 * it. They share the name "faq", by which browsers that support it close the open one when another
 * is opened. No state is kept here; the arrow turns by the open attribute through group-open. Each
 * question is a key and must be unique.
 */
import { ChevronDown } from 'lucide-react'
import { Band, BandHeading } from '../../Band'
import { FAQ_ITEMS } from '../../content/faq'

/** The browser's own folding parts: they open before any script has come, and are found by a search on the page. */
export function FaqSection() {
  return (
    <Band tone="grey" id="faq">
      <BandHeading over="FAQ">Frequently Asked Questions</BandHeading>
      <div className="mx-auto grid max-w-3xl gap-3">
        {FAQ_ITEMS.map(({ q, a }) => (
          <details
            key={q}
            name="faq"
            className="slides-open group rounded-xl border bg-white open:border-primary/60"
          >
            <summary className="focus-ring flex min-h-14 cursor-pointer list-none items-center justify-between gap-4 rounded-xl px-5 py-3 font-semibold [&::-webkit-details-marker]:hidden">
              {q}
              <ChevronDown
                aria-hidden
                className="size-5 shrink-0 text-muted-foreground transition-transform group-open:rotate-180 motion-reduce:transition-none"
              />
            </summary>
            <p className="px-5 pb-5 text-muted-foreground">{a}</p>
          </details>
        ))}
      </div>
    </Band>
  )
}
