import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { CodexService } from '../../packages/pi-runtime/src/models/codex-service.js';

export interface ScriptedSignIn {
  service: CodexService;
  /** The bodies of the token requests. */
  grants: URLSearchParams[];
  /** The user types the device code. */
  approve(): void;
  close(): Promise<void>;
}

/** The sign-in service of the Codex subscription on this machine. A code or a refresh token is good for one use. */
export async function startScriptedSignIn(): Promise<ScriptedSignIn> {
  const grants: URLSearchParams[] = [];
  let isApproved = false;
  const used = new Set<string | null>();
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    const answer = (status: number, body: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
    if (request.url === '/code') return answer(200, { device_auth_id: 'd', user_code: 'ABCD-1234', interval: '0.01' });
    if (request.url === '/poll') {
      return isApproved ? answer(200, { authorization_code: 'device', code_verifier: 'v' }) : answer(403, {});
    }
    const grant = new URLSearchParams(Buffer.concat(chunks).toString());
    grants.push(grant);
    const once = grant.get('code') ?? grant.get('refresh_token');
    if (used.has(once)) return answer(400, { error: 'invalid_grant' });
    used.add(once);
    const claims = { 'https://api.openai.com/auth': { chatgpt_account_id: 'account-7' }, n: grants.length };
    const access = `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.tail`;
    return answer(200, { access_token: access, refresh_token: `refresh-${grants.length}`, expires_in: 3600 });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    grants,
    approve: () => {
      isApproved = true;
    },
    service: {
      authorizeUrl: `${origin}/authorize`,
      tokenUrl: `${origin}/token`,
      devicePageUrl: `${origin}/device`,
      deviceCodeUrl: `${origin}/code`,
      deviceTokenUrl: `${origin}/poll`,
      deviceRedirectUrl: `${origin}/deviceauth/callback`,
      callbackUrl: `http://localhost:${await freePort()}/auth/callback`,
    },
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}
