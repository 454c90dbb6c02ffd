import type { UiPreview } from '../../contracts/outputs/ui-preview.js';
import { sha256 } from '../../kernel/json.js';
import { cutText } from '../../kernel/text.js';

/** The file that a preview becomes. The same preview becomes the same file, whoever asks again and when. */
export function savedPreview(executionId: string, preview: UiPreview) {
  const identity = sha256(`${executionId}:${JSON.stringify(preview)}`);
  const { title, ending, content } =
    preview.kind === 'report'
      ? { title: preview.report.title, ending: '.ui.json', content: JSON.stringify(preview.report) }
      : { title: preview.title, ending: '.md', content: preview.content };
  const name = cutText(title.replace(/[^\p{L}\p{Nd}-]+/gu, '-'), { units: 60 }) || 'result';
  return {
    requestId: `preview:${identity}`,
    path: `saved-previews/${name}-${identity.slice(0, 12)}${ending}`,
    content,
  };
}
