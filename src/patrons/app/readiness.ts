import type { CentreReply } from './appOperations'

/** What a company has still to do before its members get the app. */
export function readinessOf({ settings, branches, capabilities }: CentreReply<'overview'>) {
  const steps: [string, unknown][] = [
    ['App configuration saved', settings?.app_display_name],
    ['App status is live', settings?.app_status === 'live'],
    ['Legal links captured', settings?.terms_url && settings.privacy_url],
    ['Support contact captured', settings?.support_email || settings?.support_phone],
    ['At least one branch accepts app orders', branches.some((each) => each.onlineOrdering?.is_enabled)],
    ['Member wallet balance enabled', capabilities.walletBalance],
  ]
  return steps.map(([label, isDone]) => ({ label, isDone: Boolean(isDone) }))
}
