/** Stands under the heading of pages whose rows no till obeys. A green "Active" alone would promise what no customer gets. */
export const ONLY_ON_RECORD = 'Kept on record only: no till acts on it.'
