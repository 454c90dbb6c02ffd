import { createHash } from 'node:crypto';
import type { Model } from '../types.js';

/** Some formats refuse ids that others make. The same id always becomes the same text, so that prompts stay cached. */
export function wireCallId({ api }: Model, id: string): string {
  const accepted = api === 'mistral-conversations' ? /^[a-zA-Z0-9]{9}$/ : /^[\w-]{1,64}$/;
  return accepted.test(id) ? id : createHash('sha256').update(id).digest('hex').slice(0, 9);
}

/** A model may have called a tool by a name that no tool can have, and providers refuse to hear it again. */
export const wireToolName = (name: string): string => name.replace(/[^\w-]/g, '_').slice(0, 64) || 'unnamed';
