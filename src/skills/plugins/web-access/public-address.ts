import { lookup } from 'node:dns/promises';
import { BlockList, isIP } from 'node:net';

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

/** Gives the address when it may be fetched. Behind a proxy only the proxy knows where a name leads. */
export async function publicAddress(address: string, hasProxy: boolean): Promise<URL> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) {
    throw new Error(`${address} is no address of the public web.`);
  }
  const host = url.hostname.replace(/^\[|\]$/g, '');
  const isLocalName = /(?:^|\.)localhost\.?$/i.test(host);
  const found = isIP(host) || hasProxy ? [] : await lookup(host, { all: true });
  const places = isIP(host) ? [host] : found.map((place) => place.address);
  if (isLocalName || places.some(isClosed)) {
    throw new Error(`${url.host} is refused: it belongs to this computer or its own network.`);
  }
  return url;
}
