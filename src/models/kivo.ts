import { z } from 'zod';
import { CodedError } from '../kernel/errors.js';
import { fetchWhole } from '../kernel/fetch.js';

const KIVO_KEY = 'IBAHUNBT_MXG_JNT';
const LIMIT_MS = 3_000;
const MAX_BYTES = 256 * 1_024;

export interface KivoQuestion {
  readonly instructions: string;
  /** The admissible answers, each with what it stands for. */
  readonly criteria: Readonly<Record<string, string>>;
}

export interface KivoAnswer {
  readonly choice: string;
  /** From 0 to 1. */
  readonly confidence: number;
}

/** A hosted service for small, fast decisions. Everything must work without its answer. */
export interface Kivo {
  readonly enabled: boolean;
  /** Null for every kind of trouble; it never fails and never takes much longer than three seconds. */
  choose(state: object, question: KivoQuestion): Promise<KivoAnswer | null>;
}

const Reply = z.object({ model: z.string(), answers: z.record(z.string(), z.unknown()) });
const Answer = z.object({ type: z.literal('choice'), choice: z.string(), confidence: z.number().min(0).max(1) });

/** Reads the key and the address of the service once, from the environment of the launch. */
export function createKivo(env: Readonly<Record<string, string | undefined>> = process.env): Kivo {
  const key = env[KIVO_KEY]?.trim();
  const address = env.CORVADIN_BASE_URL?.trim().replace(/\/+$/, '');
  if (!key) return { enabled: false, choose: async () => null };
  if (!address) console.error('[kivo] CORVADIN_BASE_URL is not set: every question stays without an answer.');

  return {
    enabled: true,
    async choose(state, { instructions, criteria }) {
      if (!address) return null;
      try {
        const { status, body } = await fetchWhole(`${address}/v1/decide`, {
          method: 'POST',
          headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
          body: JSON.stringify({
            model: 'kivo-latest',
            state,
            questions: [{ label: 'answer', type: 'choice', instructions, criteria }],
          }),
          timeoutMs: LIMIT_MS,
          maxBytes: MAX_BYTES,
        });
        if (status < 200 || status > 299) throw new CodedError(String(status));
        const { model, answers } = Reply.parse(JSON.parse(body.toString('utf8')));
        const { data: answer } = Answer.safeParse(answers.answer);
        if (!answer || !Object.hasOwn(criteria, answer.choice)) return null;
        const { choice, confidence } = answer;
        console.error(`[kivo] ${model} confidence=${confidence.toFixed(2)}`);
        return { choice, confidence };
      } catch (error) {
        const reason = error instanceof CodedError ? error.code : error instanceof Error ? error.name : 'error';
        console.error(`[kivo] request failed: ${reason}`);
        return null;
      }
    },
  };
}

/** The service for one feature, as long as the user allows that. */
export const gatedKivo = (kivo: Kivo, isAllowed: () => boolean): Kivo => ({
  get enabled() {
    return isAllowed() && kivo.enabled;
  },
  choose: async (state, question) => (isAllowed() ? kivo.choose(state, question) : null),
});
