import { EvolveObservationSchema } from '../../contracts/improvement/observation.js';

interface Told {
  readonly id?: string;
  readonly input?: string;
  readonly metadata?: Record<string, unknown>;
  readonly trajectory?: Record<string, unknown>;
  readonly feedback?: Record<string, unknown>;
}

export const observation = ({ id = 'a', input, metadata, trajectory, feedback = {} }: Told = {}) =>
  EvolveObservationSchema.parse({
    task: { id, input, metadata },
    trajectory: { task_id: id, ...trajectory },
    feedback,
  });

/** A run of the agent with this score, and nothing else to say. */
export const scored = (score: number, more: Told = {}) =>
  observation({ ...more, feedback: { score, success: score === 1, detail: 'seen', ...more.feedback } });

export const skill = (name: string, body = 'Look at each line of the list before the answer.') =>
  `---\nname: ${name}\ndescription: ${name} well\n---\n\n${body}\n`;
