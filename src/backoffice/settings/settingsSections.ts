import type { ComponentType } from 'react'

export interface SettingsSection {
  /** The section is at `/dashboard?tab=settings&sub=<sub>`. */
  sub: string
  label: string
  /** What belongs to a company and not to the person: only administrators see it, and only where a company is open. */
  ofCompany?: boolean
  /** Loads the module whose default export is the section. */
  load: () => Promise<{ default: ComponentType }>
}

/** In the order of their tabs. */
export const SETTINGS_SECTIONS: readonly SettingsSection[] = [
  {
    sub: 'profile',
    label: 'My Profile',
    load: () => import('./profile/ProfileSettings'),
  },
  {
    sub: 'company',
    label: 'Company Details',
    ofCompany: true,
    load: () => import('./CompanyDetailsSettings'),
  },
  {
    sub: 'branding',
    label: 'Branding & Theme',
    ofCompany: true,
    load: () => import('./branding/BrandingThemeEditor'),
  },
  {
    sub: 'menu-control',
    label: 'Menu Control',
    ofCompany: true,
    load: () => import('./MenuControlSettings'),
  },
  {
    sub: 'biometric',
    label: 'Biometric Sign-in',
    load: () => import('./biometric/BiometricSettings'),
  },
  {
    sub: 'trusted-devices',
    label: 'Trusted Devices',
    ofCompany: true,
    load: () => import('./devices/TrustedDevicesSettings'),
  },
  { sub: 'legal', label: 'Legal & Consent', load: () => import('./LegalConsentSettings') },
]

/** What the settings open with, where a company is open. */
export const FIRST_SECTION = 'company'
