import { guides } from '../../contracts/agents/guides.js';
import { serve } from '../../contracts/serve.js';
import { guides as texts } from '../built-in-texts.js';

export const guideHandlers = () =>
  serve(guides, {
    'guides.list': async () => ({ guides: texts.map(({ topic, summary }) => ({ topic, summary })) }),
    'guides.read': async ({ topic }, { refuse }) =>
      texts.find((guide) => guide.topic === topic) ?? refuse('INTERNAL_ERROR', `There is no text for ${topic}.`),
  });
