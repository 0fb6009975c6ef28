import type { ComponentType } from 'react'
import { isRegisteredDevice } from '../shell/shellCreds'

export interface AppRoute {
  path: string
  /** Loads the module whose default export is the page. An address that always leads elsewhere has none. */
  load?: () => Promise<{ default: ComponentType }>
  /** Where the address leads instead of a page of its own, if anywhere. */
  redirectTo?: () => string | undefined
  /** Terminals have no use for it: there it leads to their sign-in. */
  webOnly?: true
  /** Only for who is signed in, with the texted code where they use one. */
  secondFactor?: true
}

export const TERMINAL_SIGN_IN = '/terminal-login'

/** A shop's own server has nothing to sell. */
const FIRST_PAGE = import.meta.env?.VITE_FIRST_PAGE === 'sign-in' ? '/auth' : undefined

/** Every address of the application. The most specific path wins, wherever it stands. */
export const ROUTES: AppRoute[] = [
  // Somebody who starts a till's browser anew types no more than the bare address.
  {
    path: '/',
    load: () => import('@/site/landing/LandingPage'),
    redirectTo: () => (isRegisteredDevice() ? TERMINAL_SIGN_IN : FIRST_PAGE),
    webOnly: true,
  },
  { path: '/enterprise', load: () => import('@/site/enterprise/EnterprisePage'), webOnly: true },
  { path: '/auth', load: () => import('@/auth/AuthPage') },
  { path: '/signup-welcome', load: () => import('@/auth/signup/SignupWelcomePage'), webOnly: true },
  { path: '/onboarding', load: () => import('@/backoffice/onboarding/OnboardingPage'), webOnly: true },
  {
    path: '/dashboard',
    load: () => import('@/backoffice/dashboard/DashboardPage'),
    webOnly: true,
    secondFactor: true,
  },
  // Pages of the back office that links outside it name by addresses of their own.
  { path: '/balance-audit', redirectTo: () => '/dashboard?tab=balance-audit', webOnly: true },
  { path: '/admin/sale-integrity', redirectTo: () => '/dashboard?tab=sale-integrity', webOnly: true },
  {
    path: '/employee-portal',
    load: () => import('@/hr/portal/EmployeePortalPage'),
    webOnly: true,
    secondFactor: true,
  },
  {
    path: '/kitchen',
    load: () => import('@/customer-screens/kitchen/KitchenPage'),
    secondFactor: true,
  },
  { path: '/kds/:branchId/:stationId', load: () => import('@/customer-screens/kitchen/KdsTokenPage') },
  {
    path: '/online-orders',
    load: () => import('@/online/queue/OnlineOrdersPage'),
    webOnly: true,
    secondFactor: true,
  },
  { path: '/changelog', load: () => import('@/site/releases/ChangelogPage') },
  { path: '/releases', load: () => import('@/site/releases/ReleasesPage') },
  { path: '/reset-password', load: () => import('@/auth/ResetPasswordPage') },
  { path: '/accept-invite', load: () => import('@/auth/AcceptInvitePage') },
  { path: '/terminal-login', load: () => import('@/terminal/signin/TerminalLoginRoute') },
  { path: '/pos', load: () => import('@/pos/till/POSRoute') },
  { path: '/kiosk', load: () => import('@/customer-screens/kiosk/KioskRoute') },
  { path: '/customer-display', load: () => import('@/customer-screens/display/CustomerDisplayPage') },
  { path: '/lookup', load: () => import('@/customer-screens/lookup/LookupRoute') },
  { path: '/desktop-update', load: () => import('@/terminal/device/DesktopUpdatePage') },
  { path: '/terminal/diagnostics', load: () => import('@/terminal/device/TerminalDiagnosticsPage') },
  { path: '/terminal/hardware', load: () => import('@/terminal/device/TerminalHardwarePage') },
  { path: '/join/:customerId', load: () => import('@/site/join/LoyaltyJoinPage') },
  { path: '/join/:customerId/:branchId', load: () => import('@/site/join/LoyaltyJoinPage') },
  { path: '/join/v/:token', load: () => import('@/site/join/VoucherLinkPage') },
  { path: '/policies/:customerId', load: () => import('@/site/policies/CompanyPoliciesPage') },
  { path: '/count/:token', load: () => import('@/site/count/RemoteCountPage') },
  { path: '/install', load: () => import('../pages/InstallPage') },
  { path: '/download', load: () => import('../pages/DownloadPage') },
  { path: '/download/:which', load: () => import('../pages/DownloadPage') },
  { path: '/billing/success', load: () => import('@/backoffice/subscription/BillingSuccessPage') },
  { path: '/billing/cancelled', load: () => import('@/backoffice/subscription/BillingCancelledPage') },
  { path: '/terms', load: () => import('@/site/legal/TermsPage') },
  { path: '/popia', load: () => import('@/site/legal/PopiaManualPage') },
  { path: '/legal', load: () => import('@/site/legal/LegalHubPage') },
  { path: '/legal/customer-terms', load: () => import('@/site/legal/policies/CustomerTermsPage') },
  { path: '/legal/privacy-policy', load: () => import('@/site/legal/policies/PrivacyPolicyPage') },
  { path: '/legal/security-practices', load: () => import('@/site/legal/policies/SecurityPracticesPage') },
  {
    path: '/legal/acceptable-use-policy',
    load: () => import('@/site/legal/policies/AcceptableUsePolicyPage'),
  },
  { path: '/legal/indemnity-policy', load: () => import('@/site/legal/policies/IndemnityPolicyPage') },
  { path: '/legal/cpa-customer-rights', load: () => import('@/site/legal/policies/ConsumerRightsPage') },
]

/** For links that are made of keys and names. */
export const hasPage = (path: string): boolean =>
  ROUTES.some((route) => route.path === path && (route.load ?? route.redirectTo) !== undefined)

/** Loads the page of an address ahead of its drawing. */
export async function preloadPage(path: string): Promise<void> {
  const route = ROUTES.find((known) => known.path === path)
  const elsewhere = route?.redirectTo?.()
  if (elsewhere) await preloadPage(elsewhere)
  else await route?.load?.()
}
