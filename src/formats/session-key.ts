import { isCodemodeEnabled } from '../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { sha256 } from '../kernel/json.js';

type Tools = Pick<AgentContext, 'coding' | 'codemode'>;

/** Conversations with the same key were held with the same kind of tools; only those can be continued. */
export const sessionCompatibilityKey = (context: Tools): string =>
  `resources-v2:${sha256(JSON.stringify({ coding: context.coding ?? null, codemode: isCodemodeEnabled(context) }))}`;

/** The key of conversations from before, when consent and model were part of it. */
export function legacySessionCompatibilityKey(
  context: Tools & Pick<AgentContext, 'connectionConsent'>,
  { provider, model }: { readonly provider: string; readonly model: string },
): string {
  const { codemode, connectionConsent: consent } = context;
  const coding = context.coding ?? null;
  const chosen = codemode !== undefined && codemode !== (coding !== null);
  return sha256(
    JSON.stringify({
      version: 1,
      coding,
      ...(chosen && { codemode }),
      disclosure: consent ? { consent, provider, model } : null,
    }),
  );
}
