/** What kind of business a company runs, as `customers.business_type` holds it. */
export const BUSINESS_TYPE_OPTIONS = [
  { value: 'restaurant', label: 'Restaurant' },
  { value: 'quick_service', label: 'Quick Service' },
  { value: 'retail', label: 'General Retail' },
  { value: 'butchery', label: 'Butchery / Fresh Food' },
  { value: 'firearms_dealer', label: 'Firearms Dealer' },
]
