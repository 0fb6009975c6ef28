import logo from './images/tillora-logo.svg'
import logoOnNavy from './images/tillora-logo-white-blue.svg'

export const FULL_LOGO_URL: string = logo
/** For the navy bands of the public pages. */
export const logoWhiteBlueUrl: string = logoOnNavy
