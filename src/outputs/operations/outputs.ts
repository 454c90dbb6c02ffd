import { basename } from 'node:path';
import type { AgentRequestContext } from '../../contracts/call.js';
import { MAX_JSON_BYTES } from '../../contracts/limits.js';
import { Refusal } from '../../contracts/operation.js';
import type { OutputAttributionSchema } from '../../contracts/outputs/output-result.js';
import { outputs as family } from '../../contracts/outputs/outputs.js';
import { jsonBytes } from '../../contracts/request.js';
import { serve } from '../../contracts/serve.js';
import type { OutputPlace } from '../output-store.js';
import { type OrphanServices, putOrphansAside } from '../removal/orphans.js';

export interface OutputServices extends OrphanServices {
  /** Undefined when the host runs without windows. */
  readonly outputDesktop:
    | {
        /** Asks the user for a place; null when there is none. */
        savePath(name: string): Promise<string | null>;
        /** Shows the file in the file manager. */
        reveal(file: string): Promise<void>;
      }
    | undefined;
}

/** Leaves room for the fields around the request. */
const MAX_WRITE_BYTES = MAX_JSON_BYTES - 180;

const authorOf = (agent: AgentRequestContext | undefined): OutputAttributionSchema =>
  agent
    ? {
        source: 'agent',
        agentId: agent.agentId,
        executionId: agent.executionId,
        connectionSources: agent.connectionSources,
      }
    : { source: 'user', agentId: null, executionId: null };

export function outputHandlers(services: OutputServices) {
  const { store, agents, outputs, outputDesktop } = services;
  /** A run keeps the output folder that it began with. */
  const placeOf = (agent: AgentRequestContext | undefined): OutputPlace =>
    agent ? { workspace: agent.workspace, configured: agent.root } : store.outputPlace();

  /** Where tidying up fails, what is there can be shown all the same. */
  const tidyUp = () =>
    putOrphansAside(services).catch((error) => console.error('Files of removed agents stay where they are:', error));

  return serve(family, {
    'output.write': async (request, { refuse, agent, key, sent }) => {
      if (jsonBytes(sent) > MAX_WRITE_BYTES) {
        refuse('INVALID_REQUEST', 'Output request exceeds 32 KiB. Reduce the document or embedded image size.');
      }
      const requestId = `${agent?.executionId ?? 'user'}:${key}`;
      return outputs.publish(placeOf(agent), request, { requestId, attribution: authorOf(agent) });
    },
    'output.stat': ({ path }, { agent }) => outputs.stat(placeOf(agent), path),
    'output.clean': (input) => outputs.clean(store.outputPlace(), input),
    'output.saveAs': async ({ path, destination }) => {
      await outputs.stat(store.outputPlace(), path); // before the user is asked for a place
      const chosen = destination ?? (await outputDesktop?.savePath(basename(path))) ?? null;
      if (chosen === null) return { saved: false, destination: null };
      return { saved: true, destination: await outputs.saveAs(store.outputPlace(), path, chosen) };
    },
    'output.reveal': async ({ path }) => {
      const unavailable = () => {
        throw new Refusal('OUTPUT_WRITE_FAILED', 'Desktop file manager is unavailable.');
      };
      const show = async (file: string) =>
        outputDesktop ? outputDesktop.reveal(file).catch(unavailable) : unavailable();
      await outputs.reveal(store.outputPlace(), path, show);
      return { revealed: true as const };
    },
    'output.delete': async (request) => {
      const archivePath = await outputs.delete(store.outputPlace(), request);
      return { path: request.path, archivePath, deleted: true as const };
    },
    'output.read': (input, { agent }) => outputs.read(placeOf(agent), input),
    'output.preview': (input, { agent }) => outputs.preview(placeOf(agent), input),
    'output.groups': async (input, { agent }) => {
      if (!agent && !input.cursor) await tidyUp();
      return outputs.groups(placeOf(agent), input, await agents.retainedIds());
    },
    'output.list': async (input, { agent }) => {
      if (!agent && !input.cursor) await tidyUp();
      return outputs.list(placeOf(agent), input);
    },
  });
}
