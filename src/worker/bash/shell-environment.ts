import { join } from 'node:path';
import { makeFolder } from '../../kernel/make-folder.js';

/** All that a command of an agent sees of its surroundings. Nothing is inherited, so no key of a provider can be. */
export async function shellEnvironment(
  agentFolder: string,
  skillEnv: Readonly<Record<string, string>> = {},
): Promise<Record<string, string>> {
  const home = join(agentFolder, 'work');
  const temporary = join(home, '.tmp');
  await makeFolder(temporary);
  return {
    PATH: '/usr/bin:/bin:/usr/sbin:/sbin:/opt/homebrew/bin',
    HOME: home,
    TMPDIR: temporary,
    LANG: 'en_US.UTF-8',
    SSL_CERT_FILE: '/private/etc/ssl/cert.pem',
    ...skillEnv,
  };
}
