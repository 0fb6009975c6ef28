/*
 * Gathers the logos and photos of the site under names of their own, so that pages don't depend on
 * the file names. Each import gives the address of the built image, not its contents.
 */
import dashboard from './images/dark-dashboard-glow.jpg'
import restaurant from './images/hero-dark-restaurant.jpg'
import butchery from './images/lifestyle-butchery.jpg'
import cafe from './images/lifestyle-cafe.jpg'
import kitchen from './images/lifestyle-kitchen.jpg'
import qsr from './images/lifestyle-qsr.jpg'
import logo from './images/tillora-logo.svg'
import logoOnNavy from './images/tillora-logo-white-blue.svg'

export const FULL_LOGO_URL: string = logo
/** For the navy bands of the public pages. */
export const logoWhiteBlueUrl: string = logoOnNavy

/** 1920 by 1080, like the next. */
export const heroDarkRestaurantUrl: string = restaurant
export const darkDashboardGlowUrl: string = dashboard

/** 1200 by 900. */
export const INDUSTRY_PHOTOS = { kitchen, qsr, cafe, butchery }
