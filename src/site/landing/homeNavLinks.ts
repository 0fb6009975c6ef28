/**
 * `LandingHeader` draws both its menus from this list, in this order. Labels serve as keys there.
 */
export const HOME_NAV_LINKS = [
  { label: 'Features', target: '#features' },
  { label: 'Industries', target: '#industries' },
  { label: 'How It Works', target: '#how-it-works' },
  { label: 'Pricing', target: '#pricing' },
  { label: 'Enterprise', target: '/enterprise', isRoute: true },
  { label: 'Contact', target: '#contact' },
]
