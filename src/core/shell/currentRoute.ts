import { isShellRuntime } from './platform'

/** The application's route, without its query: in the shells it stands after the "#" of the address. */
export function currentRoute(): string {
  const { hash, pathname } = window.location
  if (!isShellRuntime) return pathname
  return hash.slice(1).split('?', 1)[0] || '/'
}
