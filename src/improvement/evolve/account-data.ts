import type { ConnectedAccounts } from '../../connections/service.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import type { ModelDestinationSchema } from '../../contracts/connections/consent.js';
import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';

/** Who is to see what runs have made of account data. */
export interface Reader {
  /** Where the reviewing model is; null when account data must not go there. */
  readonly destination: () => Promise<ModelDestinationSchema | null>;
  /** An agent that asks would pass on what it hears, so it gets nothing of the user's accounts here. */
  readonly isAgentAsking: boolean;
}

/** Whether the user lets the reader see what a run has seen of these accounts. */
export async function mayReview(
  disclosure: ConnectedAccounts['disclosure'],
  reader: Reader,
  sources: ConnectionBindingsSchema,
  context: AgentContext | undefined,
): Promise<boolean> {
  if (reader.isAgentAsking || !context) return false;
  const destination = await reader.destination();
  if (!destination) return false;
  const connectionConsent =
    (await disclosure.captureApplication(destination, context.id)) ?? context.connectionConsent ?? null;
  const { selectedConnectionIds: _, ...anyTask } = context;
  return disclosure.authorize({ ...anyTask, connectionConsent }, destination, sources);
}

const LEFT_OUT =
  '(left out — this run worked with data of connected accounts, which the user does not share with this model)';

/** The observation without any text that the run was given or has written. */
export const withoutTexts = ({ task, trajectory, feedback }: EvolveObservationSchema): EvolveObservationSchema => ({
  task: { ...task, input: LEFT_OUT, metadata: { ...task.metadata, promptMissing: false, tailDiagnostics: [] } },
  trajectory: { ...trajectory, output: LEFT_OUT },
  feedback: { ...feedback, detail: LEFT_OUT },
});
