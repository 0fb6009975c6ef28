import logo from './images/tillora-logo.svg'

export const FULL_LOGO_URL: string = logo
