import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { wholeText } from '../../../tests/kit/whole-text.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { type CaseOutcomeSchema, EvaluationPlanSchema } from '../../contracts/improvement/evaluation.js';
import type { EvaluationPageSchema, ReportSchema } from '../../contracts/improvement/evaluations.js';
import { defaultSettings } from '../../contracts/settings/settings.js';
import type { Attempt } from './attempt.js';
import { Evaluations } from './evaluations.js';

const writer = { id: 'writer', ownership: 'user', revision: 1, bash: false, inputs: [], icon: null };
const plan = { agentId: 'writer', expectedRevision: 1, caseIds: ['file-summary'], tiers: ['medium'] };

/** Tests of agents over a real workspace. What an attempt comes to is for the test to say. */
class EvaluationLab {
  agent = { ...writer } as unknown as AgentRecordSchema;
  resources = new Map([['AGENTS.md', 'Count.']]);
  settings = structuredClone(defaultSettings);
  models = 'models';
  readonly attempts: Attempt[] = [];
  attempt = async (_attempt: Attempt): Promise<Partial<CaseOutcomeSchema>> => ({});
  evaluations = this.#open();

  private constructor(public workspace: string) {}

  static async open(): Promise<EvaluationLab> {
    const workspace = await mkdtemp(join(tmpdir(), 'evaluations-'));
    const lab = new EvaluationLab(workspace);
    onTestFinished(async () => {
      await lab.evaluations.close();
      await rm(workspace, { recursive: true });
    });
    return lab;
  }

  /** The application has been started again. */
  restart(version?: string): void {
    this.evaluations = this.#open(version);
  }

  #open(applicationVersion = '1.0.0'): Evaluations {
    return new Evaluations({
      applicationVersion,
      store: { get: () => this.settings, workspace: () => this.workspace },
      resources: { own: async () => ({ agent: this.agent, resources: this.resources }) },
      catalog: { destination: async () => null },
      modelsHash: async () => this.models,
      runAttempt: async (attempt) => {
        this.attempts.push(attempt);
        const { caseId, tier, attempt: number } = attempt;
        return {
          ...{ caseId, caseVersion: 1, tier, attempt: number, outcome: 'passed', cause: 'none', durationMs: 100 },
          ...{ toolErrors: 0, executionIds: [], checks: {}, failureCode: null, cost: null, tokens: 10 },
          ...(await this.attempt(attempt)),
        };
      },
    });
  }

  async requestFor(changes: object = {}) {
    const planned = EvaluationPlanSchema.parse({ ...plan, ...changes });
    const { fingerprint } = await this.evaluations.plan(planned);
    return { ...planned, expectedFingerprint: fingerprint, providerUsageApproved: true as const };
  }

  async start(key: string, changes: object = {}) {
    return this.evaluations.start(await this.requestFor(changes), key);
  }

  async ended(id: string) {
    await vi.waitFor(async () => expect(await this.evaluations.status(id)).not.toMatchObject({ status: 'running' }));
    return this.evaluations.status(id);
  }

  async report(id: string) {
    const text = await wholeText<EvaluationPageSchema>((offset, last) =>
      this.evaluations.result({ id, offset, expectedHash: last?.hash }),
    );
    return JSON.parse(text);
  }
}

test('a plan says what stands in the way, in one order, and changes nothing', async () => {
  const { evaluations, agent, ...lab } = await EvaluationLab.open();
  const blockersOf = async (changes: object) =>
    (await evaluations.plan(EvaluationPlanSchema.parse({ ...plan, ...changes }))).blockers;
  expect(await evaluations.plan(EvaluationPlanSchema.parse({ ...plan, repetitions: 3 }))).toMatchObject({
    ...{ valid: true, blockers: [], trials: 3, profiles: { medium: lab.settings.modelProfiles.medium } },
  });
  const twice = { caseIds: ['state-change', 'state-change'], repetitions: 3 };
  Object.assign(agent, { bash: true, inputs: ['/data'] });
  expect(await blockersOf(twice)).toEqual([
    expect.stringMatching(/^Bash evaluation/),
    expect.stringMatching(/^Selected external inputs/),
    expect.stringMatching(/^Duplicate cases/),
    'state-change does not apply to this Agent.',
    'state-change does not apply to this Agent.',
  ]);
  Object.assign(agent, { id: 'create-agent', ownership: 'system', bash: false, inputs: [] });
  expect(await blockersOf({ caseIds: ['agent-creation'] })).toEqual([]);
  expect(await blockersOf({ caseIds: ['preference-lifecycle', 'agent-creation'] })).toHaveLength(2);
  Object.assign(agent, { connectionSources: [{ connectionId: crypto.randomUUID(), capabilities: ['mail.read'] }] });
  expect(await blockersOf({ caseIds: ['agent-creation'] })).toEqual([
    expect.stringMatching(/^medium: .* behind HTTPS/),
  ]);
});

test('a result holds for exactly what was tried', async () => {
  const lab = await EvaluationLab.open();
  const { id } = await lab.start('first');
  await lab.ended(id);
  const isStale = async () => (await lab.evaluations.status(id)).stale;
  const { agent, resources, settings, models, workspace } = lab;
  const other = { ...settings.modelProfiles.medium, model: 'another' };
  const withProfile = (tier: string) => ({ ...settings, modelProfiles: { ...settings.modelProfiles, [tier]: other } });
  for (const [changes, stale] of [
    [{ agent: { ...agent, icon: 'emoji:📊' } }, false],
    [{ settings: withProfile('high') }, false],
    [{ settings: withProfile('medium') }, true],
    [{ agent: { ...agent, favorite: true, groupId: crypto.randomUUID(), revision: 2, updatedAt: 'later' } }, false],
    [{ agent: { ...agent, purpose: 'Count twice.' } }, true],
    [{ resources: new Map([['AGENTS.md', 'Count twice.']]) }, true],
    [{ models: 'others' }, true],
  ] as const) {
    Object.assign(lab, changes);
    expect(await isStale(), JSON.stringify(changes)).toBe(stale);
    Object.assign(lab, { agent, resources, settings, models, workspace });
  }
  expect(await isStale()).toBe(false);
  lab.restart('1.0.1');
  expect(await isStale()).toBe(true);
  expect((await lab.report(id)).matrix).toMatchObject([{ passed: 1, recommendation: expect.stringMatching(/^Stale/) }]);
  Object.assign(lab, { workspace: join(workspace, 'elsewhere') });
  await expect(isStale()).rejects.toMatchObject({ code: 'AGENT_NOT_FOUND' });
  Object.assign(lab, { workspace });
});

test('a report is the receipt of its start: during a run, after a restart, and when no more fit', async () => {
  const lab = await EvaluationLab.open();
  let end = () => {};
  lab.attempt = () =>
    new Promise((resolve) => {
      end = () => resolve({});
    });
  const request = await lab.requestFor();
  await expect(lab.evaluations.start(request, undefined)).rejects.toMatchObject({ code: 'AGENT_INVALID' });
  const [first, again] = await Promise.all([
    lab.evaluations.start(request, 'key'),
    lab.evaluations.start(request, 'key'), // a double click
  ]);
  expect(first).toMatchObject({ status: 'running', completedTrials: 0, plannedTrials: 1, stale: false });
  expect(again.id).toBe(first.id);
  await expect(lab.start('another')).rejects.toThrow('An evaluation is active. Inspect or cancel it first.');
  await expect(lab.start('key', { repetitions: 2 })).rejects.toThrow('used for a different request');
  expect(lab.evaluations.isBusy()).toBe(true);

  await vi.waitFor(() => expect(lab.attempts).toHaveLength(1));
  const killed = lab.evaluations;
  const file = join(lab.workspace, '.ruravo/evaluations', `${first.id}.json`);
  const asItWas = await readFile(file, 'utf8');
  lab.restart();
  expect(await lab.evaluations.start(request, 'key')).toMatchObject({ id: first.id, status: 'interrupted' });
  expect(await readFile(file, 'utf8')).toBe(asItWas);

  const report: ReportSchema = JSON.parse(asItWas);
  for (let count = 1; count < 100; count++) {
    const id = `00000000-0000-4000-8000-${String(count).padStart(12, '0')}`;
    await writeFile(file.replace(first.id, id), JSON.stringify({ ...report, id, keyHash: id, status: 'completed' }));
  }
  await expect(lab.start('new')).rejects.toThrow('Workspace report limit (100) reached');
  expect(await lab.evaluations.start(request, 'key')).toMatchObject({ id: first.id });
  end();
  await killed.close();
  expect(lab.attempts).toHaveLength(1);
});

test('whoever changes the agent after the plan is asked to plan again', async () => {
  const lab = await EvaluationLab.open();
  const request = await lab.requestFor();
  lab.resources = new Map([['AGENTS.md', 'Count twice.']]);
  await expect(lab.evaluations.start(request, 'key')).rejects.toThrow('plan again');
  lab.agent = { ...lab.agent, revision: 2 };
  await expect(lab.evaluations.start(request, 'key')).rejects.toThrow(
    'Agent revision changed; inspect and plan again.',
  );
  await expect(lab.start('key', { expectedRevision: 2, caseIds: ['state-change'] })).rejects.toThrow('does not apply');
  expect(lab.attempts).toEqual([]);
  expect(lab.evaluations.isBusy()).toBe(false);
});

test('attempts follow one another with the agent of the start; a stop keeps what was measured', async () => {
  const lab = await EvaluationLab.open();
  const { agent } = lab;
  lab.attempt = async ({ attempt, signal }) => {
    lab.agent = { ...agent, name: 'Changed meanwhile' };
    if (attempt === 1) return {};
    await new Promise((resolve) => signal.addEventListener('abort', resolve));
    return { outcome: 'cancelled', cause: 'cancelled', tokens: null };
  };
  const { id } = await lab.start('key', { tiers: ['high', 'medium'], repetitions: 3 });
  await vi.waitFor(() => expect(lab.attempts).toHaveLength(2));
  expect(await lab.evaluations.cancel(id)).toMatchObject({ status: 'cancelled', completedTrials: 2, plannedTrials: 6 });
  expect(lab.attempts.map(({ tier, attempt, tried }) => [tier, attempt, tried.agent])).toEqual([
    ['high', 1, agent],
    ['high', 2, agent],
  ]);
  lab.agent = agent;
  expect((await lab.report(id)).matrix).toEqual([
    expect.objectContaining({ tier: 'high', attempts: 2, passed: 1, blockedOrIncomplete: 1, measuredSuccessRate: 1 }),
    expect.objectContaining({ tier: 'medium', attempts: 0, measuredSuccessRate: null, tokens: null, durationMs: 0 }),
  ]);
});

test('costs are known when those of every attempt are, and a broken copy is an outcome', async () => {
  const lab = await EvaluationLab.open();
  const cost = { amount: 0.25, currency: 'USD', source: 'pi-estimate' } as const;
  lab.attempt = async () => ({ cost });
  const first = await lab.start('first', { repetitions: 2 });
  await lab.ended(first.id);
  expect((await lab.report(first.id)).matrix).toMatchObject([{ cost: { amount: 0.5 }, tokens: 20, durationMs: 200 }]);

  const log = vi.spyOn(console, 'error').mockReturnValue();
  lab.attempt = async ({ attempt }) => {
    if (attempt === 2) throw new Error('The disk is full.');
    return { cost };
  };
  const second = await lab.start('second', { repetitions: 3 });
  expect(await lab.ended(second.id)).toMatchObject({ status: 'completed', completedTrials: 3 });
  const { outcomes, matrix } = await lab.report(second.id);
  expect(outcomes[1]).toMatchObject({ outcome: 'blocked', cause: 'product', failureCode: 'EVALUATION_RUNNER_FAILED' });
  expect(matrix).toMatchObject([{ passed: 2, blockedOrIncomplete: 1, cost: null, tokens: null }]);
  log.mockRestore();
});

test('history shows five reports of the agent on a page, the newest first', async () => {
  const lab = await EvaluationLab.open();
  const ids: string[] = [];
  for (let count = 0; count < 7; count++) {
    const { id } = await lab.start(`key ${count}`);
    ids.unshift(id);
    await lab.ended(id);
  }
  const page = async (agentId: string, offset: number) => {
    const { reports, ...end } = await lab.evaluations.history({ agentId, offset });
    return [reports.map(({ id }) => id), end];
  };
  expect(await page('writer', 0)).toEqual([ids.slice(0, 5), { nextOffset: 5, complete: false }]);
  expect(await page('writer', 5)).toEqual([ids.slice(5), { nextOffset: null, complete: true }]);
  expect(await page('nobody', 0)).toEqual([[], { nextOffset: null, complete: true }]);
  const past = { id: String(ids[0]), offset: 1_000_000 };
  expect(await lab.evaluations.result(past)).toMatchObject({ content: '', nextOffset: null, complete: true });
});
