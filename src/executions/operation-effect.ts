import { OperationEffectSchema } from '../contracts/executions/tool-evidence.js';
import type { Envelope } from '../contracts/failure.js';

type Data = Record<string, unknown>;

/** What each operation's answer says of its effect. Others leave none. */
const effects: Readonly<Record<string, (data: Data) => unknown>> = {
  'agents.create': saved,
  'agents.update': saved,
  'agents.verify': ({ agentId, configurationPassed, ready }) => ({
    kind: 'agent-checked',
    agentId,
    configurationPassed,
    ready,
  }),
  'execution.start': trial,
  'execution.status': trial,
  'output.read': ({ attribution }) => {
    const { agentId, executionId } = asData(attribution);
    return { kind: 'output-read', agentId, executionId };
  },
};

/** What an operation of a running agent changed or looked at, when its answer tells. */
export function operationEffect(operation: string, result: Envelope): OperationEffectSchema | undefined {
  if (!result.ok || !Object.hasOwn(effects, operation)) return undefined;
  return OperationEffectSchema.safeParse(effects[operation]?.(asData(result.data))).data;
}

function saved({ id: agentId, name, revision }: Data) {
  return { kind: 'agent-saved', agentId, ...(typeof name === 'string' && { name }), revision };
}

function trial({ target, id: executionId, status }: Data) {
  return { kind: 'trial', agentId: asData(target).id, executionId, status };
}

const asData = (value: unknown): Data => (typeof value === 'object' && value !== null ? (value as Data) : {});
