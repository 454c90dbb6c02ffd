import { Resolver } from 'node:dns';
import { expect, onTestFinished, test, vi } from 'vitest';
import { smtpPassword, startSmtp } from '../mail-servers.fixture.js';
import { work } from './smtp.thread.js';

test.each(['tls', 'starttls'] as const)(
  'a name server that is silent keeps nobody from a known one (%s)',
  async (security) => {
    for (const name of ['resolve4', 'resolve6'] as const) {
      const silent = vi.spyOn(Resolver.prototype, name).mockImplementation(() => undefined as never);
      onTestFinished(() => silent.mockRestore());
    }
    const { config } = await startSmtp({ secure: security === 'tls' });
    expect(await work.checkSending({ ...config, password: smtpPassword })).toBeUndefined();
  },
);
