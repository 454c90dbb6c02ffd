import type { z } from 'zod';
import type { WireFormat } from './scripted-provider-formats.js';
import { shapes } from './scripted-provider-shapes.js';

type Service = keyof typeof shapes;
// biome-ignore lint/suspicious/noExplicitAny: the shapes have looked at it before
type Body = any;
/** What the service says, and when. */
type Rule = readonly [refusal: string, isBroken: (body: Body, model: string) => boolean];

interface Request {
  readonly format: WireFormat;
  readonly path: string;
  readonly headers: { readonly 'user-agent'?: string | undefined; readonly originator?: unknown };
  readonly body: Body;
}

/** The refusal of a service that does not take a request, as it puts it; nothing when all is well. */
export function refusalOf({ format, path, headers, body }: Request): { message: string; body: object } | undefined {
  const sender = headers['user-agent'] ?? '';
  const service = sender.includes('ai-sdk/openrouter/') ? 'openrouter' : format;
  const refuse = (message: string) => ({ message, body: errors[format](message) });
  const { error } = shapes[service].safeParse(body);
  if (error?.issues[0]) return refuse(wordsFor(service, causeOf(error.issues[0])));

  const rules = [
    ...RULES[service],
    ...(sender.includes('ai-sdk/openai-compatible/') ? STRICT_TEMPLATE : []),
    ...(headers.originator ? SUBSCRIPTION : []),
  ];
  const model = body.model ?? /models\/([^:]+)/.exec(path)?.[1];
  const broken = rules.find(([, isBroken]) => isBroken(body, model));
  return broken && refuse(broken[0]);
}

const CALLS_WITHOUT_RESULTS: Record<Service, string> = {
  messages: '`tool_use` ids were found without `tool_result` blocks immediately after.',
  responses: 'No tool output found for function call.',
  completions:
    "An assistant message with 'tool_calls' must be followed by tool messages responding to each 'tool_call_id'.",
  openrouter:
    "An assistant message with 'tool_calls' must be followed by tool messages responding to each 'tool_call_id'.",
  mistral: 'Not the same number of function calls and responses',
  google:
    'Please ensure that the number of function response parts is equal to the number of function call parts of the function call turn.',
};
const inPairs = (service: Service): Rule => [CALLS_WITHOUT_RESULTS[service], (body) => !areInPairs(steps(body))];

const TOO_MANY_MARKS: Rule = [
  'A maximum of 4 blocks with cache_control may be provided.',
  (body) => JSON.stringify(body).split('"cache_control":').length > 5,
];
/** Claude thinks with a budget, as much as it likes, or both; the latest cannot be kept from it. */
const BY_BUDGET = /^claude-(3|(opus|sonnet|haiku)-4(-[0-5])?(-\d{8})?$)/;
const BY_ITSELF = /^claude-((opus|sonnet|haiku)-5-5|fable|mythos)/;
const ALWAYS = /^claude-((opus|sonnet)-5-5|fable|mythos)/;

const RULES: Record<Service, readonly Rule[]> = {
  messages: [
    inPairs('messages'),
    TOO_MANY_MARKS,
    ['messages: `tool_use` ids must be unique', (body) => hasTwice(steps(body).flatMap(({ call }) => call ?? []))],
    ['tools: Tool names must be unique.', ({ tools = [] }) => hasTwice(tools.map(({ name }: Body) => name))],
    [
      "tools.0.custom.input_schema.properties: Property keys should match pattern '^[a-zA-Z0-9_.-]{1,64}$'",
      ({ tools = [] }) =>
        tools.some(({ input_schema: { properties = {} } }: Body) =>
          Object.keys(properties).some((name) => !/^[\w.-]{1,64}$/.test(name)),
        ),
    ],
    [
      'Requests which have `tool_use` or `tool_result` blocks must define tools.',
      (body) => !body.tools && steps(body).some(({ call }) => call),
    ],
    [
      'This model does not support assistant message prefill. The conversation must end with a user message.',
      ({ messages }) => messages.at(-1).role !== 'user',
    ],
    [
      '`max_tokens` must be greater than `thinking.budget_tokens`.',
      ({ thinking, max_tokens }) => thinking?.budget_tokens >= max_tokens,
    ],
    [
      '"thinking.type.disabled" is not supported for this model.',
      ({ thinking }, model) => thinking?.type === 'disabled' && ALWAYS.test(model),
    ],
    [
      '"thinking.type.enabled" is not supported for this model. Use "thinking.type.adaptive" and "output_config.effort" to control thinking behavior.',
      ({ thinking }, model) => thinking?.type === 'enabled' && BY_ITSELF.test(model),
    ],
    [
      'adaptive thinking is not supported on this model',
      ({ thinking }, model) => thinking?.type === 'adaptive' && BY_BUDGET.test(model),
    ],
    [
      'Expected `thinking` or `redacted_thinking`, but found `tool_use`. When `thinking` is enabled, a final `assistant` message must start with a thinking block.',
      ({ thinking, messages }) =>
        thinking?.type === 'enabled' &&
        messages.at(-1).content[0].type === 'tool_result' &&
        !/thinking/.test(messages.at(-2).content[0].type),
    ],
  ],
  responses: [
    inPairs('responses'),
    [
      "Item of type 'reasoning' was provided without its required following item.",
      ({ input }) => input.some(({ type }: Body, at: number) => type === 'reasoning' && !isOfModel(input[at + 1])),
    ],
    [
      "Unsupported value: 'none' is not supported with this model.",
      ({ reasoning }, model) => reasoning?.effort === 'none' && /^(o\d|gpt-5(-|$)|codex)/.test(model),
    ],
  ],
  completions: [inPairs('completions')],
  openrouter: [inPairs('openrouter'), TOO_MANY_MARKS],
  mistral: [
    inPairs('mistral'),
    [
      "Unexpected role 'user' after role 'tool'",
      ({ messages }) =>
        messages.some(({ role }: Body, at: number) => role === 'user' && messages[at - 1]?.role === 'tool'),
    ],
    [
      'Expected last role User or Tool (or Assistant with prefix True) for serving but got assistant',
      ({ messages }) => messages.at(-1).role === 'assistant',
    ],
  ],
  google: [
    inPairs('google'),
    [
      'Please ensure that function call turn comes immediately after a user turn or after a function response turn.',
      ({ contents }) =>
        contents.some(({ role }: Body, at: number) => role === 'model' && contents[at - 1]?.role !== 'user'),
    ],
    [
      'Function call is missing a thought_signature in functionCall parts.',
      ({ contents }, model) =>
        /^gemini-[3-9]/.test(model) &&
        contents.some(({ parts }: Body) => {
          const first = parts.find((part: Body) => part.functionCall);
          return first && !first.thoughtSignature;
        }),
    ],
    [
      'Budget 0 is invalid. This model only works in thinking mode.',
      ({ generationConfig }, model) =>
        generationConfig?.thinkingConfig?.thinkingBudget === 0 && /^gemini-(2\.5-pro|[3-9])/.test(model),
    ],
    [
      'Thinking level is not supported for this model.',
      ({ generationConfig }, model) => generationConfig?.thinkingConfig?.thinkingLevel && /^gemini-[12]/.test(model),
    ],
  ],
};

/** Templates of local models, such as Gemma's and Mistral's, see the results of tools as words of the user. */
const STRICT_TEMPLATE: readonly Rule[] = [
  [
    'After the optional system message, conversation roles must alternate user/assistant/user/assistant/...',
    ({ messages }) => {
      const speakers = messages
        .filter(
          ({ role }: Body, at: number) => role !== 'system' && !(role === 'tool' && messages[at - 1].role === 'tool'),
        )
        .map(({ role }: Body) => role === 'assistant');
      return speakers.some((isModel: boolean, at: number) => isModel !== (at % 2 === 1));
    },
  ],
];

const SUBSCRIPTION: readonly Rule[] = [
  ['Instructions are required', ({ instructions }) => !instructions],
  ['Unsupported parameter: max_output_tokens', (body) => 'max_output_tokens' in body],
];

/** One part of a conversation: a call, its result, or somebody's words. */
interface Step {
  readonly call?: string;
  readonly result?: string;
  readonly role?: string;
}

function steps({ messages, input, contents }: Body): Step[] {
  return (messages ?? input ?? contents).flatMap((message: Body): Step[] => {
    const { role, type, call_id, tool_call_id, tool_calls = [], content, parts } = message;
    if (type === 'function_call') return [{ call: call_id }];
    if (type === 'function_call_output') return [{ result: call_id }];
    if (role === 'tool') return [{ result: tool_call_id }];
    const blocks = parts ?? (Array.isArray(content) ? content : []);
    const within = blocks.flatMap((block: Body): Step[] => {
      if (block.type === 'tool_use') return [{ call: block.id }];
      if (block.type === 'tool_result') return [{ result: block.tool_use_id }];
      if (block.functionCall) return [{ call: block.functionCall.id ?? block.functionCall.name }];
      if (block.functionResponse) return [{ result: block.functionResponse.id ?? block.functionResponse.name }];
      return [{ role }];
    });
    return [...(blocks.length === 0 ? [{ role }] : within), ...tool_calls.map(({ id }: Body) => ({ call: id }))];
  });
}

function areInPairs(conversation: Step[]): boolean {
  const open = new Set<string>();
  for (const { call, result, role } of conversation) {
    if (call) open.add(call);
    if ((result && !open.delete(result)) || (role === 'user' && open.size > 0)) return false;
  }
  return open.size === 0;
}

const isOfModel = (item: Body) =>
  item?.role === 'assistant' || item?.type === 'function_call' || item?.type === 'reasoning';
const hasTwice = (names: string[]) => new Set(names).size < names.length;

/** Of alternatives, the one that comes closest tells what is wrong. */
function causeOf(issue: z.core.$ZodIssue, above: PropertyKey[] = []): z.core.$ZodIssue {
  const path = [...above, ...issue.path];
  if (issue.code !== 'invalid_union' || issue.errors.length === 0) return { ...issue, path };
  const causes = issue.errors.flatMap(([first]) => (first ? [causeOf(first, path)] : []));
  return causes.sort((one, other) => other.path.length - one.path.length)[0] ?? issue;
}

function wordsFor(service: Service, issue: z.core.$ZodIssue): string {
  const place = issue.path.join('.');
  const unknown = issue.code === 'unrecognized_keys' ? issue.keys[0] : undefined;
  if (unknown === undefined) return `${place}: ${issue.message}`;
  if (service === 'google') {
    return `Invalid JSON payload received. Unknown name "${unknown}" at '${place}': Cannot find field.`;
  }
  const whole = [...issue.path, unknown].join('.');
  return service === 'messages' || service === 'mistral'
    ? `${whole}: Extra inputs are not permitted`
    : `Unknown parameter: '${whole}'.`;
}

const openai = (message: string) => ({ error: { message, type: 'invalid_request_error', param: null, code: null } });
const errors: Record<WireFormat, (message: string) => object> = {
  messages: (message) => ({ type: 'error', error: { type: 'invalid_request_error', message } }),
  responses: openai,
  completions: openai,
  mistral: (message) => ({ object: 'error', message, type: 'invalid_request_error', param: null, code: '3051' }),
  google: (message) => ({ error: { code: 400, message, status: 'INVALID_ARGUMENT' } }),
};
