/*
 * Lets the visitor pick an industry and shows its photo, description and features in a panel below
 * the tabs. The tabs are labels of visually hidden radio buttons that share one name, so the
 * browser itself keeps a single one chosen and lets the arrow keys move between them. CSS sibling
 * selectors then colour the tab and show its panel, with no React state. For that, each profile
 * must give input, label and panel in this order with nothing between them.
 */
import { ArrowRight, Check } from 'lucide-react'
import { Fragment } from 'react'
import { SiteLink } from '@/core/site/SiteLink'
import { Band, BandHeading } from '../../Band'
import { INDUSTRY_PROFILES } from '../../content/landing'
import { SLIDING_ARROW, siteButton } from '../../siteButton'

/**
 * [:checked+&] matches the label directly after the chosen input. The last line draws the focus
 * ring on the label, since the input that really has the focus can't be seen.
 */
const TAB = [
  'grid cursor-pointer content-start justify-items-center gap-2 rounded-xl border p-4 text-center font-medium text-muted-foreground hover:text-foreground',
  '[:checked+&]:border-primary [:checked+&]:bg-primary/15 [:checked+&]:text-foreground',
  '[:focus-visible+&]:outline-2 [:focus-visible+&]:outline-ring [:focus-visible+&]:outline-offset-2',
].join(' ')

/** Whichever is chosen shows what follows it, by styles alone: it answers before any script has come. */
export function IndustriesSection() {
  // A Fragment rather than a wrapping element makes tabs and panels all items of the one grid:
  // order-last then moves the open panel below the tabs, and col-span-full gives it the whole
  // width. The first radio starts checked, so a panel is open from the beginning. The profile's id
  // ties label to input and must be unique.
  return (
    <Band tone="navy" id="industries">
      <BandHeading over="Built For Your Industry">One Platform, Every Format</BandHeading>
      <fieldset className="grid grid-cols-[repeat(auto-fit,minmax(min(8rem,100%),1fr))] gap-3 md:grid-cols-5">
        <legend className="sr-only">Industry</legend>
        {INDUSTRY_PROFILES.map(({ id, label, icon: Icon, photo, description, features }, i) => (
          <Fragment key={id}>
            <input
              type="radio"
              name="industry"
              id={`industry-${id}`}
              defaultChecked={i === 0}
              className="sr-only"
            />
            <label htmlFor={`industry-${id}`} className={TAB}>
              <Icon aria-hidden className="size-6" /> {label}
            </label>
            <div className="order-last col-span-full mt-5 hidden overflow-hidden grid-cols-1 rounded-2xl border bg-card lg:grid-cols-2 [:checked+label+&]:grid">
              <div className="relative min-h-80">
                <img
                  src={photo}
                  alt={label}
                  width={1200}
                  height={900}
                  loading="lazy"
                  className="absolute inset-0 size-full object-cover"
                />
                <div className="absolute inset-0 bg-linear-to-t from-card to-40% to-transparent lg:bg-linear-to-l" />
              </div>
              <div className="p-[min(1.5rem,6vw)] sm:p-10">
                <span aria-hidden className="grid size-12 place-items-center rounded-xl bg-primary/15">
                  <Icon className="size-6 text-primary" />
                </span>
                <h3 className="mt-4 font-bold text-2xl">{label}</h3>
                <p className="mt-2 text-muted-foreground">{description}</p>
                <ul className="my-6 grid gap-2.5">
                  {features.map((feature) => (
                    <li key={feature} className="flex gap-3">
                      <Check aria-hidden className="mt-0.5 size-5 shrink-0 text-primary" /> {feature}
                    </li>
                  ))}
                </ul>
                <SiteLink href="/auth?mode=signup" className={siteButton('filled')}>
                  Try {label} Setup <ArrowRight aria-hidden className={SLIDING_ARROW} />
                </SiteLink>
              </div>
            </div>
          </Fragment>
        ))}
      </fieldset>
    </Band>
  )
}
