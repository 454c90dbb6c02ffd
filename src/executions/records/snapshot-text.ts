import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { type ExecutionSnapshot, MAX_SNAPSHOT_BYTES } from '../../formats/execution-snapshot.js';
import { sha256 } from '../../kernel/json.js';
import { safeEvidence } from '../../kernel/redaction.js';

const MAX_CONTEXT_CHARS = 38_000_000;
const MAX_PROMPT_CHARS = 128_000;

export function snapshotText(context: AgentContext, prompt: string, secrets: readonly string[]): string {
  // Of skill credentials only the names are told, also of those too short to be looked for elsewhere.
  const skillEnv = Object.fromEntries(Object.keys(context.skillEnv ?? {}).map((name) => [name, '[REDACTED]']));
  const safe = safeEvidence({ ...context, ...(context.skillEnv && { skillEnv }) }, secrets, MAX_CONTEXT_CHARS);
  const snapshot: ExecutionSnapshot = {
    version: 1,
    context: JSON.parse(safe.data),
    prompt: safeEvidence(prompt, secrets, MAX_PROMPT_CHARS).data,
    promptHash: sha256(prompt),
    promptBytes: Buffer.byteLength(prompt),
  };
  const text = JSON.stringify(snapshot);
  if (Buffer.byteLength(text) > MAX_SNAPSHOT_BYTES) throw new Error('What the agent is told is too much to be kept.');
  return text;
}
