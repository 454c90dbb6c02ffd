import { setTimeout as wait } from 'node:timers/promises';
import { onTestFinished } from 'vitest';
import type { ExecutionStartSchema } from '../../src/contracts/executions/execution.js';
import type { ExecutionOutcomeSchema } from '../../src/contracts/executions/execution-outcome.js';
import { piPaths } from '../../src/contracts/paths.js';
import { Application } from '../kit/application.js';
import { type ScriptedProvider, startScriptedProvider } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';

export const API_KEY = 'sk-scripted-0123456789abcdef';

/** A real application whose agents run with a scripted provider. */
export class Workbench {
  private constructor(
    readonly application: Application,
    readonly provider: ScriptedProvider,
  ) {}

  static async open(environment: Record<string, string> = {}): Promise<Workbench> {
    const provider = await startScriptedProvider();
    onTestFinished(() => provider.close());
    const application = await Application.create({ OPENAI_API_KEY: API_KEY, ...environment });
    onTestFinished(() => application.remove());
    await writeModelsFile(piPaths(application.directory).agentDir, provider.url);
    await application.start();
    const profile = { provider: 'openai', model: 'scripted', thinkingLevel: 'off' } as const;
    await application.ask('settings.update', { modelProfiles: { high: profile, medium: profile, low: profile } });
    return new Workbench(application, provider);
  }

  /** The same provider for the agents of another application. */
  with(application: Application): Workbench {
    return new Workbench(application, this.provider);
  }

  /** Begins the next turn of the agent's conversation. */
  async start(prompt: string, agentId = 'dar-idovad'): Promise<ExecutionOutcomeSchema> {
    const { sessionId: expectedSessionId } = await this.application.ask('agents.state', { agentId });
    const target: ExecutionStartSchema['target'] = { id: agentId, name: agentId, kind: 'agent' };
    return this.application.ask('execution.start', { target, prompt, expectedSessionId });
  }

  async ended({ id: executionId }: { id: string }): Promise<ExecutionOutcomeSchema> {
    for (;;) {
      const outcome = await this.application.ask('execution.status', { executionId });
      if (outcome.status !== 'running') return outcome;
      await wait(10);
    }
  }

  /** A whole turn. */
  async say(prompt: string, agentId?: string): Promise<ExecutionOutcomeSchema> {
    return this.ended(await this.start(prompt, agentId));
  }
}
