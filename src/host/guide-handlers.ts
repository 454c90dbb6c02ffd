import { guides as texts } from '../agents/built-in-texts.js';
import { guides } from '../contracts/guides.js';
import { serve } from './serve.js';

export const guideHandlers = () =>
  serve(guides, {
    'guides.list': async () => ({ guides: texts.map(({ topic, summary }) => ({ topic, summary })) }),
    'guides.read': async ({ topic }, refuse) =>
      texts.find((guide) => guide.topic === topic) ?? refuse('INTERNAL_ERROR', `There is no text for ${topic}.`),
  });
