import type { ToolResult } from '@ulmira/pi-runtime';
import type { Envelope } from '../../contracts/failure.js';
import type { OutputDiagnosticsSchema, OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { consumeOutputPolishAllowance, type OutputPublisher } from './write-output-polish.js';

/** For a file that is published without further words. */
export const WRITE_NOTE =
  'Output published with layout/quality warnings in data.diagnostics.warnings. If this is your first draft and you can resolve these warnings using known facts without inventing data, revise and republish once; otherwise proceed.';

interface Published {
  /** What the model reads; the tool may add to it. */
  readonly envelope: Envelope;
  readonly output: OutputWriteResultSchema;
  /** Whether the model is to be asked for a better version. */
  readonly mayPolish: boolean;
}

/** Has the host publish a file. What the host refuses is a failure of the tool. */
export async function publishFile(
  publisher: OutputPublisher,
  callId: string,
  request: Record<string, unknown>,
  signal?: AbortSignal,
): Promise<Published> {
  const envelope = await publisher.writeOutput(callId, request, signal);
  const output = dataOf<OutputWriteResultSchema>(envelope);
  const executionId = publisher.executionId ?? output.attribution.executionId ?? undefined;
  const target = `file:${output.path}`;
  const mayPolish = consumeOutputPolishAllowance(publisher, executionId, target, hasWarnings(output));
  return { envelope, output, mayPolish };
}

/** What the host answered, or its refusal as an error, which the model reads whole. */
export function dataOf<Data>(envelope: Envelope): Data {
  if (!envelope.ok) throw new Error(JSON.stringify(envelope.error));
  return envelope.data as Data;
}

export const hasWarnings = ({ diagnostics }: { diagnostics?: OutputDiagnosticsSchema | undefined }): boolean =>
  (diagnostics?.warnings.length ?? 0) > 0;

/** The envelope with further fields, as text. */
export const receipt = (envelope: Envelope, more: Record<string, unknown>, details: unknown): ToolResult => ({
  content: [{ type: 'text', text: JSON.stringify({ ...envelope, ...more }) }],
  details,
});
