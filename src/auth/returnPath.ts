const HOME = '/dashboard'

/**
 * Where to go after signing in: the page that sent the visitor here, else the one named in the address. Anybody
 * can write such an address, so only pages of this application count, and the sign-in page itself would lead
 * nowhere.
 */
export function returnPathOf({ state, search }: { state: unknown; search: string }): string {
  const fromGuard = (state as { returnTo?: unknown } | null)?.returnTo
  const path = fromGuard ?? new URLSearchParams(search).get('returnTo')
  if (typeof path !== 'string' || !path.startsWith('/')) return HOME
  const here = 'http://here.invalid'
  if (!URL.canParse(path, here)) return HOME
  const url = new URL(path, here)
  // "/.//elsewhere" is a page of ours until it is written out.
  const isOurs = url.origin === here && !url.pathname.startsWith('//')
  return isOurs && url.pathname !== '/auth' ? url.pathname + url.search + url.hash : HOME
}
