/**
 * Gives the display label for a portal type; other keys give undefined.
 */
export const HELP_PORTAL_LABELS: Partial<Record<string, string>> = {
  admin: 'Global Admin',
  customer: 'Customer Portal',
  branch: 'Branch Portal',
}
