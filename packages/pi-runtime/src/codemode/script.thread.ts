import { parentPort, workerData } from 'node:worker_threads';
import { newQuickJSWASMModuleFromVariant, newVariant, type QuickJSHandle, RELEASE_SYNC } from 'quickjs-emscripten';
import type { ScriptAnswer, ScriptEnd, ScriptMessage, ScriptTask } from './script-messages.js';
import { createWorld } from './script-world.js';

const PAGE = 64 * 1024;
const MAX_MEMORY = 64 * 1024 * 1024;
/** Questions wait outside of the script's own memory. */
const MAX_WAITING = 16 * 1024 * 1024;
/** What a question takes beside its text. */
const QUESTION = 1024;

const { code, store } = workerData as ScriptTask;
const post = (message: ScriptMessage) => parentPort?.postMessage(message);
/** Questions without an answer, and their sizes. */
const waiting = new Map<number, number>();
let waitingSize = 0;
let hasEnded = false;

// The engine's own limit does not count the memory that it has given out.
const wasmMemory = new WebAssembly.Memory({ initial: 256, maximum: MAX_MEMORY / PAGE });
const engine = await newQuickJSWASMModuleFromVariant(newVariant(RELEASE_SYNC, { wasmMemory }));
const vm = engine.newContext();

const ask = vm.newFunction('ask', (idHandle, textHandle, toolHandle) => {
  const [id, text, tool] = [vm.getNumber(idHandle), vm.getString(textHandle), vm.dump(toolHandle)];
  const size = text.length + QUESTION;
  if (waitingSize + size > MAX_WAITING) throw new Error('Too many calls at once. Wait for some of them first.');
  waiting.set(id, size);
  waitingSize += size;
  post({ question: { id, text, ...(tool !== undefined && { tool: String(tool) }) } });
});
const end = vm.newFunction('end', (text, isError, kept) => {
  finish({ text: vm.getString(text), isError: vm.dump(isError), store: kept && vm.dump(kept) });
});

function finish(result: ScriptEnd): void {
  if (!hasEnded) post({ end: result });
  hasEnded = true;
}

const call = (method: QuickJSHandle, ...args: QuickJSHandle[]) =>
  vm.unwrapResult(vm.callFunction(method, vm.undefined, ...args)).dispose();

/** Lets the script go on until it waits for an answer. */
function advance(step: () => void): void {
  try {
    step();
    vm.unwrapResult(vm.runtime.executePendingJobs());
    if (waiting.size === 0) finish({ text: 'The script waits for something that never comes.', isError: true });
  } catch (error) {
    finish({ text: String(error), isError: true });
  }
}

post('begun');
advance(() => {
  const create = vm.unwrapResult(vm.evalCode(`(${createWorld})`));
  const world = vm.unwrapResult(vm.callFunction(create, vm.undefined, ask, end, vm.newString(store)));
  const answer = vm.getProp(world, 'answer');
  // On the line of the script's own beginning, so that errors name its lines.
  const script = vm.unwrapResult(vm.evalCode(`(async (tools, search, store) => {${code}\n})`, 'script'));
  call(vm.getProp(world, 'run'), script);
  parentPort?.on('message', ({ id, text, isError }: ScriptAnswer) => {
    waitingSize -= waiting.get(id) ?? 0;
    waiting.delete(id);
    advance(() => {
      const [idHandle, textHandle] = [vm.newNumber(id), vm.newString(text)];
      call(answer, idHandle, textHandle, isError ? vm.true : vm.false);
      textHandle.dispose();
    });
  });
});
