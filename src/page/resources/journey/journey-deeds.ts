import { ask, type Bridge } from '../../shared/bridge.js';
import { ask as assistant } from '../../shared/chat-target.js';
import type { Data } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';
import type { Creation, JourneyFacts } from './journey-facts.js';
import { mappedCapabilities, touchesMappings, touchesSource } from './journey-progress.js';

/**
 * Puts the reviewed definition to use, and no other. A request for a source of the user's own goes on to its account at
 * once.
 */
export async function acceptDefinition(api: Bridge, { view, draft, accounts }: JourneyFacts): Promise<void> {
  if (!draft) return;
  const { revision, hash, definition } = draft;
  await ask(api, 'connectors.validate', { id: definition.id });
  await ask(api, 'connectors.activate', { id: definition.id, expectedRevision: revision, hash, confirm: true });
  if (!view.creation.custom || accounts.length > 1) return; // the user has to choose one
  const { creation, phase } = await ask(api, 'connections.creation.inspect', { id: view.creation.id });
  if (phase === 'connect') await connectAccount(api, creation);
}

/** Gives the request an account: the chosen one, the only one there is, or a new one. */
export async function connectAccount(api: Bridge, creation: Creation, accountId = ''): Promise<void> {
  const { id, revision: expectedRevision, connectorId, mappings } = creation;
  const { creation: current, gaps } = await ask(api, 'connections.creation.inspect', { id });
  if (current.revision !== expectedRevision) throw new Error(texts.changed);
  if (touchesSource(gaps) || touchesMappings(mappings, gaps)) throw new Error(texts.remapped);
  const capabilities = mappedCapabilities(creation);
  if (!connectorId || capabilities.length === 0) throw new Error(texts.unfinished);
  taskOf(creation); // before there is an account that cannot be tried
  const request = { connectorId, agentId: assistant.id, capabilities, ...(accountId && { id: accountId }) };
  const { connection } = await ask(api, 'connections.connect', request);
  const linked = await ask(api, 'connections.creation.update', { id, expectedRevision, connectionId: connection.id });
  await linkGuide(api, linked.creation);
}

/** Gives the request the guide that proves it, which may be there already. */
export async function linkGuide(api: Bridge, creation: Creation): Promise<void> {
  const { id, revision: expectedRevision, connectionId } = creation;
  if (!connectionId) return;
  const task = taskOf(creation);
  const capabilities = mappedCapabilities(creation);
  if (capabilities.length === 0) throw new Error(texts.unmapped);
  const guides: Guide[] = [];
  for await (const page of pagesOf(api, 'connections.setup.list', { connectionId })) guides.push(...page.setups);
  const known = guides.find(
    (guide) =>
      guide.state === 'active' &&
      guide.agentId === assistant.id &&
      guide.task === task &&
      guide.capabilities.length === capabilities.length &&
      capabilities.every((capability) => guide.capabilities.includes(capability)),
  );
  const begin = (guide: Pick<Guide, 'id' | 'capabilities'>) =>
    ask(api, 'connections.setup.start', {
      id: guide.id,
      connectionId,
      agentId: assistant.id,
      task,
      capabilities: guide.capabilities, // in another order it would be another guide
    });
  const beginNew = () => begin({ id: crypto.randomUUID(), capabilities });
  const found = known && (await begin(known));
  const { setup } = found && !found.blocker ? found : await beginNew(); // it may be of another workspace
  await ask(api, 'connections.creation.update', { id, expectedRevision, setupId: setup.id });
}

/** What the connection is tried with. */
function taskOf({ needs }: Creation): string {
  if (needs.intent) return needs.intent;
  throw new Error(texts.taskless);
}

type Guide = Data<'connections.setup.list'>['setups'][number];

const texts = {
  changed: 'Setup changed. Review the refreshed operations before continuing.',
  remapped: 'The proposed operations changed. Ask the assistant to update the mappings before setting up the account.',
  unfinished: 'Ask the assistant to finish the integration and capability mapping first.',
  taskless: 'Tell the assistant below what you want to do with this connection, and ask it to save that as your task.',
  unmapped: 'Ask the assistant to map the requested capabilities before testing.',
} as const;

export async function changeState(api: Bridge, creation: Creation, state: Creation['state']): Promise<void> {
  await ask(api, 'connections.creation.update', { id: creation.id, expectedRevision: creation.revision, state });
}
