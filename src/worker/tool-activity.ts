import { type ActivityLabels, builtInTool } from '../contracts/agents/tools.js';
import type { ActivitySchema } from '../contracts/executions/activity.js';
import { isRecord } from '../contracts/json.js';
import { operationLabels } from './operations.facts.js';

/** What the user reads of a tool call while it runs, and what becomes of it. */
export interface ToolActivity {
  readonly category: ActivitySchema['category'];
  readonly running: string;
  readonly succeeded: string;
  readonly failed: string;
}

const labelsOfOperations: ReadonlyMap<string, ActivityLabels> = new Map(operationLabels);

/** The longest time that a command may take, in seconds. */
const LONGEST_COMMAND = 300;

const readOperation = /\.(read|list|inspect|query|compare|describe|status|help|check)$/;
const createOperation = /\.(save|write|create)$/;

function categoryFor(tool: string, operation = ''): ToolActivity['category'] {
  const known = builtInTool.get(tool)?.category;
  if (known) return known;
  if (readOperation.test(`.${operation}`)) return 'read';
  return createOperation.test(`.${operation}`) ? 'create' : 'action';
}

export function toolActivity(tool: string, args: unknown): ToolActivity {
  const { operation: named, input } = fields(args);
  const operation = tool === 'ruruvevev' ? identifier(named) : undefined;
  const category = categoryFor(tool, operation);

  const described = operation === 'operations.describe' && identifier(fields(input).operation);
  const purpose = described && labelsOfOperations.get(described)?.[0].slice(0, -1).toLowerCase();
  if (purpose) {
    return {
      category,
      running: `Reading instructions: ${purpose}…`,
      succeeded: `Instructions read: ${purpose}`,
      failed: `Could not read instructions: ${purpose}`,
    };
  }
  const subject = operation ?? identifier(tool) ?? 'tool';
  const [running, succeeded, failed] = (operation && labelsOfOperations.get(operation)) ||
    builtInTool.get(tool)?.labels || [`Running ${subject}…`, `${subject} finished`, `${subject} failed`];
  return { category, running, succeeded, failed };
}

/** What the application refused counts as failed, although the call itself went well. */
export const toolActivityOutcome = (result: unknown, isError: boolean): 'succeeded' | 'failed' =>
  isError || fields(fields(result).details).ok === false ? 'failed' : 'succeeded';

export function toolActivityResult(activity: ToolActivity, result: unknown, isError: boolean): string {
  if (toolActivityOutcome(result, isError) === 'succeeded') return activity.succeeded;
  const error = fields(fields(fields(result).details).error);
  const { timeoutSeconds: seconds } = error;
  const code = identifier(error.code);
  if (code === 'BASH_TIMEOUT' && typeof seconds === 'number' && seconds > 0 && seconds <= LONGEST_COMMAND) {
    return `Command timed out after ${seconds} seconds and was stopped`;
  }
  return code ? `${activity.failed} (${code})` : activity.failed;
}

const identifier = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[\w.-]{1,100}$/.test(value) ? value : undefined;

const fields = (value: unknown): Readonly<Record<string, unknown>> => (isRecord(value) ? value : {});
