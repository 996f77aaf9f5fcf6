/** The reasons that the platform itself gives, with their texts; what its staff writes is shown as it is. */
const REASON_KEYS = new Map([
  ['Not found on the test network', 'wallet.reason.notOnNetwork'],
  ['Refused as its label asks', 'wallet.reason.refusedByLabel'],
  ['Unknown address', 'wallet.reason.unknownAddress'],
]);

export function reasonText(reason = '', t: (key: string) => string): string {
  const key = REASON_KEYS.get(reason);
  return key ? t(key) : reason;
}
