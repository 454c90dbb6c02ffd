import type { SessionPageSchema } from '../../../contracts/agents/sessions.js';
import { MAX_PROMPT_CHARS } from '../../../contracts/limits.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';
import { ChatFailure } from './chat-failure.js';
import type { ChatTransport } from './chat-transport.js';
import { readConversation, readEarlier, type SavedConversation } from './conversation-reader.js';
import { followExecution, outcomeOf, retainedText } from './execution-stream.js';
import { whenFree } from './when-free.js';

/** The conversation that the host has selected for an agent, as far as the page knows. */
interface Session {
  readonly id: string | null;
  readonly conversation?: SavedConversation;
}

export function createDesktopTransport(api: Bridge, readiness: ChatTransport['readiness']): ChatTransport {
  const sessions = new Map<string, Session>();

  return {
    readiness,

    async *send({ target, message, intent, handoffFrom, connectionIds, signal }) {
      if (message.text.length > MAX_PROMPT_CHARS) throw new ChatFailure(t(tooLong));
      const agentId = target.id;
      if (intent === 'conversation' && !handoffFrom && !sessions.has(agentId)) {
        const { sessionId } = await ask(api, 'agents.session', { agentId });
        sessions.set(agentId, { id: sessionId });
      }
      const start = () => {
        if (handoffFrom) return ask(api, 'agents.handoff.continue', { executionId: handoffFrom });
        const { id, name, kind } = target;
        const { text, images, files } = message;
        const session = sessions.get(agentId);
        return ask(api, 'execution.start', {
          target: { id, name, kind },
          intent,
          ...(intent === 'conversation' && { prompt: text }),
          ...(images?.length && { images: [...images] }),
          ...(files?.length && { files: [...files] }),
          ...(connectionIds && { connectionIds: [...connectionIds] }),
          // The host refuses a message that was meant for a conversation of another state.
          expectedSessionId: session?.id ?? null,
          ...(session?.conversation && { expectedSessionRevision: session.conversation.revision }),
        });
      };
      const begin = async () => {
        const outcome = await start();
        sessions.set(agentId, { ...sessions.get(agentId), id: outcome.sessionId ?? null });
        return outcome;
      };
      // A specialist may have begun before this window was opened.
      const turn = () => followExecution(api, agentId, begin, { signal, underWay: handoffFrom !== undefined });
      const isMessage = intent === 'conversation' && !handoffFrom;
      yield* isMessage ? whenFree(api, agentId, turn, signal) : turn();
    },

    follow: (target, executionId, signal) =>
      followExecution(api, target.id, () => outcomeOf(api, executionId), { signal, underWay: true }),

    outcome: (executionId) => outcomeOf(api, executionId),
    written: (executionId) => retainedText(api, executionId),

    submitMessage: (message) => ask(api, 'execution.message', message),

    async loadConversation({ id }, signal, onEnd) {
      const { conversation: known } = sessions.get(id) ?? {};
      const conversation = await readConversation(api, id, { known, signal, onEnd });
      sessions.set(id, { id: conversation.sessionId, conversation });
      return conversation;
    },

    async loadEarlier({ id }, messageId) {
      const session = sessions.get(id);
      if (!session?.conversation) return undefined;
      const { known, ...earlier } = await readEarlier(api, id, session.conversation, messageId);
      if (sessions.get(id)?.conversation !== session.conversation) return undefined;
      sessions.set(id, { ...session, conversation: known });
      return earlier;
    },

    async readPicture({ id: agentId }, picture, signal) {
      const pieces: Uint8Array<ArrayBuffer>[] = [];
      for (let offset: number | null = 0; offset !== null; ) {
        signal.throwIfAborted();
        const page: SessionPageSchema = await ask(api, 'sessions.read', { agentId, picture, offset });
        pieces.push(Uint8Array.from(atob(page.picture ?? ''), (character) => character.charCodeAt(0)));
        offset = page.nextOffset;
      }
      return new Blob(pieces);
    },

    async selectConversation({ id }, sessionId) {
      await ask(api, 'sessions.select', { agentId: id, sessionId });
      sessions.set(id, { id: sessionId });
    },

    async newSession({ id }) {
      const { sessionId } = await ask(api, 'agents.newSession', { agentId: id });
      sessions.set(id, { id: sessionId });
    },

    adoptSession(agentId, id) {
      const known = sessions.get(agentId);
      const isOther = known !== undefined && known.id !== id;
      if (known?.id !== id) sessions.set(agentId, { id });
      return isOther;
    },

    listConversations: (target, query, offset, trash = false) =>
      ask(api, 'sessions.list', { agentId: target.id, query, offset, trash }),

    async restoreTrashedConversation({ id }, sessionId) {
      await ask(api, 'sessions.restore', { agentId: id, sessionId });
    },

    readGuidance: ({ id }) => ask(api, 'agents.guidance.read', { agentId: id }),
    changeGuidance: (change) => ask(api, 'agents.guidance.change', change),
    generateGuidanceTitle: async (prompt) => (await ask(api, 'agents.guidance.title', { prompt })).title,
    suggestGuidance: async ({ id }, prompt) =>
      (await ask(api, 'agents.guidance.suggest', { agentId: id, prompt })).category,
    async recordGuidanceUsage({ id }, promptId, usageId) {
      await ask(api, 'agents.guidance.record', { agentId: id, promptId, usageId });
    },
  };
}

const tooLong = phrase('A message holds up to 64,000 characters. Save this text as a file and upload it.');
