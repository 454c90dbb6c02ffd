import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentCheckSchema, AgentVerifySchema } from '../../contracts/agents/agent-verification.js';
import { selectedInputErrors } from './selected-inputs.js';

/** Whether the saved agent has what the user's task needs. `resources` are the texts that it would run with. */
export async function verifyAgentConfiguration(
  { enabledConnectors, defaultTask, outputRules, inputs, directory }: AgentRecordSchema,
  resources: ReadonlyMap<string, string>,
  { expectedConnectors, expectedInputs, requiresOutput }: AgentVerifySchema,
): Promise<AgentCheckSchema[]> {
  const [inputError] = await selectedInputErrors(directory, inputs);
  const registered = new Set(await Promise.all(inputs.map((input) => actualPath(directory, input))));
  const expected = await Promise.all(expectedInputs.map((input) => actualPath(directory, input)));
  return [
    ...expectedConnectors.map((id, index) => ({
      field: `expectedConnectors.${index}`,
      passed: enabledConnectors.includes(id),
      message: `Enable required connector ${id}; then guide account sign-in and application approval.`,
    })),
    {
      field: 'defaultTask',
      passed: defaultTask.trim() !== '',
      message: 'Save a concrete default task for prompt-free Run.',
    },
    {
      field: 'instructions',
      passed: resources.has('AGENTS.md'),
      message:
        'Shared instructions are optional; an empty AGENTS.md is valid. Put saved Run actions in defaultTask and delivery in outputRules. This check confirms the resource exists, not semantic correctness.',
    },
    ...(requiresOutput
      ? [
          {
            field: 'outputRules',
            passed: outputRules.trim() !== '',
            message:
              'Save the Run task output destination, format and overwrite/append behavior in outputRules. These requirements are not loaded in Chat.',
          },
        ]
      : []),
    {
      field: 'inputs',
      passed: !inputError,
      message:
        inputError?.message ?? 'Registered input paths are accessible now; this does not prove their content was read.',
    },
    ...expected.map((path, index) => ({
      field: `expectedInputs.${index}`,
      passed: registered.has(path),
      message: 'Register this required input path; putting a path only in task text does not grant file access.',
    })),
  ];
}

/** Where the path leads, so that a link and what it stands for are the same input. */
async function actualPath(directory: string, input: string): Promise<string> {
  const path = resolve(directory, input);
  return realpath(path).catch(() => path); // nothing is there yet
}
