import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { WorkerEventOf } from '../contracts/executions/worker-messages.js';
import { type Envelope, failure } from '../contracts/failure.js';
import { MAX_JSON_BYTES } from '../contracts/limits.js';
import { Refusal } from '../contracts/operation.js';
import type {
  OutputAttributionSchema,
  OutputDiagnosticsSchema,
  OutputWriteResultSchema,
} from '../contracts/outputs/output-result.js';
import {
  GeneratedOutputSchema,
  type OutputPublishSchema,
  OutputWriteSchema,
} from '../contracts/outputs/output-write.js';
import { type UiPreview, UiPreviewSchema } from '../contracts/outputs/ui-preview.js';
import { diagnoseUiPreview } from '../contracts/reports/diagnostics/ui-preview.js';
import { jsonBytes } from '../contracts/request.js';
import type { FileAccessAuthorizer } from './access/authorities.js';
import type { Execution } from './execution.js';
import type { WorkerPool } from './workers/worker-pool.js';

interface Place {
  readonly workspace: string | undefined;
  readonly configured: string;
}

/** The shared output folder, as running agents use it. */
export interface AgentOutputs {
  /** The absolute path at which a request would write. */
  fileOf(place: Place, request: OutputWriteSchema): Promise<string>;
  publish(
    place: Place,
    request: OutputPublishSchema,
    options: {
      /** The same request under the same id is written once. */
      readonly requestId: string;
      readonly attribution: OutputAttributionSchema;
      readonly isCancelled: () => boolean;
    },
  ): Promise<OutputWriteResultSchema>;
  /** Tells of every write, whoever made it, until the returned function is called. */
  subscribe(listener: (output: OutputWriteResultSchema) => void): () => void;
}

/** Results that agents show without saving them. */
export interface AgentPreviews {
  /** Keeps the result with the execution. */
  capture(agentId: string, executionId: string, preview: UiPreview): Promise<void>;
}

/** What fits a reply together with the fields around it. */
const MAX_REQUEST_BYTES = MAX_JSON_BYTES - 180;

/** Relays what agents publish and show. What failed last, an execution cannot end well with. */
export class PublishedResults {
  constructor(
    private readonly workers: WorkerPool,
    private readonly publish: (event: ExecutionEvent) => void,
    private readonly places: {
      readonly outputs?: AgentOutputs | undefined;
      readonly previews?: AgentPreviews | undefined;
      readonly fileAccess?: FileAccessAuthorizer;
      readonly isDiagnosed?: () => boolean;
    },
  ) {}

  async write(execution: Execution, { callId, input }: WorkerEventOf<'output_write'>): Promise<void> {
    let result: Envelope;
    try {
      result = { ok: true, data: await this.#write(execution, callId, input) };
      execution.outputFailure = null;
    } catch (error) {
      const refusal = error instanceof Refusal ? error : unexpected(error);
      const { code, detail, fields, amend } = refusal;
      result = { ok: false, error: { ...failure(code, 'output.write', [...fields], detail).error, ...amend } };
      const advice = amend?.nextActions?.find(({ type }) => type === 'human')?.value;
      execution.outputFailure = { code, message: [detail, advice].filter(Boolean).join(' ') };
    }
    this.workers.send(execution.target.id, { type: 'output_result', executionId: execution.id, callId, result });
  }

  async #write(execution: Execution, callId: string, input: Record<string, unknown>): Promise<OutputWriteResultSchema> {
    const {
      id: executionId,
      target,
      outputDirectory: configured,
      workspaceDirectory: workspace,
      agentContext,
    } = execution;
    const { outputs } = this.places;
    if (!outputs || configured === undefined || !execution.isWorking) {
      throw new Refusal('OUTPUT_WRITE_FAILED', 'Output publication is unavailable for this execution.');
    }
    if (jsonBytes(input) > MAX_REQUEST_BYTES) {
      throw new Refusal(
        'INVALID_REQUEST',
        'Output request exceeds 32 KiB; reduce document/image size, or use smaller append chunks for text.',
      );
    }
    const { pathBase, ...request } = input;
    const placed = pathBase === 'shared' ? request : { ...request, agentId: target.id };
    const place = { workspace, configured };
    const publication = publicationOf(placed);
    if ('mode' in publication && publication.mode !== 'override') {
      await this.#refuseUnreadable(execution, await outputs.fileOf(place, publication));
    }
    return outputs.publish(place, publication, {
      requestId: `agent:${executionId}:${callId}`,
      attribution: {
        source: 'agent',
        agentId: target.id,
        executionId,
        ...(agentContext && { connectionSources: agentContext.connectionSources ?? [] }),
      },
      isCancelled: () => !execution.isWorking,
    });
  }

  /** Whoever changes a part of a text is told what of it was found. */
  async #refuseUnreadable(execution: Execution, file: string): Promise<void> {
    const { agentContext: context } = execution;
    if (!context || (await this.places.fileAccess?.(context, [file], execution))) return;
    throw new Refusal('AGENT_PROTECTED', UNREADABLE);
  }

  async show(execution: Execution, { callId, preview }: WorkerEventOf<'ui_preview'>): Promise<void> {
    const result = await this.#show(execution, preview);
    this.workers.send(execution.target.id, { type: 'ui_preview_result', executionId: execution.id, callId, result });
  }

  async #show(execution: Execution, candidate: Record<string, unknown>): Promise<Envelope> {
    const { id: executionId, target } = execution;
    const fits = execution.isWorking && jsonBytes(candidate) <= MAX_REQUEST_BYTES;
    const preview = fits ? UiPreviewSchema.safeParse(candidate).data : undefined;
    const { previews } = this.places;
    if (!previews || !preview) return failure('INVALID_REQUEST', 'render_ui', ['preview']);
    const diagnostics = this.#diagnose(preview);
    try {
      await previews.capture(target.id, executionId, preview);
    } catch (error) {
      console.error(`A preview of execution ${executionId} could not be kept:`, error);
      const detail = 'Could not retain this preview. Retry before claiming success.';
      return failure('INVALID_REQUEST', 'render_ui', [], detail);
    }
    this.publish({ type: 'ui_preview', executionId, preview });
    execution.outputFailure = null;
    return { ok: true, data: { saved: false, previewId: preview.id, ...(diagnostics && { diagnostics }) } };
  }

  #diagnose(preview: UiPreview): OutputDiagnosticsSchema | undefined {
    try {
      return this.places.isDiagnosed?.() === false ? undefined : diagnoseUiPreview(preview);
    } catch {
      return undefined; // advice only: the preview is shown without it
    }
  }
}

const UNREADABLE =
  'This file holds what this Agent may not read, so it changes no part of it. Publish a file of your own instead.';

/** The worker has checked it too, but extensions run there. */
function publicationOf(request: Record<string, unknown>): OutputPublishSchema {
  const schema = 'artifact' in request ? GeneratedOutputSchema : OutputWriteSchema;
  const { data, error } = schema.safeParse(request);
  if (data) return data;
  const fields = error.issues.map(({ path }) => path.join('.') || 'input');
  throw new Refusal('INVALID_REQUEST', undefined, [...new Set(fields)]);
}

function unexpected(error: unknown): Refusal {
  console.error('An output could not be written:', error);
  return new Refusal('OUTPUT_WRITE_FAILED', undefined, [], { partialState: 'unknown' });
}
