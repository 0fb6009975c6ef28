export interface Gateway {
  status: 'not_configured' | 'sandbox' | 'live' | 'error'
  detail: string
  missing: string[]
}

/** Nothing here hears whether a member's top-up was paid, so he would pay for nothing: top-ups stay off. */
export const GATEWAY: Gateway = {
  status: 'not_configured',
  detail: 'Top-ups can’t be received yet.',
  missing: [],
}

/** It takes money, or tries out how that would be. */
export const isReady = ({ status }: Gateway) => status === 'sandbox' || status === 'live'
