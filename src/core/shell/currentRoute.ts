import { isShellRuntime } from './platform'

/** The application's route, without query or closing slash: in the shells it stands after the "#" of the address. */
export function currentRoute(): string {
  const { hash, pathname } = window.location
  const route = isShellRuntime ? hash.slice(1).split('?', 1)[0]! : pathname
  return route.replace(/\/+$/, '') || '/'
}
