import { type Model, streamWith } from '@ulmira/pi-runtime';

const signIn = { getAuth: async () => ({ auth: { apiKey: 'none' } }) };

/**
 * Asks the model something and answers in its place, so nothing leaves the machine. That loads what speaks the
 * provider's format, for which the first real question would wait.
 */
export async function rehearse(model: Model): Promise<void> {
  const fetch = async () => new Response('', { headers: { 'content-type': 'text/event-stream' } });
  const question = { role: 'user', content: 'Hi', timestamp: 0 } as const;
  const context = { systemPrompt: '', messages: [question], tools: [] };
  for await (const _ of streamWith(signIn)(model, context, { fetch }));
}
