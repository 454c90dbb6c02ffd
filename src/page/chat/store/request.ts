import type { ChatMessage } from './chat-message.js';
import type { ChatState } from './chat-state.js';

/** The message that goes to the agent. Without words of the user, it says what to do with the attachments. */
export function requestOf(
  text: string,
  { draftImages: images = [], draftFiles: files = [] }: Partial<Pick<ChatState, 'draftImages' | 'draftFiles'>> = {},
): ChatMessage {
  return {
    id: crypto.randomUUID(),
    role: 'user',
    text: text.trim() || wordless(images.length > 0, files.map(({ name }) => `work/uploads/${name}`).join(', ')),
    ...(images.length && { images }),
    ...(files.length && { files }),
  };
}

function wordless(hasImages: boolean, paths: string): string {
  if (!paths) return 'Please describe or analyze the attached images.';
  if (!hasImages) {
    return `The user uploaded file(s) to the working directory: ${paths}. Acknowledge the upload briefly and wait for the user's instructions on how to use the file(s); do not read, analyze, or assume any task yet.`;
  }
  return `Please describe or analyze the attached images. The user also uploaded file(s) to the working directory: ${paths}. Acknowledge the uploaded file(s) briefly and wait for the user's instructions on how to use them; do not read, analyze, or assume any task for the file(s) yet.`;
}
