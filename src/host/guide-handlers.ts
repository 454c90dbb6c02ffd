import { guides as texts } from '../agents/built-in-texts.js';
import type { guides } from '../contracts/guides.js';
import type { Handlers } from '../contracts/operation.js';
import type { Call } from './call.js';

export const guideHandlers: Handlers<typeof guides, Call> = {
  'guides.list': async () => ({ guides: texts.map(({ topic, summary }) => ({ topic, summary })) }),
  'guides.read': async ({ topic }, refuse) =>
    texts.find((guide) => guide.topic === topic) ?? refuse('INTERNAL_ERROR', `There is no text for ${topic}.`),
};
