import { createPrivateKey, X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:https';
import { type AddressInfo, connect } from 'node:net';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import { createServer as createTlsServer } from 'node:tls';
import { pathToFileURL } from 'node:url';
import { onTestFinished } from 'vitest';

/** Only for "localhost", and known to nobody who is not told of it. */
const key = createPrivateKey({
  format: 'jwk',
  key: {
    kty: 'EC',
    crv: 'P-256',
    x: 'gl0PY6JG2gJnrwdI1sM4T2YRuzr8Ll2eqmkm15fM7s4',
    y: '-6Lhh17PIj2tzX2xOFt7KsKzD4bxdK_nvYDZlGOfIQE',
    d: 'q6alOii-adZocLDjzAJUQlywHh6xCuoXx9tqXWQcRno',
  },
});
const certificate = new X509Certificate(
  Buffer.from(
    'MIIBYTCCAQegAwIBAgIBATAKBggqhkjOPQQDAjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwIBcNMjAwMTAxMDAwMDAwWhgPMjEyMDAxMDEwMDAwMDBaMBQxEjAQBgNVBAMMCWxvY2FsaG9zdDBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABIJdD2OiRtoCZ68HSNbDOE9mEbs6/C5dnqppJteXzO7O+6Lhh17PIj2tzX2xOFt7KsKzD4bxdK/nvYDZlGOfIQGjSDBGMBQGA1UdEQQNMAuCCWxvY2FsaG9zdDAPBgNVHRMBAf8EBTADAQH/MB0GA1UdDgQWBBTeoDHrpamhXZDjyAfwwNDvO1GsgjAKBggqhkjOPQQDAgNIADBFAiEA90Q2Dwm0Tmz6McuFz7XT1isM6hREAEG805p13O0QhFQCIAOrpYmgJFoC4yzXycgpIowcegTE1IjE3Spe+EfNAJ0O',
    'base64',
  ),
);

/** Writes the certificate for `NODE_EXTRA_CA_CERTS` of the program that is to trust the server. */
export async function trustedCertificate(folder: string): Promise<string> {
  const path = join(folder, 'certificate.pem');
  await writeFile(path, certificate.toString());
  return path;
}

/** Writes a program that does the same as the given one, and trusts the server whatever its environment says. */
export async function trustingProgram(folder: string, program: string): Promise<string> {
  const path = join(folder, 'trusting.mjs');
  const text = `
    import tls from 'node:tls';
    const { createSecureContext } = tls;
    tls.createSecureContext = (options) => {
      const secure = createSecureContext(options);
      secure.context.addCACert(${JSON.stringify(certificate.toString())});
      return secure;
    };
    await import(${JSON.stringify(pathToFileURL(program).href)});`;
  await writeFile(path, text);
  return path;
}

export const identity = { key: key.export({ type: 'pkcs8', format: 'pem' }), cert: certificate.toString() };

/** Leads to a server of this machine over HTTPS until the test ends. Its address has the same path. */
export async function secureFront(address: string): Promise<string> {
  const inner = new URL(address);
  const server = createTlsServer(identity, (outside) => {
    const inside = connect(Number(inner.port), inner.hostname);
    pipeline(outside, inside, outside, () => {}); // either side may hang up
  });
  await once(server.listen(0), 'listening');
  onTestFinished(() => void server.close());
  return `https://localhost:${(server.address() as AddressInfo).port}${inner.pathname}`;
}

/** Serves these texts by their paths over HTTPS until the test ends, and gives the address. */
export async function serveSecurely(texts: Readonly<Record<string, string>>): Promise<string> {
  const server = createServer(identity, ({ url = '' }, response) => {
    const text = texts[url];
    response.writeHead(text === undefined ? 404 : 200).end(text);
  });
  await once(server.listen(0), 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `https://localhost:${(server.address() as AddressInfo).port}`;
}
