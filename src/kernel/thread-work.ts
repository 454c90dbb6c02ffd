import { isMainThread, parentPort, type TransferListItem, workerData } from 'node:worker_threads';
import { Refusal } from '../contracts/operation.js';
import { CodedError } from './errors.js';

export type ThreadWork = Readonly<Record<string, (...args: never[]) => unknown>>;

/** What a thread is started for. */
export interface ThreadCall {
  readonly name: string;
  readonly args: readonly unknown[];
}

export type ThreadAnswer = { result: unknown } | { thrown: Thrown };

/** An error, which would lose its class and its own fields on the way. */
export interface Thrown {
  readonly message: string;
  readonly stack: string | undefined;
  readonly refusal?: ConstructorParameters<typeof Refusal>;
  readonly coded?: [code: string, detail: string, parameters: readonly string[]];
  /** Of a failure of the operating system, such as `EEXIST`. */
  readonly system?: Pick<NodeJS.ErrnoException, 'code' | 'path'>;
}

/** Offers functions to `threadOf`. The module that calls this is the program of the thread. */
export function threadWork<Work extends ThreadWork>(work: Work): Work {
  if (!isMainThread) void answer(work, workerData as ThreadCall);
  return work;
}

async function answer(work: ThreadWork, { name, args }: ThreadCall): Promise<void> {
  const post = (answer: ThreadAnswer, given?: TransferListItem[]) => parentPort?.postMessage(answer, given);
  try {
    const result = await work[name]?.(...(args as never[]));
    post({ result }, wholeBuffers(result)); // the thread ends now and has no use for them
  } catch (error) {
    post({ thrown: packed(error) });
  }
}

/** What can be given away. A small `Buffer` shares its memory with others. */
export function wholeBuffers(value: unknown): ArrayBuffer[] {
  if (value instanceof Uint8Array) {
    const { buffer, byteLength } = value;
    return buffer instanceof ArrayBuffer && buffer.byteLength === byteLength ? [buffer] : [];
  }
  if (typeof value !== 'object' || value === null) return [];
  return [...new Set(Object.values(value).flatMap(wholeBuffers))];
}

function packed(error: unknown): Thrown {
  const thrown: NodeJS.ErrnoException = error instanceof Error ? error : new Error(String(error));
  const { message, stack, code, path } = thrown;
  if (error instanceof Refusal) {
    return { message, stack, refusal: [error.code, error.detail, error.fields, error.amend] };
  }
  if (error instanceof CodedError) return { message, stack, coded: [error.code, error.detail, error.parameters] };
  return { message, stack, ...(typeof code === 'string' && { system: { code, path } }) };
}
