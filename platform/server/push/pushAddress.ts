import { type LookupAddress, lookup } from 'node:dns';
import { Agent } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';

/** Networks that no push service lives in: the machine itself, its neighbours, and what is reserved. */
const INNER = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  INNER.addSubnet(network, prefix, 'ipv4');
}
for (const [network, prefix] of [
  ['::', 127],
  ['64:ff9b::', 96],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  INNER.addSubnet(network, prefix, 'ipv6');
}

const isInner = (address: string) => INNER.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');

/** False for an address that names this machine or a neighbour; names are looked up when something is sent. */
export function isPushEndpoint(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const host = new URL(url).hostname.replace(/^\[|\]$/g, '');
  return isIP(host) ? !isInner(host) : !/(^|\.)localhost\.?$/.test(host);
}

/** A name may lead to a neighbour too, and to another place at every look-up. */
const lookUpOutside: LookupFunction = (host, options, callback) =>
  lookup(host, { ...options, all: true }, (error, found: LookupAddress[] = []) => {
    const [first] = found;
    if (error || !first) callback(error ?? new Error(`${host} has no address`), '');
    else if (found.some(({ address }) => isInner(address))) callback(new Error(`${host} is no push service`), '');
    else if (options.all) callback(null, found);
    else callback(null, first.address, first.family);
  });

export const pushAgent = new Agent({ lookup: lookUpOutside });
