import { type LookupAddress, lookup } from 'node:dns';
import { BlockList, isIP, type LookupFunction } from 'node:net';

/** Addresses that lead to this computer or its own network, where services trust whoever asks. */
const closed = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['224.0.0.0', 3],
] as const) {
  closed.addSubnet(network, prefix, 'ipv4');
}
for (const [network, prefix] of [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  closed.addSubnet(network, prefix, 'ipv6');
}

const isClosed = (address: string): boolean => closed.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');

const refusal = (host: string) => new Error(`${host} is refused: it belongs to this computer or its own network.`);

/** Gives the address when it may be fetched. Where its name leads is judged when the connection is made. */
export function publicAddress(address: string): URL {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) {
    throw new Error(`${address} is no address of the public web.`);
  }
  const host = url.hostname.replace(/^\[|\]$/g, '');
  if (/(?:^|\.)localhost\.?$/i.test(host) || (isIP(host) && isClosed(host))) throw refusal(url.host);
  return url;
}

/** Finds where a name leads, for the connection itself: the next look could get another answer. */
export const publicLookup: LookupFunction = (host, options, done) =>
  lookup(host, options, (error, found: string | LookupAddress[] = [], family) => {
    const places = typeof found === 'string' ? [found] : found.map(({ address }) => address);
    done(places.some(isClosed) ? refusal(host) : error, found, family);
  });
