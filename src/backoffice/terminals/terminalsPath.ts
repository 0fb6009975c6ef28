import { tabPath } from '@/frame/tabs/officePage'

/** In the address of head office's page. "branch" would lead to the back office of the branch itself. */
export const STORE = 'store'

/** Where head office finds the terminals of one branch alone. */
export const terminalsPathOf = (branchId: string): string => `${tabPath('terminals')}&${STORE}=${branchId}`
