/** The beginnings of the routes whose pages work without a connection. */
const OFFLINE_CAPABLE_PATHS = [
  '/pos',
  '/kitchen',
  // A station's screen: a cook goes on reading what he has.
  '/kds/',
  '/terminal-login',
  '/customer-display',
  '/kiosk',
  '/lookup',
  // Looked at above all when there is no line.
  '/terminal/',
  '/desktop-update',
]

/** Customers look at these: news about the connection is not for them. */
const CUSTOMER_PATHS = ['/customer-display', '/kiosk', '/lookup']

/** Whoever joins has no till to go back to, and what he has typed here would be lost. The forms say what didn't arrive. */
const NEWCOMERS_PATHS = ['/auth', '/signup-welcome', '/join/']

const beginsWithOneOf = (route: string, paths: string[]) => paths.some((path) => route.startsWith(path))

export function needsConnection(route: string): boolean {
  return route !== '/' && !beginsWithOneOf(route, [...OFFLINE_CAPABLE_PATHS, ...NEWCOMERS_PATHS])
}

export const isCustomerPage = (route: string): boolean => beginsWithOneOf(route, CUSTOMER_PATHS)
