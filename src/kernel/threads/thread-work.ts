import { isMainThread, parentPort } from 'node:worker_threads';
import { Refusal } from '../../contracts/operation.js';
import { CodedError } from '../errors.js';

export type ThreadWork = Readonly<Record<string, (...args: never[]) => unknown>>;

export interface ThreadCall {
  readonly name: string;
  readonly args: readonly unknown[];
  /** The thread ends after this call: it can give the bytes of its results away. */
  readonly isLast?: true;
}

export type ThreadAnswer = { result: unknown } | { thrown: Thrown };

/** An error, which would lose its class and its own fields on the way. */
export interface Thrown {
  readonly message: string;
  readonly stack: string | undefined;
  readonly refusal?: ConstructorParameters<typeof Refusal>;
  readonly coded?: [code: string, detail: string, parameters: readonly string[]];
  /** What is kept of a failure of the operating system, such as `EEXIST`. */
  readonly system?: Pick<NodeJS.ErrnoException, 'code' | 'path'>;
}

/** Says to a process that it was started for one call. */
export const ONE_CALL = 'one-call';

/**
 * Offers functions to `threadOf`, `LastingThread` and `processOf`. The module that calls this is the program of the thread
 * or the process.
 */
export function threadWork<Work extends ThreadWork>(work: Work): Work {
  if (isMainThread) {
    if (process.argv[2] !== ONE_CALL) return work;
    process.once('disconnect', () => process.exit());
    process.on('message', (call: ThreadCall) => void answer(work, call)); // it must not end before its answer has left
    return work;
  }
  parentPort?.on('message', (call: ThreadCall) => void answer(work, call));
  return work;
}

async function answer(work: ThreadWork, { name, args, isLast }: ThreadCall): Promise<void> {
  const post = (answer: ThreadAnswer, given: ArrayBuffer[] = []) =>
    parentPort ? parentPort.postMessage(answer, given) : process.send?.(answer);
  try {
    const result = await work[name]?.(...(args as never[]));
    post({ result }, isLast && wholeBuffers(result));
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
