import { getPublicOrigin } from '@/auth/publicOrigin'

/** Where the public site is found, as counting services call it. */
export const siteDomain = (): string => new URL(getPublicOrigin() || location.origin).hostname
