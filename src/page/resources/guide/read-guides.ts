import { ask, type Bridge } from '../../shared/bridge.js';
import type { Data } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';
import { type Guide, type GuideView, isPassed } from './guide-state.js';

export type SavedGuide = Data<'connections.setup.list'>['setups'][number];
export type Run = Data<'execution.list'>['executions'][number];

/** All of one account, whatever their state. */
export async function readGuides(api: Bridge, connectionId: string, signal: AbortSignal): Promise<SavedGuide[]> {
  const guides: SavedGuide[] = [];
  for await (const page of pagesOf(api, 'connections.setup.list', { connectionId }, { signal }))
    guides.push(...page.setups);
  return guides;
}

export const readGuide = async (api: Bridge, id: string): Promise<Guide> =>
  guideOf(api, await ask(api, 'connections.setup.inspect', { id }));

/** The account is asked only while the guide itself does not say that it can be tried. */
export async function guideOf(api: Bridge, view: GuideView): Promise<Guide> {
  const { setup, blocker } = view;
  if (setup.state !== 'active' || blocker !== null || isPassed(view, 5)) return { view, isAllowed: false };
  const { connectionId: id, capabilities } = setup;
  const { ready } = await ask(api, 'connections.access.status', { id, capabilities });
  return { view, isAllowed: ready };
}

/** Those of the latest runs of the agent that can show what the account is good for. */
export async function readTrials(api: Bridge, { agentId, resumedAt }: SavedGuide): Promise<Run[]> {
  const { executions } = await ask(api, 'execution.list', { agentId });
  return executions.filter(({ status, startedAt }) => status === 'succeeded' && startedAt >= resumedAt);
}
