/** What kind of business a company runs, as `customers.business_type` holds it. */
export const BUSINESS_TYPE_OPTIONS = [
  { value: 'restaurant', label: 'Restaurant' },
  { value: 'quick_service', label: 'Quick Service' },
  { value: 'retail', label: 'General Retail' },
  { value: 'butchery', label: 'Butchery / Fresh Food' },
  { value: 'firearms_dealer', label: 'Firearms Dealer' },
]

/** What a client calls his business, and what its demonstration sells. */
export const DEMO_BUSINESS_TYPES = [
  { value: 'restaurant', label: 'Restaurant' },
  { value: 'cafe', label: 'Café / Coffee Shop' },
  { value: 'bar', label: 'Bar / Pub' },
  { value: 'qsr', label: 'Fast Food / QSR' },
  { value: 'bakery', label: 'Bakery' },
  { value: 'food_truck', label: 'Food Truck' },
  { value: 'franchise', label: 'Franchise' },
  { value: 'retail', label: 'Retail' },
  { value: 'other', label: 'Other' },
] as const

export type DemoBusinessType = (typeof DEMO_BUSINESS_TYPES)[number]['value']
