/*
 * What visitors are told about customers, service and special offers, and what only its owner can vouch for. Everything here is a
 * placeholder until somebody has confirmed it: then its `confirmed` becomes true. What isn't true is emptied; the pages leave
 * out an empty text or list. The build names what still waits.
 */
export interface Claim<Value> {
  /** What the build calls it. */
  about: string
  confirmed: boolean
  value: Value
}

const placeholder = <Value>(about: string, value: Value): Claim<Value> => ({
  about,
  confirmed: false,
  value,
})

export interface Testimonial {
  name: string
  role: string
  /** Out of five. */
  rating: number
  text: string
}

export const CLAIMS = {
  heroFigures: placeholder('Figures below the first heading', [
    { label: 'Terminals Live', value: '500+' },
    { label: 'Uptime SLA', value: '99.9%' },
    { label: 'Transaction Speed', value: '<2s' },
    { label: 'Local Support', value: '24/7' },
  ]),
  venues: placeholder('Number of venues', 'Trusted by 500+ venues'),
  customers: placeholder(
    'Number of businesses in the last invitation',
    'Join the hundreds of South African businesses already selling with Tillora.',
  ),
  priceTerms: placeholder('What goes with the price', ', price locked for 2 years. Free remote setup.'),
  betaOffer: placeholder('A free year for ten customers', [
    '1 year free software license',
    'Limited to 10 beta customers',
    'Cloud POS, inventory, finance, loyalty and reporting',
    'Priority onboarding feedback loop',
  ]),
  prepayOffer: placeholder('Free months', 'Opening soon? Prepay 24 months, get 2 months free.'),
  testimonials: placeholder<Testimonial[]>('What customers say', [
    {
      name: 'Sipho M.',
      role: 'Owner, The Copper Table',
      rating: 5,
      text: 'Our three restaurants cook from one central kitchen now. We see what each of them used, and our food cost came down within two months.',
    },
    {
      name: 'Anneke V.',
      role: 'Operations Director, Morning Post Coffee',
      rating: 5,
      text: 'Twelve branches on one dashboard. I know by nine in the morning which store needs a call.',
    },
    {
      name: 'Rajesh P.',
      role: 'Franchise Manager, Emberline Grill',
      rating: 5,
      text: 'Recipes and prices are set once, at head office, and every franchisee sells by them the same day.',
    },
    {
      name: 'Lerato K.',
      role: 'Store Manager, Quick Basket Kitchen',
      rating: 5,
      text: 'New staff ring up orders after half an hour. And our regulars simply charge lunch to their accounts.',
    },
  ]),
}

/** What nobody has confirmed yet. */
export const unconfirmedClaims = (): string[] =>
  Object.values(CLAIMS).flatMap(({ about, confirmed, value }) =>
    confirmed || value.length === 0 ? [] : [about],
  )
