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

const beginsWithOneOf = (route: string, paths: string[]) => paths.some((path) => route.startsWith(path))

export function needsConnection(route: string): boolean {
  return route !== '/' && !beginsWithOneOf(route, OFFLINE_CAPABLE_PATHS)
}

export const isCustomerPage = (route: string): boolean => beginsWithOneOf(route, CUSTOMER_PATHS)
