import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../contracts/outputs/ui-preview.js';
import { type Bridge, HostRefusal } from '../shared/bridge.js';
import { contentOf, titleOf } from './describe-result.js';

/** The execution that has kept the preview. */
export interface PreviewOwner {
  agentId?: string | undefined;
  executionId?: string | undefined;
}

/** By execution and preview: what this page has saved. A conversation that is shown again need not know of it yet. */
const saves = new Map<string, OutputWriteResultSchema>();
const keyOf = ({ id }: UiPreview, { executionId }: PreviewOwner): string => `${executionId}:${id}`;

export const savedOf = (preview: UiPreview, owner: PreviewOwner) => saves.get(keyOf(preview, owner));

/** Saved again, by whomever, a preview stays the file that it became. */
export async function savePreview(
  api: Bridge,
  preview: UiPreview,
  owner: PreviewOwner,
): Promise<OutputWriteResultSchema> {
  const { agentId, executionId } = owner;
  const answer =
    agentId && executionId
      ? await api.invoke('sessions.saveResult', { agentId, executionId, previewId: preview.id })
      : await writePreview(api, preview);
  if (!answer.ok) throw new HostRefusal(answer.error);
  saves.set(keyOf(preview, owner), answer.data);
  return answer.data;
}

/** Nobody has kept it, so its content tells which one it is. */
async function writePreview(api: Bridge, preview: UiPreview) {
  const identity = await sha256(JSON.stringify(preview));
  const name = titleOf({ preview }, '')
    .replace(/[^\p{L}\p{N}-]+/gu, '-')
    .slice(0, 60)
    .replace(/[\ud800-\udbff]$/, '');
  const ending = preview.kind === 'report' ? '.ui.json' : '.md';
  const path = `saved-previews/${name || 'result'}-${identity.slice(0, 12)}${ending}`;
  return api.invoke('output.write', { path, content: contentOf(preview) }, `save-preview-${identity}`);
}

async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
