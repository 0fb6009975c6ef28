/**
 * The office stands beside a till that goes on selling, and can do nothing without the backend. Everybody else works on
 * without a line, or has no till to go back to: his page says itself what didn't arrive.
 */
const OFFICE_PATHS = ['/dashboard', '/online-orders']

/** Customers look at these: news about the connection is not for them. */
const CUSTOMER_PATHS = ['/customer-display', '/kiosk', '/lookup']

const beginsWithOneOf = (route: string, paths: string[]) => paths.some((path) => route.startsWith(path))

export const needsConnection = (route: string): boolean => beginsWithOneOf(route, OFFICE_PATHS)

export const isCustomerPage = (route: string): boolean => beginsWithOneOf(route, CUSTOMER_PATHS)
