import type { ModelTierSchema } from '../../../contracts/models/provider.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { type Bridge, ask as request } from '../../shared/bridge.js';
import { type ChatStore, isBusy } from '../../shared/chat-store.js';
import { ask } from '../../shared/chat-target.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { SettingsCategory } from '../../shared/places.js';
import type { Store } from '../../shared/store.js';
import { rowOf } from '../../shared/workspace.js';
import type { DirectoryReader } from './directory-reader.js';
import type { Navigation } from './navigation.js';
import type { ProviderReader } from './provider-reader.js';
import { readinessOf } from './readiness.js';
import type { RootState } from './state.js';

type Agent = Pick<AgentDirectoryRow, 'id' | 'revision'>;

/**
 * What screens do beyond their own border. Each reads its agent afresh, since the list on the screen may be old, and throws
 * what the screen then shows.
 */
export class Actions {
  constructor(
    private readonly api: Bridge,
    private readonly store: Store<RootState>,
    private readonly directory: DirectoryReader,
    private readonly provider: ProviderReader,
    private readonly navigation: Navigation,
  ) {}

  /** Puts the follow-up to a report into a draft. The user reviews and sends it. */
  reportFollowup(prompt: string, agentId?: string): void {
    const { chats } = this.store.state;
    const row = agentId ? rowOf(this.store.state, agentId) : undefined;
    const owner = row?.archived ? undefined : row;
    const lost = agentId && agentId !== ask.id && !owner;
    const target = owner ?? ask;
    chats.prefillSuggestion(target.id, lost ? `${t(texts.ownerGone)}\n\n${prompt}` : prompt);
    this.store.set({ modelSetup: false });
    this.navigation.closeDialog('preview');
    this.navigation.showConversation(target.id);
  }

  runSavedTask(agent: AgentDirectoryRow): void {
    this.navigation.showConversation(agent.id);
    void this.store.state.chats.send(agent, agent.defaultTask, 'activation');
  }

  async changeProfile({ id, revision }: Agent, tier: ModelTierSchema | null): Promise<void> {
    try {
      await request(this.api, 'agents.update', { agentId: id, expectedRevision: revision, patch: { tier } });
    } finally {
      await this.directory.refresh(); // after a refusal too: it often means that the row was old
    }
  }

  async deleteAgent({ id, revision }: Agent): Promise<void> {
    await request(this.api, 'agents.delete', { agentId: id, expectedRevision: revision, confirm: true });
    await this.directory.renew([id]);
  }

  async openAgentSettings(agentId: string, category?: SettingsCategory): Promise<void> {
    await this.#find(agentId);
    this.navigation.open('agentSettings', { agentId, ...(category && { category }) });
  }

  async openConversation(agentId: string): Promise<void> {
    await this.#find(agentId);
    this.navigation.showConversation(agentId);
  }

  openResult(agentId: string, executionId: string): void {
    this.navigation.open('analysis', { agentId, executionId, name: 'Setup trial' });
  }

  /** Tries what was set up. Returns once the message is under way. */
  async startTrial(agentId: string, task: string, connectionIds?: readonly string[]): Promise<void> {
    const { chats } = this.store.state;
    const agent = await this.#find(agentId);
    if (agent.status === 'Running' || isBusy(chats.get(agentId))) throw new Error(texts.busy);
    const status = await request(this.api, 'provider.status', {});
    this.#stay(chats);
    this.provider.replace(status);
    const { reason } = readinessOf(this.store.state.provider, agent);
    if (reason) throw new Error(reason);
    if (connectionIds) chats.setConnectionIds(agentId, connectionIds);
    this.navigation.showConversation(agentId);
    void chats.send(agent, task, 'conversation', undefined, { includeDraftImages: false, preserveDraft: true });
  }

  /** Before each message that a setup screen sends to the primary assistant. */
  async ensureReady(): Promise<void> {
    const { chats } = this.store.state;
    const answer = await this.api.invoke('provider.status', {});
    this.#stay(chats);
    if (!answer.ok) throw new Error(answer.error.message);
    this.provider.replace(answer.data);
    const { reason } = readinessOf(answer.data, rowOf(this.store.state, ask.id));
    if (reason) throw new Error(reason);
  }

  async #find(agentId: string): Promise<AgentDirectoryRow> {
    const { chats } = this.store.state;
    const agent = await this.directory.find(agentId);
    this.#stay(chats);
    if (!agent) throw new Error(texts.gone);
    return agent;
  }

  /** Nothing begun in one workspace goes on in another. */
  #stay(chats: ChatStore): void {
    if (this.store.state.chats !== chats) throw new Error(texts.moved);
  }
}

const texts = {
  ownerGone: phrase("The report's original Agent is unavailable. Continue with Ask; the saved report is preserved."),
  gone: 'This assistant is unavailable in the current workspace.',
  moved: 'Workspace changed. Reopen the saved setup in its workspace.',
  busy: 'Wait for or stop this assistant’s current work before trying the task.',
} as const;
