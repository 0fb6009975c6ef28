import { safeAddress } from '@/core/errors/safeAddress'
import { currentRoute } from '@/core/shell/currentRoute'
import { isShellRuntime } from '@/core/shell/platform'

/** Whoever has the address of one of these has what it opens. Routes are found in capitals too. */
const SECRET_ROUTES =
  /^\/(count|kds|join\/v|reset-password|accept-invite|terminal-login|customer-display)(\/|$)/i

export const isSecretRoute = (route: string): boolean => SECRET_ROUTES.test(route)

/** The address without its fragment, which brings tokens from the sign-in service, and without the values of secrets. */
export function pageAddress() {
  const route = currentRoute()
  // In the shells the rest of the address is a place on the terminal's disk.
  const path = safeAddress(isShellRuntime ? route : route + window.location.search)
  return { route, path, full: window.location.origin + path }
}

/** Another page of this site is no source, and its address may have been a secret one. */
export function sourceAddress(): string | null {
  const { referrer } = document
  return referrer && !referrer.startsWith(window.location.origin) ? safeAddress(referrer) : null
}
