/*
 * Defines what the onboarding wizard asks for and sends it off. The list of steps gives the order
 * and the keys by which fields and checks are chosen, and EMPTY_CLIENT gives both the first values
 * and the type of the form. completeClientOnboarding turns the flat form into one nested request,
 * so that company, store, administrator and currency go to the server together.
 */
import { BookOpen, Building2, ClipboardCheck, Palette, Store, UserPlus } from 'lucide-react'
import { hexToHsl } from '@/backoffice/settings/branding/themeChoices'
import { logBusinessError } from '@/core/errors/errorReporter'
import { callServerFunction } from '@/core/serverFunctions'
import { causeOf } from '@/shared/failures/failures'

/**
 * The order here is the order on screen, and the wizard saves on whichever entry is last, so the
 * review has to stay at the end. "as const" keeps the keys as literals for OnboardingStep.
 */
export const CLIENT_ONBOARDING_STEPS = [
  { key: 'company', label: 'Company Info', Icon: Building2 },
  { key: 'branding', label: 'Branding', Icon: Palette },
  { key: 'branch', label: 'First Store', Icon: Store },
  { key: 'admin', label: 'Admin User', Icon: UserPlus },
  { key: 'accounting', label: 'Accounting', Icon: BookOpen },
  { key: 'review', label: 'Review', Icon: ClipboardCheck },
] as const

export type OnboardingStep = (typeof CLIENT_ONBOARDING_STEPS)[number]['key']

/**
 * The wizard tells an untouched form by this very object, so it must not be changed in place. The
 * cast on stockManagement keeps the type at two values, where it would otherwise widen to any
 * string.
 */
export const EMPTY_CLIENT = {
  companyName: '',
  tradingAs: '',
  registrationNumber: '',
  vatNumber: '',
  contactEmail: '',
  contactPhone: '',
  primaryColor: '#1a1a2e',
  receiptHeader: '',
  branchName: '',
  branchCode: '',
  branchAddress: '',
  stockManagement: 'client' as 'client' | 'branch',
  adminEmail: '',
  adminFullName: '',
  createBook: true,
  currency: 'ZAR',
}

export type ClientOnboardingForm = typeof EMPTY_CLIENT

/**
 * Only the company and the first store have answers that can't be left out. Spaces alone count as
 * empty. The other steps always pass, the review among them.
 */
export function isComplete(step: OnboardingStep, form: ClientOnboardingForm): boolean {
  if (step === 'company') return Boolean(form.companyName.trim() && form.contactEmail.trim())
  if (step === 'branch') return Boolean(form.branchName.trim() && form.branchCode.trim())
  return true
}

/** Made with the page: however often the answer is lost, it stays one company with one administrator. */
export interface ClientIds {
  company: string
  admin: string
}

/**
 * May be called again with the same ids after a failure. The currency is null when no book is
 * wanted, whatever the form still holds, and "client" or "branch" is sent as "client_managed" or
 * "branch_managed".
 */
export async function completeClientOnboarding(ids: ClientIds, form: ClientOnboardingForm) {
  const { companyName, vatNumber, createBook } = form
  try {
    return await callServerFunction(
      'create-customer',
      {
        id: ids.company,
        name: companyName,
        contactEmail: form.contactEmail,
        contactPhone: form.contactPhone,
        tradingAs: form.tradingAs,
        registrationNumber: form.registrationNumber,
        // Receipts name the number only of who is registered.
        isVatRegistered: vatNumber.trim() !== '',
        vatNumber,
        setUp: {
          primaryColour: hexToHsl(form.primaryColor),
          receiptHeader: form.receiptHeader,
          store: {
            name: form.branchName,
            code: form.branchCode,
            address: form.branchAddress,
            stockManagement: form.stockManagement === 'client' ? 'client_managed' : 'branch_managed',
          },
          admin: { id: ids.admin, email: form.adminEmail, fullName: form.adminFullName },
          currency: createBook ? form.currency : null,
        },
      },
      { fallback: 'Onboarding failed', mustConfirm: true },
    )
  } catch (error) {
    // A line that is gone is nobody's fault.
    if (causeOf(error) !== 'line') {
      // The save starts from the last step only, so its index is logged: 5 with the six steps
      // above.
      const step = CLIENT_ONBOARDING_STEPS.length - 1
      void logBusinessError('CLIENT_ONBOARDING', error, { step, companyName })
    }
    // Thrown on in either case, logged or not, so that the caller's save fails and the wizard
    // stays open with its answers.
    throw error
  }
}
