import type { ImprovementEvolvedSchema, ImprovementEvolveSchema } from '../../contracts/improvement/evolution.js';
import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';
import { Refusal } from '../../contracts/operation.js';
import { cutText } from '../../kernel/text.js';
import type { ImprovableAgents } from '../improvable-agents.js';
import { assertSource } from '../versions/improvement-source.js';
import { type Diagnosis, diagnose } from './diagnosis.js';
import { fittingReply } from './fitting-reply.js';
import type { HighProfileEvolve, HighProfileEvolveResult } from './high-profile.js';
import { takeEdits } from './model-edits.js';
import { changesBetween, proposalOf, storeProposal } from './proposal.js';
import { computeLightweightScoreboard } from './scoreboard.js';
import { readSubject, requireReadable, type Subject } from './subject.js';

type Input = ImprovementEvolveSchema;
type Reply = ImprovementEvolvedSchema;

export interface EvolveServices {
  readonly agents: ImprovableAgents;
  readonly highProfileEvolve: HighProfileEvolve;
  /** Told of the agent's folder before a change is stored there, which may quote the observations. */
  readonly beforeStoring: (directory: string) => Promise<unknown>;
}

/** What is known of the agent once the model has answered. */
interface Review {
  readonly subject: Subject;
  readonly observations: readonly EvolveObservationSchema[];
  readonly diagnosis: Diagnosis;
  readonly answer: HighProfileEvolveResult;
  readonly summary: string;
}

/** Far more than the two sentences that the model is asked for. */
const MAX_SUMMARY_BYTES = 3_000;

/** Has a model work out a better version of the agent. What it proposes is stored for the user to look at. */
export async function evolve(
  services: EvolveServices,
  input: Input,
  observations: Review['observations'],
  signal: AbortSignal,
): Promise<Reply> {
  const subject = await readSubject(services.agents, input, signal);
  requireReadable(subject);
  const { agent, source, workspace, skills } = subject;
  const diagnosis = diagnose(subject, observations, input);
  const { signals, regime, scoreboardBefore } = diagnosis;
  const { request } = input;
  const reviewOnly = input.reviewOnly || asksForAdvice(request);
  const prompt = workspace.readPrompt();
  const question = { agent, request, reviewOnly, prompt, skills, observations, signals, regime, scoreboardBefore };
  const answer = await services.highProfileEvolve(question);
  assertSource(agent, source);
  if (!answer) {
    const detail = 'High profile evolution model is unavailable or returned no result.';
    throw new Refusal('RUNTIME_UNAVAILABLE', detail);
  }
  const summary = cutText(answer.reviewSummary, { jsonBytes: MAX_SUMMARY_BYTES }) || diagnosis.summary;
  const review: Review = { subject, observations, diagnosis, answer, summary };
  return reviewOnly || answer.reviewOnly ? advise(review) : propose(services, input, review);
}

const asksForAdvice = (request = ''): boolean => /\breview\s+only\b|僅檢視|只看建議/i.test(request);

const verdict = (reason: string): Reply['verdict'] => ({ accept: false, rollback: false, reason });

function advise({ subject, diagnosis, summary }: Review): Reply {
  const { regime, plan, signals, scoreboardBefore } = diagnosis;
  return fittingReply({
    agentId: subject.agent.id,
    mutated: false,
    summary: summary.startsWith('Review only:') ? summary : `Review only: ${summary}`,
    regime,
    plan,
    signals,
    reports: [],
    verdict: verdict('review_only'),
    scoreboardBefore,
    scoreboardAfter: scoreboardBefore,
    changedResources: [],
    improvement: null,
    applied: null,
  });
}

/** No score of the new version says how well it works: only a run of the agent can. */
async function propose(services: EvolveServices, input: Input, review: Review): Promise<Reply> {
  const { subject, observations, diagnosis, answer, summary } = review;
  const { workspace, agent } = subject;
  const { regime, plan, signals, scoreboardBefore } = diagnosis;
  const before = workspace.toAgentResources();
  const count = takeEdits(subject, answer);
  const changes = changesBetween(before, workspace.toAgentResources());
  const operator = `HighProfileLLM (${answer.modelLabel})`;
  const reply = fittingReply({
    agentId: agent.id,
    mutated: changes.length > 0,
    summary,
    regime,
    plan: {
      ...plan,
      operators: [...plan.operators, operator],
      artifact_scope: { ...plan.artifact_scope, prompts: 'rw' },
    },
    signals,
    reports: [{ operator_name: operator, count, details: { summary: answer.reviewSummary && summary } }],
    verdict: verdict(changes.length > 0 ? 'unverified_static_change' : 'no_changes'),
    scoreboardBefore,
    scoreboardAfter: computeLightweightScoreboard(workspace, observations),
    changedResources: changes.map(({ path }) => path),
    improvement: null,
    applied: null,
  });
  if (changes.length === 0) return reply;
  const proposal = proposalOf(subject, input, summary, changes);
  await services.beforeStoring(agent.directory);
  return { ...reply, ...(await storeProposal(services.agents, subject, proposal, input.autoApply)) };
}
