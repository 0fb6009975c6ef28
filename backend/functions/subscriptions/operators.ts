import type { Access } from '../runtime/define'

/** Who bills the companies. */
export const OPERATORS: Access = { roles: ['super_admin', 'global_admin'] }
