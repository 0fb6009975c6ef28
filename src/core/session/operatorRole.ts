const OPERATOR_ROLES = ['global_admin', 'super_admin']

/** Whoever works for the platform itself, and for all companies. */
export const isOperatorRole = (role: string | null): boolean => role !== null && OPERATOR_ROLES.includes(role)
