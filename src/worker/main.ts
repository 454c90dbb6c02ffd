import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import type { WorkerEvent, WorkerRequest } from '../contracts/executions/worker-messages.js';
import { bindPiRuntime } from './pi-binding.js';

// Without a host nobody reads the results, and its successor may go on with the same conversation.
process.once('disconnect', () => process.exit());
if (!process.connected) process.exit();
setDefaultAutoSelectFamilyAttemptTimeout(1000); // Node gives an address 250 ms, in which far providers do not answer

const { RURAVO_PI_RUNTIME_ROOT } = process.env;
if (RURAVO_PI_RUNTIME_ROOT) bindPiRuntime(RURAVO_PI_RUNTIME_ROOT);
const { Worker } = await import('./worker.js'); // only now: it brings the runtime

/** A message that finds the channel closed is lost, and the process about to end. */
const post = (event: WorkerEvent) => void process.send?.(event, undefined, undefined, () => {});
const worker = new Worker(process.env, post);
process.on('uncaughtException', (error) => worker.noteLateError(error));
process.on('message', (request) => worker.receive(request as WorkerRequest));
post({ type: 'ready' });
