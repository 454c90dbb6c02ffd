import type { AgentSession, StreamFunction } from '@ulmira/pi-runtime';

/** Something around the requests to models: gives the function that is asked in place of `request`. */
export type RequestLayer = (request: StreamFunction) => StreamFunction;

/** The last layer is the outermost: it is asked first, and what it adds to a request reaches those before it. */
export function layRequests({ agent }: Pick<AgentSession, 'agent'>, layers: readonly RequestLayer[]): void {
  agent.streamFunction = layers.reduce((request, layer) => layer(request), agent.streamFunction);
}
