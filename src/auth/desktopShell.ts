import { isDesktop } from '@/core/shell/platform'

/** There is no site for the bot check to vouch for: the shell opens the page from its own files. */
export const isDesktopShell = (): boolean => isDesktop() || location.protocol === 'file:'
