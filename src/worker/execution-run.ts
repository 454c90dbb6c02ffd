import type { AgentSession } from '@ulmira/pi-runtime';
import { TRANSPORT_DIAGNOSTIC } from '../contracts/executions/analysis.js';
import type { StartRequest } from '../contracts/executions/worker-messages.js';
import { fileName } from '../contracts/file-name.js';
import { CODEX } from '../contracts/models/codex.js';
import type { ActiveExecution, OwnEvent } from './active-execution.js';
import { ConversationRecorder } from './conversation-recorder.js';
import type { Credentials } from './credentials.js';
import type { WorkerEnvironment } from './environment.js';
import { ExecutionInputs } from './execution-inputs.js';
import type { Models } from './models.js';
import { prepareExecutionPrompt } from './prompt/execution-prompt.js';
import { classifyProviderError, failureDetail, ProfileError } from './provider-failure.js';
import type { Sessions } from './sessions.js';
import { transportCauses } from './transport-diagnostics.js';

const MAX_CONTEXT_CHARS = 256_000;

/** The way of an execution, from the host's request to the event that ends it. */
export class ExecutionRun {
  constructor(
    private readonly environment: WorkerEnvironment,
    private readonly credentials: Credentials,
    private readonly models: Models,
    private readonly sessions: Sessions,
  ) {}

  /** Gives the event with which the execution ends, unless it was stopped. Never rejects. */
  async outcome(execution: ActiveExecution, request: StartRequest): Promise<OwnEvent> {
    const { provider } = request.profile;
    const { conversation } = this.sessions;
    try {
      // First of all: whatever fails below, the next message finds the conversation that it belongs to.
      if (request.agentContext) conversation.open(request.agentContext);
      if (provider !== CODEX && !this.credentials.credentialFor(provider)) {
        return { type: 'failed', kind: 'credential-missing', detail: '' };
      }
      return await this.#converse(execution, request, await this.#prepare(execution, request));
    } catch (error) {
      this.sessions.cache?.stop();
      conversation.forget();
      return this.#failure(provider, error);
    }
  }

  async #prepare(execution: ActiveExecution, request: StartRequest): Promise<AgentSession> {
    const isSubscription = request.profile.provider === CODEX;
    if (isSubscription) await this.models.requireSubscription();
    await this.sessions.moveTo(request.workspaceDirectory);
    const session = await this.sessions.ensureSession(request);
    if (!isSubscription) return session;
    try {
      await this.models.signIn(execution.signal);
    } catch (error) {
      execution.trace('runtime', TRANSPORT_DIAGNOSTIC, { phase: 'auth', causes: transportCauses(error) });
      throw error;
    }
    return session;
  }

  async #converse(execution: ActiveExecution, request: StartRequest, session: AgentSession): Promise<OwnEvent> {
    // Nothing waits from here until the prompt is on its way, so the host cannot stop the execution unnoticed.
    execution.signal.throwIfAborted();
    const { agentContext, profile, cache, images = [] } = request;
    const conversation = agentContext && session.sessionManager;
    const prompt = prepareExecutionPrompt(conversation, request.prompt, agentContext, execution.executionId);
    execution.progress('Working…', { category: 'think', status: 'running' });
    const { systemPrompt, messages } = session;
    const { runtimeVersion } = this.environment;
    const programs = { runtimeVersion, platform: process.platform, node: process.version };
    const evidence = { systemPrompt, messages, prompt, profile, cache, ...programs };
    execution.trace('context', 'Effective instructions and conversation', evidence, MAX_CONTEXT_CHARS);
    if (images.length > 0 && !session.model.input.includes('image')) {
      const detail = 'The selected model does not support images. Choose a vision-capable model in Configuration.';
      return { type: 'failed', kind: 'model-unavailable', detail };
    }

    execution.inputs = new ExecutionInputs(session, (receipt) => execution.send({ type: 'input', receipt }));
    const attachments = [...images.map(({ name }) => name), ...(agentContext?.attachedFiles ?? []).map(fileName)];
    execution.recorder = new ConversationRecorder(execution, request.prompt, session.sessionManager, attachments);
    const pictures = images.map(({ data, mimeType }) => ({ type: 'image' as const, data, mimeType }));
    const answered = session.prompt(prompt, { images: pictures });
    execution.hearEarly();
    await answered;
    await execution.inputs.close();
    const { failure } = execution;
    if (execution.aborted || failure !== undefined) this.sessions.cache?.stop();
    this.sessions.cache?.report();
    return failure === undefined ? { type: 'completed' } : this.#failure(profile.provider, failure);
  }

  #failure(provider: string, error: unknown): OwnEvent {
    const message = error instanceof Error ? error.message : String(error);
    const kind = error instanceof ProfileError ? error.kind : classifyProviderError(message);
    return { type: 'failed', kind, detail: failureDetail(provider, message, this.credentials.all) };
  }
}
