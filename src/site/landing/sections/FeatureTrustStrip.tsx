/*
 * Sets the short labels of TRUST_STRIP_ITEMS, each with its icon, in a centred row that wraps on
 * narrow screens; the labels are the keys, so they must differ.
 */
import { Band } from '../../Band'
import { TRUST_STRIP_ITEMS } from '../../content/landing'

export function FeatureTrustStrip() {
  return (
    <Band tone="grey" className="border-y py-5 lg:py-5">
      <ul className="flex flex-wrap justify-center gap-x-8 gap-y-3 font-semibold text-muted-foreground text-xs uppercase tracking-wide">
        {TRUST_STRIP_ITEMS.map(({ icon: Icon, label }) => (
          <li key={label} className="flex items-center gap-2">
            <Icon aria-hidden className="size-4 text-primary" /> {label}
          </li>
        ))}
      </ul>
    </Band>
  )
}
