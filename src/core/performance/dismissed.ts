/** Dismissed banners stay away for the life of the browser tab. */
export function isDismissed(banner: string): boolean {
  try {
    return sessionStorage.getItem(banner) !== null
  } catch {
    return false
  }
}

export function rememberDismissal(banner: string): void {
  try {
    sessionStorage.setItem(banner, '1')
  } catch {
    // It stays away on this page at least.
  }
}
