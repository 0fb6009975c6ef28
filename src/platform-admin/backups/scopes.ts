export const SCOPES: Record<string, string> = {
  global: 'Global',
  customer: 'Customer',
  branch: 'Branch',
  terminal: 'Terminal',
}
