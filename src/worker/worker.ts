import { TRANSPORT_DIAGNOSTIC } from '../contracts/analysis.js';
import type { ExecutionMessageSchema } from '../contracts/execution-message.js';
import type { StartRequest, WorkerEvent, WorkerRequest } from '../contracts/worker-messages.js';
import { ActiveExecution, type OwnEvent } from './active-execution.js';
import { ConversationRecorder } from './conversation-recorder.js';
import { Credentials } from './credentials.js';
import { readEnvironment, type WorkerEnvironment } from './environment.js';
import { Exchanges } from './exchanges.js';
import { ExecutionInputs } from './execution-inputs.js';
import { CODEX, Models } from './models.js';
import { prepareExecutionPrompt } from './prompt/execution-prompt.js';
import { classifyProviderError, codexFailureDetail, ProfileError } from './provider-failure.js';
import { Sessions } from './sessions.js';
import { transportCauses } from './transport-diagnostics.js';

const MAX_CONTEXT_CHARS = 256_000;

/** Runs the executions of one target, one at a time, and hears the host meanwhile. */
export class Worker {
  private active: ActiveExecution | undefined;
  private last: Promise<void> = Promise.resolve();
  private readonly environment: WorkerEnvironment;
  private readonly credentials: Credentials;
  private readonly models: Models;
  private readonly exchanges = new Exchanges(() => this.active);
  private readonly sessions: Sessions;

  constructor(
    variables: Readonly<Record<string, string | undefined>>,
    private readonly post: (event: WorkerEvent) => void,
  ) {
    this.environment = readEnvironment(variables);
    this.credentials = new Credentials(variables);
    this.models = new Models(this.environment, this.credentials);
    const { environment, credentials, models, exchanges } = this;
    this.sessions = new Sessions({ environment, credentials, models, exchanges, active: () => this.active, post });
  }

  receive(request: WorkerRequest): void {
    switch (request.type) {
      case 'start':
        this.last = this.last.then(() => this.start(request));
        break;
      case 'abort':
        if (this.active?.executionId === request.executionId) this.abort(this.active);
        break;
      case 'input': {
        const { type, ...input } = request;
        this.submit(input);
        break;
      }
      case 'operation_result':
      case 'output_result':
      case 'ui_preview_result':
      case 'file_access_result':
      case 'disclosure_result':
        this.exchanges.receive(request);
        break;
      case 'cache_stop':
        this.sessions.cache?.stop();
        break;
    }
  }

  private abort(execution: ActiveExecution): void {
    this.sessions.cache?.stop();
    execution.abort();
    this.exchanges.stop();
    this.sessions.session?.abort();
  }

  private submit(input: ExecutionMessageSchema): void {
    const { executionId, messageId, mode } = input;
    const inputs = this.active?.executionId === executionId && !this.active.aborted ? this.active.inputs : undefined;
    if (inputs) inputs.submit(input);
    else {
      const receipt = { executionId, messageId, mode, status: 'rejected' } as const;
      this.post({ type: 'input', executionId, receipt });
    }
  }

  /** Ends with one terminal event, whatever happens. */
  private async start(request: StartRequest): Promise<void> {
    const { executionId, profile } = request;
    const execution = new ActiveExecution(executionId, this.post, this.credentials);
    this.active = execution;
    let outcome: OwnEvent;
    try {
      outcome = await this.run(execution, request);
    } catch (error) {
      this.sessions.cache?.stop();
      outcome = this.failure(profile.provider, error);
    }
    execution.send(execution.aborted ? { type: 'cancelled' } : outcome);
    await execution.inputs?.close();
    this.active = undefined;
  }

  private async run(execution: ActiveExecution, request: StartRequest): Promise<OwnEvent> {
    const { agentContext, profile, images = [] } = request;
    // First of all: whatever fails below, the next message finds the conversation that it belongs to.
    const conversation = agentContext && this.sessions.conversation.open(agentContext);
    const isSubscription = profile.provider === CODEX;
    if (isSubscription) await this.models.requireSubscription();
    else if (!this.credentials.credentialFor(profile.provider)) {
      return { type: 'failed', kind: 'credential-missing', detail: '' };
    }
    await this.sessions.moveTo(request.workspaceDirectory);
    const session = await this.sessions.ensureSession(request);
    if (isSubscription) await this.signIn(execution);
    if (execution.aborted) return { type: 'cancelled' };

    // Nothing waits from here until the prompt is on its way, so the host cannot stop the execution unnoticed.
    const prompt = prepareExecutionPrompt(conversation, request.prompt, agentContext, execution.executionId);
    execution.progress('Working…', { category: 'think', status: 'running' });
    const { systemPrompt, messages } = session;
    const { runtimeVersion } = this.environment;
    const program = { runtimeVersion, platform: process.platform, node: process.version };
    const context = { systemPrompt, messages, prompt, profile, cache: request.cache, ...program };
    execution.trace('context', 'Effective instructions and conversation', context, MAX_CONTEXT_CHARS);
    if (images.length > 0 && !session.model.input.includes('image')) {
      const detail = 'The selected model does not support images. Choose a vision-capable model in Configuration.';
      return { type: 'failed', kind: 'model-unavailable', detail };
    }
    execution.inputs = new ExecutionInputs(session, (receipt) => execution.send({ type: 'input', receipt }));
    execution.recorder = new ConversationRecorder(execution, request.prompt, session.sessionManager);
    await session.prompt(prompt, { images: images.map(({ data, mimeType }) => ({ type: 'image', data, mimeType })) });
    await execution.inputs.close();

    const { cache } = this.sessions;
    if (execution.aborted || execution.failure !== undefined) cache?.stop();
    cache?.report();
    return execution.failure === undefined ? { type: 'completed' } : this.failure(profile.provider, execution.failure);
  }

  private async signIn(execution: ActiveExecution): Promise<void> {
    try {
      await this.models.signIn(execution.signal);
    } catch (error) {
      execution.trace('runtime', TRANSPORT_DIAGNOSTIC, { phase: 'auth', causes: transportCauses(error) });
      throw error;
    }
  }

  private failure(provider: string, error: unknown): OwnEvent {
    const message = error instanceof Error ? error.message : String(error);
    const kind = error instanceof ProfileError ? error.kind : classifyProviderError(message);
    const detail = provider === CODEX ? codexFailureDetail(message) : this.credentials.redact(message);
    return { type: 'failed', kind, detail };
  }
}
