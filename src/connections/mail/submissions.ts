import { z } from 'zod';
import { MailSubmissionSchema } from '../../contracts/connections/mail.js';
import { JsonStore } from '../../kernel/json-store.js';

/** Long enough to look into the Sent folder. */
const LIFE_MS = 7 * 24 * 3_600_000;

const KeptSchema = z.strictObject({ ...MailSubmissionSchema.shape, connectionId: z.uuid() });

/** What is being handed to mail servers. What stands here after a start may have gone out, and nobody was told. */
export class Submissions {
  readonly #store: JsonStore<z.output<typeof KeptSchema>[]>;
  readonly #running = new Set<string>();

  constructor(
    path: string,
    private readonly now: () => number,
  ) {
    this.#store = new JsonStore({ path, schema: z.array(KeptSchema), initial: () => [], durable: true });
  }

  /**
   * On disk before the server gets the first byte. A message that was sent takes the doubts about earlier ones along; of one
   * that was not, for which `send` gives nothing, no doubt stays.
   */
  async during<Sent>(connectionId: string, { draftId, to }: Submission, send: () => Promise<Sent>): Promise<Sent> {
    const startedAt = new Date(this.now()).toISOString();
    this.#running.add(draftId);
    try {
      await this.#store.update((kept) => [
        ...kept.filter((one) => Date.parse(one.startedAt) > this.now() - LIFE_MS),
        { draftId, connectionId, to, startedAt },
      ]);
      const sent = await send();
      const isSettled = (one: { connectionId: string; draftId: string }) =>
        sent === undefined ? one.draftId === draftId : one.connectionId === connectionId;
      await this.#store
        .update((kept) => kept.filter((one) => !isSettled(one)))
        .catch((error) => console.error('A mail still counts as doubtful:', error));
      return sent;
    } finally {
      this.#running.delete(draftId);
    }
  }

  async doubtful(connectionId: string): Promise<MailSubmissionSchema[]> {
    const kept = await this.#store.read();
    return kept.flatMap(({ connectionId: id, ...submission }) => {
      const isRecent = Date.parse(submission.startedAt) > this.now() - LIFE_MS;
      return id === connectionId && isRecent && !this.#running.has(submission.draftId) ? submission : [];
    });
  }

  async forget(connectionId: string): Promise<void> {
    if ((await this.#store.read()).some((one) => one.connectionId === connectionId)) {
      await this.#store.update((kept) => kept.filter((one) => one.connectionId !== connectionId));
    }
  }
}

type Submission = Pick<MailSubmissionSchema, 'draftId' | 'to'>;
