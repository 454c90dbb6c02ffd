import { type AssistantMessage, defineTool } from '@ulmira/pi-runtime';
import type { Envelope } from '../../contracts/failure.js';
import type { RequestLayer } from '../request-layers.js';
import { OperationCall } from './operation-call.js';
import { operationParameters } from './own-parameters.facts.js';
import type { OwnTool } from './own-tool.js';

/** Has the host carry out an operation for the tool call `callId`. */
export type InvokeOperation = (callId: string, request: OperationCall, signal?: AbortSignal) => Promise<Envelope>;

const name = 'ruruvevev';
/** What some of the texts that the model reads call the tool. */
const otherName = 'voprascli';

const description = [
  'Invoke application operations using JSON, without a shell.',
  'Discover a group with {"operation":"capabilities.list","input":{"group":"connections"}}.',
  'BEFORE invoking an unfamiliar operation, get its input contract with {"operation":"operations.describe","input":{"operation":"connections.read","section":"input"}}; substitute the desired operation name.',
  'Keep BOTH operation fields: the outer one selects the documentation tool, the inner one selects what to describe.',
  'Omitting section returns only a summary, not the input schema.',
  'Use section "examples" for valid calls.',
  'Convert CLI help such as --section input to this JSON form; do not pass command strings.',
  'On INVALID_REQUEST, inspect the exact input contract instead of guessing field names.',
  'If discovery still fails, report the error and stop rather than cycling through unrelated groups.',
  'Use for application information/configuration and supported actions; do not read internal state files.',
].join(' ');

/** The model's one road to what the application can do. A refused operation is an ordinary result, which it reads. */
export const createRuruvevevTool = (invoke: InvokeOperation): OwnTool =>
  defineTool({
    name,
    label: 'Manage vopras',
    description,
    parameters: operationParameters,
    executionMode: 'sequential',
    async execute(callId, args, signal) {
      const envelope = await invoke(callId, OperationCall.parse(args), signal);
      return { content: [{ type: 'text', text: JSON.stringify(envelope) }], details: envelope };
    },
  });

/** Lets calls by the other name reach the tool, as if the model had used the right one. */
export const acceptOtherName: RequestLayer = (request) =>
  async function* (...asked) {
    for await (const event of request(...asked)) {
      yield event.type === 'done' ? { ...event, message: withRightName(event.message) } : event;
    }
  };

function withRightName(message: AssistantMessage): AssistantMessage {
  const content = message.content.map((part) =>
    part.type === 'toolCall' && part.name === otherName ? { ...part, name } : part,
  );
  return { ...message, content };
}
