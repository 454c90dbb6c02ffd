import { randomUUID } from 'node:crypto';
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import { encoders, type ScriptedUsage, type WireFormat } from './scripted-provider-formats.js';
import { offeredTools, type SeenMessage, seenMessages } from './scripted-provider-requests.js';
import { refusalOf } from './scripted-provider-rules.js';

export type Step =
  | { text: string }
  /** `signature` ends the block; it is what the format has for it: a signature or encrypted reasoning. */
  | { thinking: string; signature?: string }
  /** Arguments that are a text are sent as they are: JSON that broke off. */
  | { call: string; arguments?: Record<string, unknown> | string; id?: string; signature?: string }
  | { usage: Partial<ScriptedUsage> }
  /** Ends the answer as if the output limit had been reached. */
  | { length: true }
  | { wait: number | Promise<unknown> }
  /** Breaks the connection in the middle of the answer. */
  | { cut: true }
  /** Ends the answer politely before it is complete, as a gateway does that has lost its provider. */
  | { end: true }
  /** Sends nothing more and keeps the connection open. */
  | { silence: true }
  /** Bytes as they are, for answers that no provider should give. */
  | { raw: string };

export interface Failure {
  status: number;
  headers?: Record<string, string>;
  /** An object is sent as JSON. Default: an error object that names the status. */
  body?: string | object;
}

/** The steps of one streamed answer, or an HTTP error in its place. */
export type Answer = Step[] | Failure;

export interface ScriptedRequest {
  format: WireFormat;
  path: string;
  headers: IncomingHttpHeaders;
  /** The key that came with the request, whatever header carries it. */
  key: string | undefined;
  // biome-ignore lint/suspicious/noExplicitAny: tests reach into bodies of five formats
  body: any;
  /** The same conversation in words for each format: system prompt, turns, tool results. */
  messages: SeenMessage[];
  tools: string[];
  /** The last thing that the user said. */
  prompt: string;
  /** Resolves when the other side has hung up or the answer is complete. */
  closed: Promise<void>;
}

export interface ScriptedProvider {
  /** Use as `baseUrl` of every format but mistral's, which is at `mistralUrl`. */
  readonly url: string;
  readonly mistralUrl: string;
  readonly requests: ScriptedRequest[];
  /** Model ids that `GET …/models` lists. */
  models: string[];
  /** Queues answers, one for each request to come. */
  script(...answers: Answer[]): void;
  /** Answers every request for which nothing is queued. */
  otherwise(respond: (request: ScriptedRequest) => Answer | Promise<Answer>): void;
  /** Queues one answer that says this. */
  say(text: string): void;
  /** Queues one answer that calls this tool. */
  call(tool: string, args?: Record<string, unknown>): void;
  fail(status: number, more?: Omit<Failure, 'status'>): void;
  /** Throws when a request came that no real provider would have taken. */
  close(): Promise<void>;
}

/**
 * A model provider on this machine that says what the test wants. A request without an answer gets HTTP 400, and so does
 * one that the real providers refuse.
 */
export async function startScriptedProvider(options: { port?: number } = {}): Promise<ScriptedProvider> {
  const queue: Answer[] = [];
  const requests: ScriptedRequest[] = [];
  const refusals: string[] = [];
  let respond: Parameters<ScriptedProvider['otherwise']>[0] = () => ({
    status: 400,
    body: { error: { message: 'The script has no answer left.', type: 'invalid_request_error', code: 'script_ended' } },
  });

  const server = createServer((incoming, outgoing) => {
    void serve(incoming, outgoing).catch((error: unknown) => {
      if (!outgoing.headersSent) outgoing.writeHead(500);
      outgoing.end(String(error));
    });
  });
  async function serve(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    if (incoming.method === 'GET' && /\/models(\?|$)/.test(incoming.url ?? '')) {
      outgoing.setHeader('content-type', 'application/json');
      outgoing.end(JSON.stringify({ object: 'list', data: provider.models.map((id) => ({ id, object: 'model' })) }));
      return;
    }
    const request = await readRequest(incoming, outgoing);
    if (!request) {
      outgoing.writeHead(404, { 'content-type': 'application/json' }).end('{"error":{"message":"Unknown path."}}');
      return;
    }
    requests.push(request);
    const refusal = refusalOf(request);
    if (refusal) {
      refusals.push(`${request.format}: ${refusal.message}`);
      return refuse({ status: 400, body: refusal.body }, outgoing);
    }
    const answer = queue.shift() ?? (await respond(request));
    if (Array.isArray(answer)) await stream(answer, request, outgoing);
    else refuse(answer, outgoing);
  }

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const provider: ScriptedProvider = {
    url: `${origin}/v1`,
    mistralUrl: `${origin}/mistral/v1`,
    requests,
    models: ['scripted'],
    script: (...answers) => void queue.push(...answers),
    otherwise(next) {
      respond = next;
    },
    say: (text) => void queue.push([{ text }]),
    call: (tool, args = {}) => void queue.push([{ call: tool, arguments: args }]),
    fail: (status, more) => void queue.push({ status, ...more }),
    async close() {
      await new Promise((resolve) => {
        server.close(resolve);
        server.closeAllConnections();
      });
      if (refusals.length > 0) throw new Error(`A provider would refuse this. ${refusals.splice(0).join('\n')}`);
    },
  };
  return provider;
}

function formatOf(path: string): WireFormat | undefined {
  if (path.endsWith('/chat/completions')) return path.startsWith('/mistral/') ? 'mistral' : 'completions';
  if (path.endsWith('/responses')) return 'responses';
  if (path.endsWith('/messages')) return 'messages';
  return path.includes(':streamGenerateContent') ? 'google' : undefined;
}

async function readRequest(incoming: IncomingMessage, outgoing: ServerResponse): Promise<ScriptedRequest | undefined> {
  const path = incoming.url ?? '/';
  const format = formatOf(path.split('?')[0] ?? path);
  if (!format) return undefined;
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Buffer);
  const body = JSON.parse(Buffer.concat(chunks).toString('utf8'));
  const messages = seenMessages(format, body);
  const { headers } = incoming;
  return {
    format,
    path,
    headers,
    key:
      headers.authorization?.replace(/^Bearer /, '') ?? String(headers['x-api-key'] ?? headers['x-goog-api-key'] ?? ''),
    body,
    messages,
    tools: offeredTools(body),
    prompt: messages.findLast((message) => message.role === 'user')?.text ?? '',
    closed: new Promise((resolve) => outgoing.once('close', resolve)),
  };
}

function refuse({ status, headers, body }: Failure, outgoing: ServerResponse): void {
  const content = body ?? { error: { message: `Scripted failure ${status}.`, type: 'scripted_error' } };
  outgoing.writeHead(status, { 'content-type': 'application/json', ...headers });
  outgoing.end(typeof content === 'string' ? content : JSON.stringify(content));
}

async function stream(steps: Step[], request: ScriptedRequest, outgoing: ServerResponse): Promise<void> {
  const usage: ScriptedUsage = { input: 10, output: 5, cacheRead: 0, cacheWrite: 0 };
  const encoder = encoders[request.format](String(request.body.model ?? 'scripted'), usage);
  let reason: 'stop' | 'toolUse' | 'length' = 'stop';
  outgoing.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
  outgoing.flushHeaders();
  for (const step of steps) {
    if (outgoing.destroyed) return;
    if ('text' in step) outgoing.write(encoder.text(step.text));
    else if ('thinking' in step) outgoing.write(encoder.thinking(step.thinking, step.signature));
    else if ('call' in step) {
      reason = 'toolUse';
      const { call: name, arguments: args = {}, id = `call_${randomUUID().slice(0, 8)}`, signature } = step;
      outgoing.write(encoder.call({ id, name, arguments: args, signature }));
    } else if ('usage' in step) Object.assign(usage, step.usage);
    else if ('length' in step) reason = 'length';
    else if ('wait' in step) await (typeof step.wait === 'number' ? delay(step.wait) : step.wait);
    else if ('raw' in step) outgoing.write(step.raw);
    else if ('silence' in step) return;
    else if ('end' in step) return void outgoing.end();
    else {
      // Waits until everything written so far has left, or the other side would miss it.
      await new Promise((resolve) => outgoing.write('', resolve));
      outgoing.destroy();
      return;
    }
  }
  outgoing.end(encoder.finish(reason, usage));
}
