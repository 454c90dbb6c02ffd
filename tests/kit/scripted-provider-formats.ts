/*
 * Writes one scripted answer as server-sent events in any of five wire formats. Each factory makes
 * an encoder for a single answer; its methods send nothing but return the text to send, which must
 * go out in the order of the calls, with `finish` last. The encoders for `responses` and
 * `messages` remember the open block, its index and whether the opening event is out, so an
 * encoder must not be shared between answers. The chat encoder serves two formats and counts only
 * its calls; the one for `google` keeps no state.
 */
import { randomUUID } from 'node:crypto';

/** The wire formats that the scripted provider answers in; a request's path tells which one is meant. */
export type WireFormat = 'completions' | 'mistral' | 'responses' | 'messages' | 'google';

/**
 * The four counts do not overlap: `input` leaves out what was read from or written to the cache.
 * With input 10, cacheRead 5 and cacheWrite 2, the chat and `responses` formats report 17 input
 * tokens, `messages` reports the three numbers apart, and `google` reports 15.
 */
export interface ScriptedUsage {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
}

export interface ScriptedCall {
  id: string;
  name: string;
  /**
   * A string is passed on unparsed, so a script can also send arguments that are not valid JSON.
   */
  arguments: Record<string, unknown> | string;
  /**
   * Only the `google` encoder sends this one.
   */
  signature?: string;
}

const argumentsText = ({ arguments: args }: ScriptedCall) => (typeof args === 'string' ? args : JSON.stringify(args));

/** Turns the steps of one answer into server-sent events. A text or thinking block stays open until something else begins. */
export interface Encoder {
  text(delta: string): string;
  /**
   * In `responses` and `messages` a signature also ends the block, so later thinking opens a new
   * one.
   */
  thinking(delta: string, signature?: string): string;
  call(call: ScriptedCall): string;
  finish(reason: 'stop' | 'toolUse' | 'length', usage: ScriptedUsage): string;
}

/**
 * The empty line ends the event; without it a reader would go on collecting.
 */
const event = (data: object) => `data: ${JSON.stringify(data)}\n\n`;
const typed = (data: { type: string }) => `event: ${data.type}\n${event(data)}`;

/** `usage` is what is known of it while the answer is written. */
export const encoders: Record<WireFormat, (model: string, usage: Readonly<ScriptedUsage>) => Encoder> = {
  // The same thought goes out under several names, so a client finds it whichever of them it
  // reads.
  completions: (model) =>
    chatEncoder(model, (text, signature) => ({
      reasoning_content: text,
      reasoning: text,
      ...(signature && { reasoning_details: [{ type: 'reasoning.text', index: 0, text, signature }] }),
    })),
  mistral: (model) =>
    chatEncoder(model, (text) => ({ content: [{ type: 'thinking', thinking: [{ type: 'text', text }] }] })),
  responses: responsesEncoder,
  messages: messagesEncoder,
  google: googleEncoder,
};

function chatEncoder(model: string, thought: (text: string, signature?: string) => object): Encoder {
  const id = `chatcmpl-${randomUUID()}`;
  let calls = 0;
  const chunk = (rest: object) =>
    event({ id, object: 'chat.completion.chunk', created: 1_700_000_000, model, ...rest });
  const delta = (delta: object, finish: string | null = null) =>
    chunk({ choices: [{ index: 0, delta, finish_reason: finish }] });
  return {
    text: (content) => delta({ role: 'assistant', content }),
    thinking: (text, signature) => delta(thought(text, signature)),
    call({ id, name, ...given }) {
      // Counted per answer: the pieces of one call share this index, by which the reader puts them
      // together.
      const index = calls++;
      // Cut into pieces of at most 200 characters, so 450 become 200, 200 and 50. The `s` flag
      // lets the dot match line breaks too, which would otherwise be lost. Empty arguments match
      // nothing and leave `first` as ''.
      const [first = '', ...rest] = argumentsText({ id, name, ...given }).match(/.{1,200}/gs) ?? [];
      const next = (text: string) => delta({ tool_calls: [{ index, function: { arguments: text } }] });
      const call = { index, id, type: 'function', function: { name, arguments: first } };
      // Only the first piece carries the id and the name; the others add to the arguments.
      return delta({ tool_calls: [call] }) + rest.map(next).join('');
    },
    finish(reason, usage) {
      const input = usage.input + usage.cacheRead + usage.cacheWrite;
      return (
        delta({ content: '' }, { stop: 'stop', toolUse: 'tool_calls', length: 'length' }[reason]) +
        chunk({
          choices: [{ index: 0, delta: {}, finish_reason: null }],
          usage: {
            prompt_tokens: input,
            completion_tokens: usage.output,
            total_tokens: input + usage.output,
            prompt_tokens_details: { cached_tokens: usage.cacheRead, cache_write_tokens: usage.cacheWrite },
          },
        }) +
        'data: [DONE]\n\n'
      );
    },
  };
}

function responsesEncoder(model: string): Encoder {
  const response = { id: `resp_${randomUUID()}`, object: 'response', created_at: 1_700_000_000, model };
  let sequence = 0;
  // Raised before an item is added, so the first item gets 0.
  let index = -1;
  let open: { type: 'message' | 'reasoning'; id: string; text: string; signature?: string } | undefined;
  // The number is taken when the text is built, not when it is sent. Events must therefore be
  // built in the order in which they go out, which is why the methods work out `before` first.
  const send = (type: string, rest: object) =>
    typed({ type, ...rest, sequence_number: sequence++ } as { type: string });
  let begun = false;
  // Gives the opening event once and '' afterwards. Each way into an answer calls it, even
  // `finish`, so an empty answer is opened too.
  const begin = () => {
    if (begun) return '';
    begun = true;
    return send('response.created', { response: { ...response, status: 'in_progress' } });
  };
  const close = () => {
    if (!open) return '';
    const { type, id, text, signature } = open;
    // Cleared after its fields are copied, so a second `close` adds nothing.
    open = undefined;
    if (type === 'message') {
      const item = { type, id, role: 'assistant', status: 'completed', content: [{ type: 'output_text', text }] };
      return send('response.output_item.done', { output_index: index, item });
    }
    // The signature travels as the encrypted content of the finished item, or null if there was
    // none.
    const item = { type, id, summary: [{ type: 'summary_text', text }], encrypted_content: signature ?? null };
    return (
      send('response.reasoning_summary_part.done', { item_id: id, output_index: index, summary_index: 0 }) +
      send('response.output_item.done', { output_index: index, item })
    );
  };
  const ensure = (type: 'message' | 'reasoning') => {
    if (open?.type === type) return '';
    // Must come before the index goes up, because the closing events still name the old item.
    const before = begin() + close();
    open = { type, id: `${type === 'message' ? 'msg' : 'rs'}_${randomUUID()}`, text: '' };
    index++;
    const item = type === 'message' ? { role: 'assistant', content: [] } : { summary: [], encrypted_content: null };
    return (
      before +
      send('response.output_item.added', { output_index: index, item: { type, id: open.id, ...item } }) +
      (type === 'reasoning'
        ? send('response.reasoning_summary_part.added', { item_id: open.id, output_index: index, summary_index: 0 })
        : '')
    );
  };
  return {
    text(delta) {
      const before = ensure('message');
      // `ensure` has set `open`, but the type checker cannot see that. The text is gathered
      // because the closing event repeats it whole.
      if (open) open.text += delta;
      return before + send('response.output_text.delta', { item_id: open?.id, output_index: index, delta });
    },
    thinking(delta, signature) {
      const before = ensure('reasoning');
      if (open) open.text += delta;
      if (open && signature) open.signature = signature;
      const rest = { item_id: open?.id, output_index: index, summary_index: 0, delta };
      return before + send('response.reasoning_summary_text.delta', rest) + (signature ? close() : '');
    },
    call(call) {
      const before = begin() + close();
      // The item has an id of its own; `call_id` is the one by which the tool's result refers back
      // to the call.
      const item = { type: 'function_call', id: `fc_${randomUUID()}`, call_id: call.id, name: call.name };
      const text = argumentsText(call);
      index++;
      return (
        before +
        send('response.output_item.added', {
          output_index: index,
          item: { ...item, arguments: '', status: 'in_progress' },
        }) +
        send('response.function_call_arguments.delta', { item_id: item.id, output_index: index, delta: text }) +
        send('response.function_call_arguments.done', { item_id: item.id, output_index: index, arguments: text }) +
        send('response.output_item.done', {
          output_index: index,
          item: { ...item, arguments: text, status: 'completed' },
        })
      );
    },
    finish(reason, usage) {
      const input = usage.input + usage.cacheRead + usage.cacheWrite;
      // Only "length" makes the answer incomplete. An answer that ends in tool calls is completed
      // like any other.
      const incomplete = reason === 'length';
      return (
        begin() +
        close() +
        send(incomplete ? 'response.incomplete' : 'response.completed', {
          response: {
            ...response,
            status: incomplete ? 'incomplete' : 'completed',
            incomplete_details: incomplete ? { reason: 'max_output_tokens' } : null,
            usage: {
              input_tokens: input,
              input_tokens_details: { cached_tokens: usage.cacheRead, cache_write_tokens: usage.cacheWrite },
              output_tokens: usage.output,
              output_tokens_details: { reasoning_tokens: 0 },
              total_tokens: input + usage.output,
            },
          },
        })
      );
    },
  };
}

function messagesEncoder(model: string, known: Readonly<ScriptedUsage>): Encoder {
  let index = -1;
  let open: 'text' | 'thinking' | undefined;
  let begun = false;
  const begin = () => {
    if (begun) return '';
    begun = true;
    // The output is not counted yet when the answer opens, so it stands at 1; `finish` gives the
    // real number. `read` is defined further down, which works because `begin` runs only after the
    // whole encoder is set up.
    const usage = { ...read(known), output_tokens: 1 };
    const message = { id: `msg_${randomUUID()}`, type: 'message', role: 'assistant', model, content: [], usage };
    return typed({ type: 'message_start', message } as { type: string });
  };
  const read = ({ input, cacheRead, cacheWrite }: ScriptedUsage) => ({
    input_tokens: input,
    cache_read_input_tokens: cacheRead,
    cache_creation_input_tokens: cacheWrite,
  });
  // Reads `index` at the time of the call, so a block must be closed before the index moves on.
  const block = (type: string, rest: object) => typed({ type, index, ...rest } as { type: string });
  const close = () => {
    if (!open) return '';
    open = undefined;
    return block('content_block_stop', {});
  };
  const ensure = (type: 'text' | 'thinking') => {
    if (open === type) return '';
    const before = begin() + close();
    open = type;
    index++;
    // The block starts with an empty field named after its type: `{ type: 'text', text: '' }`.
    return before + block('content_block_start', { content_block: { type, [type]: '' } });
  };
  return {
    text: (text) => ensure('text') + block('content_block_delta', { delta: { type: 'text_delta', text } }),
    // The signature is a delta of the thinking block, so it has to go out before the block is
    // closed.
    thinking: (thinking, signature) =>
      ensure('thinking') +
      block('content_block_delta', { delta: { type: 'thinking_delta', thinking } }) +
      (signature ? block('content_block_delta', { delta: { type: 'signature_delta', signature } }) + close() : ''),
    // The block is opened and closed here, and `open` stays undefined, so text that follows starts
    // a new block with the next index.
    call(call) {
      const before = begin() + close();
      index++;
      return (
        before +
        block('content_block_start', { content_block: { type: 'tool_use', id: call.id, name: call.name, input: {} } }) +
        block('content_block_delta', {
          delta: { type: 'input_json_delta', partial_json: argumentsText(call) },
        }) +
        block('content_block_stop', {})
      );
    },
    finish: (reason, usage) =>
      begin() +
      close() +
      typed({
        type: 'message_delta',
        delta: { stop_reason: { stop: 'end_turn', toolUse: 'tool_use', length: 'max_tokens' }[reason] },
        usage: { ...read(usage), output_tokens: usage.output },
      } as { type: string }) +
      typed({ type: 'message_stop' }),
  };
}

function googleEncoder(_model: string, known: Readonly<ScriptedUsage>): Encoder {
  // `cacheWrite` has no field here and is not part of the totals.
  const metadata = ({ input, output, cacheRead }: ScriptedUsage) => ({
    promptTokenCount: input + cacheRead,
    cachedContentTokenCount: cacheRead,
    candidatesTokenCount: output,
    totalTokenCount: input + cacheRead + output,
  });
  // Every chunk carries a usage with the output set to 1; the last one, from `finish`, has the
  // true count.
  const parts = (parts: object[]) =>
    event({
      candidates: [{ index: 0, content: { role: 'model', parts } }],
      usageMetadata: metadata({ ...known, output: 1 }),
    });
  return {
    text: (text) => parts([{ text }]),
    thinking: (text, signature) => parts([{ text, thought: true, ...(signature && { thoughtSignature: signature }) }]),
    // The arguments go out as they were given, not turned into text as in the other formats. The
    // call's id is not sent.
    call: ({ name, arguments: args, signature }) =>
      parts([{ functionCall: { name, args }, ...(signature && { thoughtSignature: signature }) }]),
    // A tool call ends with STOP as well; the client learns of it from the part itself.
    finish: (reason, usage) =>
      event({
        candidates: [{ index: 0, finishReason: reason === 'length' ? 'MAX_TOKENS' : 'STOP' }],
        usageMetadata: metadata(usage),
      }),
  };
}
