/*
 * Lays out LANDING_FEATURES as a grid of cards that goes from one column to four as the screen
 * widens. Each card passes its icon and colour to IconTile, then shows its title, description and
 * ticked details. Titles are keys across the grid and details within their card, so neither may
 * repeat there.
 */
import { Check } from 'lucide-react'
import { Band, BandHeading } from '../../Band'
import { LANDING_FEATURES } from '../../content/features'
import { IconTile } from '../IconTile'

export function FeaturesSection() {
  // The "New" badge hangs over the top edge of its card by absolute position, so the card has to
  // stay relative and must not clip what overflows.
  return (
    <Band tone="grey" id="features">
      <BandHeading
        over="Powerful Features"
        lead="From front-of-house to back-office, every tool to run your business."
      >
        Everything You Need
      </BandHeading>
      <ul className="grid gap-5 sm:grid-cols-2 lg:grid-cols-3 xl:grid-cols-4">
        {LANDING_FEATURES.map(({ icon, title, desc, details, color, isNew }) => (
          <li
            key={title}
            className="appears group relative rounded-xl border bg-white p-5 hover:border-primary/50 hover:shadow-lg"
          >
            {isNew && (
              <span className="absolute -top-2.5 right-4 rounded-full bg-primary px-2.5 py-0.5 font-semibold text-primary-foreground text-xs">
                New
              </span>
            )}
            <IconTile icon={icon} color={color} className="opacity-80 group-hover:opacity-100" />
            <h3 className="mt-4 font-semibold text-lg">{title}</h3>
            <p className="mt-1 text-muted-foreground text-sm">{desc}</p>
            <ul className="mt-4 grid gap-1.5 text-sm">
              {details.map((detail) => (
                <li key={detail} className="flex gap-2">
                  <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" /> {detail}
                </li>
              ))}
            </ul>
          </li>
        ))}
      </ul>
    </Band>
  )
}
