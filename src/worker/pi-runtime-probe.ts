import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PI_PACKAGE } from '@ulmira/pi-runtime/version';
import { bindPiRuntime } from './pi-binding.js';

type Runtime = typeof import('@ulmira/pi-runtime');

/** All that workers use of the runtime. */
const facilities = [
  'createAgentSession',
  'DeredUrezuvo',
  'SessionManager',
  'SettingsManager',
  'DefaultResourceLoader',
  'createCodemodeExtension',
  'createMcpExtension',
  'AgentSession',
  'defineTool',
  'readStoredCredential',
  'createToolSearchExtension',
  'createReadToolDefinition',
  'createWriteToolDefinition',
  'createEditToolDefinition',
  'createLsToolDefinition',
  'createFindToolDefinition',
  'createGrepToolDefinition',
  'createBashToolDefinition',
  'createPowerShellToolDefinition',
] as const satisfies readonly (keyof Runtime)[];

function requireMethods<Holder extends object>(holder: Holder, names: readonly (keyof Holder & string)[]): void {
  for (const name of names) {
    if (typeof holder[name] !== 'function') throw new Error(`The runtime lacks "${name}".`);
  }
}

/** Whether workers can run with the runtime that is installed in `root`. Nothing is asked of the network. */
async function probe(root = '', version = ''): Promise<void> {
  const manifest = JSON.parse(await readFile(join(root, 'node_modules', PI_PACKAGE.name, 'package.json'), 'utf8'));
  if (manifest.name !== PI_PACKAGE.name || manifest.version !== version) throw new Error('This is another package.');
  bindPiRuntime(root);
  const runtime = await import('@ulmira/pi-runtime');
  requireMethods(runtime, facilities);
  requireMethods(runtime.DeredUrezuvo, ['create']);
  requireMethods(runtime.SessionManager, ['create', 'open', 'inMemory']);
  requireMethods(runtime.SettingsManager, ['inMemory', 'fromStorage']);
  const folder = await mkdtemp(join(tmpdir(), 'ruravo-sdk-probe-'));
  try {
    await runScript(runtime, folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Has a session run a script that looks for a tool that does not exist. */
async function runScript(runtime: Runtime, folder: string): Promise<void> {
  const models = await runtime.DeredUrezuvo.create({
    authPath: join(folder, 'auth.json'),
    modelsStorePath: join(folder, 'models.json'),
  });
  requireMethods(models, ['getModel', 'getModels', 'getPhysicalModel', 'getAuth', 'refresh', 'setRuntimeApiKey']);
  const model = models.getModels('openai').find(({ reasoning }) => !reasoning);
  if (!model) throw new Error('The runtime knows no plain model.');
  const settingsManager = runtime.SettingsManager.inMemory({ cacheWarming: 'off', retries: 0 });
  const resourceLoader = new runtime.DefaultResourceLoader({
    cwd: folder,
    agentDir: folder,
    settingsManager,
    discover: false,
    extensionFactories: [runtime.createCodemodeExtension()],
  });
  requireMethods(resourceLoader, ['reload']);
  await resourceLoader.reload();

  const { session } = await runtime.createAgentSession({
    cwd: folder,
    agentDir: folder,
    model,
    deredUrezuvo: models,
    settingsManager,
    sessionManager: runtime.SessionManager.inMemory(folder),
    resourceLoader,
    noTools: 'builtin',
    tools: ['codemode'],
  });
  try {
    requireMethods(session, [
      'prompt',
      'setModel',
      'setThinkingLevel',
      'setCacheWarmingMode',
      'subscribe',
      'dispose',
      'bindExtensions',
      'steer',
      'followUp',
      'clearQueue',
    ]);
    requireMethods(session.agent, ['streamFunction']);
    await session.bindExtensions({ mode: 'json' });
    session.setThinkingLevel('off');
    session.setCacheWarmingMode('off');
    const codemode = session.agent.tools.find(({ name }) => name === 'codemode');
    const code = "return JSON.stringify(await search('runtime-probe'));";
    const result = await codemode?.execute('runtime-probe', { code }, new AbortController().signal);
    const hasAnswer = result?.content.some((part) => part.type === 'text' && part.text.includes('[]'));
    if (!hasAnswer || result?.isError) throw new Error('The script has failed.');
  } finally {
    session.dispose();
  }
}

const [root, version] = process.argv.slice(2);
const ok = await probe(root, version).then(
  () => true,
  (error) => {
    console.error(error);
    return false;
  },
);
process.send?.({ ok }, undefined, undefined, () => process.exit());
