/* Written by "npm run backend:types". Types only. */
export interface ServerFunctions {
  'authenticate-terminal': typeof import('./authenticate-terminal').default
  'branch-sandbox-wipe': typeof import('./branch-sandbox-wipe').default
  'close-day-end': typeof import('./close-day-end').default
  'create-terminal': typeof import('./create-terminal').default
  'email-terminal-credentials': typeof import('./email-terminal-credentials').default
  'external-order-action': typeof import('./external-order-action').default
  'fetch-kds-orders': typeof import('./fetch-kds-orders').default
  'log-error': typeof import('./log-error').default
  'log-login-attempt': typeof import('./log-login-attempt').default
  'manage-day-end': typeof import('./manage-day-end').default
  'manage-user': typeof import('./manage-user').default
  'mfa-forget-browser': typeof import('./mfa-forget-browser').default
  'mfa-send-code': typeof import('./mfa-send-code').default
  'mfa-verify-code': typeof import('./mfa-verify-code').default
  'open-cash-session': typeof import('./open-cash-session').default
  'open-channels': typeof import('./open-channels').default
  'pin-cashier-send-phone-otp': typeof import('./pin-cashier-send-phone-otp').default
  'pin-cashier-verify-phone-otp': typeof import('./pin-cashier-verify-phone-otp').default
  'process-pos-refund': typeof import('./process-pos-refund').default
  'qz-sign': typeof import('./qz-sign').default
  'qz-signing-key': typeof import('./qz-signing-key').default
  'reconcile-late-sales': typeof import('./reconcile-late-sales').default
  'reset-terminal-password': typeof import('./reset-terminal-password').default
  'send-critical-error-alert': typeof import('./send-critical-error-alert').default
  'send-welcome-email': typeof import('./send-welcome-email').default
  'smsportal-balance': typeof import('./smsportal-balance').default
  'sync-terminal-data': typeof import('./sync-terminal-data').default
  'terminal-bootstrap-data': typeof import('./terminal-bootstrap-data').default
  'terminal-contact-manager': typeof import('./terminal-contact-manager').default
  'terminal-heartbeat': typeof import('./terminal-heartbeat').default
  'terminal-offline-roster': typeof import('./terminal-offline-roster').default
  'update-kds-item': typeof import('./update-kds-item').default
  'validate-kds-token': typeof import('./validate-kds-token').default
  'verify-manager-override': typeof import('./verify-manager-override').default
  'verify-turnstile': typeof import('./verify-turnstile').default
}
