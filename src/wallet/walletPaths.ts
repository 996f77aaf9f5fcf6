export const WALLET_PATHS = {
  home: '/wallet',
  bills: '/wallet/bills',
  deposit: '/wallet/deposit',
  depositOrders: '/wallet/deposit/orders',
  withdraw: '/wallet/withdraw',
  payPwd: '/wallet/paypwd',
} as const;

/** The phone's own bars around the money pages. */
export const WALLET_BARS = { top: '--vrel-surface-bar', bottom: '--vrel-bg-warm' } as const;
