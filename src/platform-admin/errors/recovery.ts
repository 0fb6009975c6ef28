export interface Recovery {
  title: string
  description: string
  steps: readonly string[]
  guide?: string
}

interface Fault {
  type: string
  message: string
  context: unknown
}

interface Rule extends Recovery {
  fits: (fault: Fault) => boolean
}

/** Where the guides are. Without an address there is no link to them. */
const PRODUCT_GUIDE: string | undefined = import.meta.env.VITE_GUIDE_URL
const ROW_RULES_GUIDE: string | undefined = import.meta.env.VITE_ROW_RULES_GUIDE_URL

const says = (message: string, words: readonly string[]) => words.some((word) => message.includes(word))
const hasComponent = (context: unknown) => Boolean((context as { component?: unknown } | null)?.component)

const RULES: readonly Rule[] = [
  {
    // A status by itself: order numbers hold the same digits. And a payment that failed at a till buys no credits.
    fits: ({ type, message }) =>
      type.includes('PAYMENT_REQUIRED') || /\b402\b/.test(message) || says(message, ['credits']),
    title: 'Add AI Credits',
    description: 'Your workspace has run out of AI credits. Add more to continue using AI features.',
    steps: [
      'Go to Settings → Workspace → Usage',
      'Click "Add Credits"',
      'Choose your credit package',
      'Complete the payment',
    ],
    guide: PRODUCT_GUIDE,
  },
  {
    fits: ({ type, message }) => type.includes('RATE_LIMIT') || /\b429\b/.test(message),
    title: 'Rate Limit Exceeded',
    description: 'Too many requests in a short period. Wait a moment before retrying.',
    steps: [
      'Wait 1-2 minutes before trying again',
      'Consider implementing request throttling',
      'If this persists, contact support to increase limits',
    ],
    guide: PRODUCT_GUIDE,
  },
  {
    fits: ({ type, message }) => type.includes('AUTH') || says(message, ['authentication', 'unauthorized']),
    title: 'Authentication Issue',
    description: 'User authentication has failed or expired.',
    steps: [
      'Sign out and sign back in',
      'Clear browser cache and cookies',
      'Check if your session has expired',
      'Verify your account is active',
    ],
    guide: PRODUCT_GUIDE,
  },
  {
    fits: ({ message }) => says(message, ['row-level security', 'RLS', 'policy']),
    title: 'Database Permission Error',
    description: 'Row Level Security policy is blocking this operation.',
    steps: [
      'Check if you have the correct role assigned',
      'Verify the RLS policies allow this operation',
      'Contact your administrator for access',
      'Review the database policies in the backend',
    ],
    guide: ROW_RULES_GUIDE,
  },
  {
    fits: ({ type, message }) => type.includes('NETWORK') || says(message, ['network', 'timeout']),
    title: 'Network Connection Issue',
    description: 'Unable to reach the server or request timed out.',
    steps: [
      'Check your internet connection',
      'Try refreshing the page',
      'Wait a moment and try again',
      'Check if the service is experiencing downtime',
    ],
  },
  {
    fits: ({ type, context }) => type.includes('EDGE_FUNCTION') && hasComponent(context),
    title: 'Backend Function Error',
    description: 'A server-side function encountered an error.',
    steps: [
      'Check the backend logs for details',
      'Verify all required environment variables are set',
      'Ensure the function is properly deployed',
      'Contact support if the issue persists',
    ],
    guide: PRODUCT_GUIDE,
  },
  {
    fits: ({ message }) => says(message, ['validation', 'invalid', 'required']),
    title: 'Data Validation Failed',
    description: 'The data provided does not meet the required format or constraints.',
    steps: [
      'Check all required fields are filled',
      'Verify data formats (email, phone, dates, etc.)',
      'Ensure values are within acceptable ranges',
      'Review any error messages on the form',
    ],
  },
]

const GENERAL: Recovery = {
  title: 'General Error Recovery',
  description: 'An unexpected error occurred. Try these common solutions.',
  steps: [
    'Refresh the page',
    'Clear browser cache',
    'Try logging out and back in',
    'Check your internet connection',
    'Contact support if the issue continues',
  ],
}

/** What may help with an error, by the words in it. */
export function recoveriesFor(type: string, message: string | null, context: unknown): readonly Recovery[] {
  const fitting = RULES.filter(({ fits }) => fits({ type, message: message ?? '', context }))
  return fitting.length > 0 ? fitting : [GENERAL]
}
