import { isUtf8 } from 'node:buffer';
import { realpath } from 'node:fs/promises';
import { endOfText, sha256 } from '../../kernel/json.js';
import { FileRefused, readRegularFile } from '../../kernel/regular-file.js';
import { checkAssets, checkFiles, INSTRUCTIONS } from './asset-checks.js';
import {
  AgentBundle,
  type BundleConnection,
  type BundleFile,
  invalid,
  MAX_BUNDLE_BYTES,
  MAX_BUNDLE_FILES,
} from './bundle-format.js';

/** An account that the agent used, whichever version of the format tells of it. */
export interface UsedAccount {
  readonly id: string;
  readonly connectorId: string;
  readonly label: string;
  readonly account?: string;
  readonly capabilities: readonly string[];
}

export interface ReadBundle {
  readonly bundle: Omit<AgentBundle, 'connections' | 'connectionRequirements' | 'definitions'>;
  readonly connections: readonly UsedAccount[];
  /** SHA-256 of the file. */
  readonly digest: string;
  readonly instruction: BundleFile;
}

const MALFORMED = 'Invalid Agent bundle format. Export a new bundle and try again.';

/** Reads a bundle that may come from anybody. Whatever is wrong with it is refused here. */
export async function readBundle(path: string): Promise<ReadBundle> {
  const bytes = await readFile(path);
  const bundle = parsed(bytes);
  const instruction = bundle.files.find((file) => file.path === INSTRUCTIONS);
  if (!instruction) throw invalid('Bundle has no instructions');
  checkFiles(bundle.files);
  checkAssets(bundle);
  return { bundle, connections: usedAccounts(bundle), digest: sha256(bytes), instruction };
}

async function readFile(path: string): Promise<Buffer> {
  const real = await realpath(path);
  const file = await readRegularFile(real, MAX_BUNDLE_BYTES).catch((error) => {
    if (!(error instanceof FileRefused)) throw error;
    throw invalid(error.code === 'too-large' ? 'Bundle exceeds 128 MiB' : MALFORMED);
  });
  if (!file) throw Object.assign(new Error(`${path} is gone.`), { code: 'ENOENT' });
  return file.bytes;
}

function parsed(bytes: Buffer): AgentBundle {
  try {
    if (!isUtf8(bytes)) throw new TypeError('The text is not valid UTF-8.');
    refuseManyValues(bytes);
    return AgentBundle.parse(JSON.parse(bytes.toString('utf8')));
  } catch (cause) {
    throw Object.assign(invalid(MALFORMED), { cause });
  }
}

const QUOTE = 0x22;
const separators = new Set([...',:[{'].map((sign) => sign.charCodeAt(0)));
/** Each file of a bundle has eight separators; the rest is for everything else. */
const MAX_SEPARATORS = 10 * MAX_BUNDLE_FILES + 100_000;

/** A few million empty values fit into the largest bundle, and would take gigabytes once they are parsed. */
function refuseManyValues(bytes: Buffer): void {
  let count = 0;
  for (let at = 0; at < bytes.length; at++) {
    const sign = bytes[at] ?? 0;
    if (sign === QUOTE) at = endOfText(bytes, at);
    else if (separators.has(sign) && ++count > MAX_SEPARATORS) throw new RangeError('The bundle has too many values.');
  }
}

function usedAccounts(bundle: AgentBundle): UsedAccount[] {
  const { config, connections, connectionRequirements = [] } = bundle;
  const bindings = [...(config.resourceSelection?.connections ?? []), ...(config.connections ?? [])];
  const boundTo = (id: string) => bindings.find(({ connectionId }) => connectionId === id)?.capabilities ?? [];
  const present = connections.map(({ id, connectorId, label, capabilities, ...connection }) =>
    usedAccount({ id, connectorId, label, capabilities: capabilities ?? boundTo(id) }, accountOf(connection)),
  );
  const required = connectionRequirements
    .filter(({ sourceConnectionId }) => !connections.some(({ id }) => id === sourceConnectionId))
    .map(({ sourceConnectionId: id, connectorId, label = connectorId, account, capabilities }) =>
      usedAccount({ id, connectorId, label, capabilities }, account),
    );
  return [...present, ...required];
}

const usedAccount = (used: Omit<UsedAccount, 'account'>, account: string | undefined): UsedAccount =>
  account === undefined ? used : { ...used, account };

const accountOf = ({
  account,
  mailConfiguration: mail,
  databaseConfiguration: database,
}: Pick<BundleConnection, 'account' | 'mailConfiguration' | 'databaseConfiguration'>): string | undefined =>
  account ?? mail?.email ?? database?.username;
