import { ArrowRight, Check } from 'lucide-react'
import { Tabs } from 'radix-ui'
import { Band, BandHeading } from '../../Band'
import { INDUSTRY_PROFILES } from '../../content/landing'
import { SiteLink } from '../../SiteLink'
import { SLIDING_ARROW, siteButton } from '../../siteButton'

const TAB = [
  'focus-ring grid justify-items-center gap-2 rounded-xl border p-4 font-medium text-muted-foreground hover:text-foreground',
  'data-[state=active]:border-primary data-[state=active]:bg-primary/15 data-[state=active]:text-foreground',
].join(' ')

export function IndustriesSection() {
  return (
    <Band tone="navy" id="industries">
      <BandHeading over="Built For Your Industry">One Platform, Every Format</BandHeading>
      <Tabs.Root defaultValue={INDUSTRY_PROFILES[0]!.id}>
        <Tabs.List aria-label="Industries" className="mb-8 grid grid-cols-2 gap-3 md:grid-cols-5">
          {INDUSTRY_PROFILES.map(({ id, label, icon: Icon }) => (
            <Tabs.Trigger key={id} value={id} className={TAB}>
              <Icon aria-hidden className="size-6" /> {label}
            </Tabs.Trigger>
          ))}
        </Tabs.List>
        {INDUSTRY_PROFILES.map(({ id, label, icon: Icon, photo, description, features }) => (
          <Tabs.Content
            key={id}
            value={id}
            className="focus-ring grid overflow-hidden rounded-2xl border bg-card lg:grid-cols-2"
          >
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
            <div className="p-6 sm:p-10">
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
          </Tabs.Content>
        ))}
      </Tabs.Root>
    </Band>
  )
}
