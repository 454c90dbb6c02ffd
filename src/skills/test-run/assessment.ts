import { anyOf, safeEvidence } from '../../kernel/redaction.js';
import { cutText } from '../../kernel/text.js';

export interface Assessment {
  readonly status: 'passed' | 'failed';
  readonly summary: string;
  /** What would mend the skill; the user decides about it. */
  readonly repairProposal?: string;
}

interface Verdict {
  readonly status: 'passed' | 'failed';
  readonly summary: string;
  readonly repairProposal?: unknown;
}

const MAX_PROPOSAL_CHARS = 12_000;

/** What a model has found out. Its word counts only when it came to an end. */
export function assessSkillTestOutput(
  output: string,
  isComplete: boolean,
  secrets: readonly string[] = [],
): Assessment {
  const verdict = verdictOf(output);
  if (!verdict) {
    const summary = redactSkillTestText(output, secrets).trim();
    return {
      status: isComplete && claimsSuccess(output) ? 'passed' : 'failed',
      summary: summary || 'The model did not return a valid verification result.',
    };
  }
  const { status, summary, repairProposal: proposal } = verdict;
  return {
    status: isComplete ? status : 'failed',
    summary: redactSkillTestText(summary, secrets),
    ...(status === 'failed' &&
      typeof proposal === 'string' &&
      proposal !== '' && {
        repairProposal: cutText(redactSkillTestText(proposal, secrets), { units: MAX_PROPOSAL_CHARS }),
      }),
  };
}

function verdictOf(output: string): Verdict | undefined {
  const json = output
    .trim()
    .replace(/^```(?:json)?\s*/, '')
    .replace(/(?<!\s)\s*```$/, '');
  let value: unknown;
  try {
    value = JSON.parse(json);
  } catch {
    return undefined; // many models answer in prose all the same
  }
  if (typeof value !== 'object' || value === null) return undefined;
  const { status, summary } = value as Partial<Record<keyof Verdict, unknown>>;
  const isVerdict =
    (status === 'passed' || status === 'failed') && typeof summary === 'string' && summary.trim() !== '';
  return isVerdict ? (value as Verdict) : undefined;
}

const claimsSuccess = (output: string): boolean =>
  /\bSKILL_TEST_PASSED\b/.test(output) && !/(?:cannot|not|unable to)\s+report\s+`?SKILL_TEST_PASSED/i.test(output);

/** Hides secrets, also as they stand in JSON, and whatever else looks like one. */
export function redactSkillTestText(text: string, secrets: readonly string[]): string {
  const forms = new Set(secrets.filter(Boolean).flatMap((secret) => [secret, JSON.stringify(secret).slice(1, -1)]));
  const longestFirst = [...forms].sort((left, right) => right.length - left.length);
  const hidden = longestFirst.length > 0 ? text.replace(anyOf(longestFirst), '[REDACTED]') : text;
  return safeEvidence(hidden, secrets, Number.POSITIVE_INFINITY).data;
}
