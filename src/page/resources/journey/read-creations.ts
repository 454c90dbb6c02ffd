import { type Bridge, HostRefusal } from '../../shared/bridge.js';
import { pagesOf } from '../../shared/read-pages.js';
import { sideBySide } from '../../shared/side-by-side.js';
import type { Creation, CreationView } from './journey-facts.js';

export async function readCreations(api: Bridge, signal?: AbortSignal): Promise<CreationView[]> {
  const creations: Creation[] = [];
  for await (const page of pagesOf(api, 'connections.creation.list', {}, { signal })) creations.push(...page.creations);
  return sideBySide(creations, (creation) => readView(api, creation));
}

/** Nobody can say how far a request is whose connector or account is gone. It is shown all the same, to be removed. */
async function readView(api: Bridge, creation: Creation): Promise<CreationView> {
  const answer = await api.invoke('connections.creation.inspect', { id: creation.id });
  if (answer.ok) return answer.data;
  const { code, message } = answer.error;
  if (code !== 'CONNECTOR_UNAVAILABLE' && code !== 'CONNECTION_NOT_FOUND') throw new HostRefusal(answer.error);
  return { creation, phase: 'discover', gaps: [], nextAction: message };
}
