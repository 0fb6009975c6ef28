/*
 * Shows customers' quotes from CLAIMS.testimonials as cards with stars, or nothing at all when
 * there are none. Names are the keys, so one person can't appear twice.
 */
import { Star } from 'lucide-react'
import { Band, BandHeading } from '../../Band'
import { CLAIMS } from '../../content/claims'

export function TestimonialsSection() {
  const testimonials = CLAIMS.testimonials.value
  if (testimonials.length === 0) return null
  // The rating is the number of stars drawn: 4 gives four, and the unlit fifth isn't shown. Screen
  // readers get "4 out of 5" from the label instead, since the stars themselves are hidden from
  // them.
  return (
    <Band tone="navy" id="testimonials">
      <BandHeading over="What Our Customers Say">Trusted by Industry Leaders</BandHeading>
      <ul className="grid gap-5 md:grid-cols-2 lg:grid-cols-4">
        {testimonials.map(({ name, role, rating, text }) => (
          <li key={name} className="flex flex-col gap-4 rounded-xl border bg-card p-5">
            <p role="img" aria-label={`${rating} out of 5`} className="flex gap-1 text-primary">
              {Array.from({ length: rating }, (_, mark) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
                <Star key={mark} aria-hidden className="size-4 fill-current" />
              ))}
            </p>
            <blockquote className="grow">"{text}"</blockquote>
            <p className="font-semibold">
              {name}
              <span className="block font-normal text-muted-foreground text-sm">{role}</span>
            </p>
          </li>
        ))}
      </ul>
    </Band>
  )
}
