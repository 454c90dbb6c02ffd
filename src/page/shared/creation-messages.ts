import { requestIn } from '../../contracts/executions/users-words.js';
import type { ChatViewMessage } from './chat-store.js';

type Message = Pick<ChatViewMessage, 'role' | 'text' | 'activity'>;

/** The first line of every message of the user that belongs to a request. */
export const creationMarker = (creationId: string): string => `[Connection setup ${creationId}]`;

/**
 * What a conversation that is about many things holds of one request: its marked messages and the replies to them. Where the
 * assistant only did something, there is nothing to read.
 */
export function creationMessages<Of extends Message>(messages: readonly Of[], creationId: string): Of[] {
  let isIncluded = false;
  return messages.filter((message) => {
    if (message.role === 'user') isIncluded = belongsTo(message, creationId);
    return isIncluded && !message.activity && message.text.trim() !== '';
  });
}

/** Whether the user has last spoken of this request, so that what the assistant does now is about it. */
export const isAsked = (messages: readonly Message[], creationId: string): boolean => {
  const asked = messages.findLast(({ role }) => role === 'user');
  return asked !== undefined && belongsTo(asked, creationId);
};

const belongsTo = ({ text }: Message, creationId: string): boolean => text.startsWith(creationMarker(creationId));

/** What the assistant is sent: the words of the user, and where they are from. */
export const requestText = (creationId: string, message: string): string =>
  `${creationMarker(creationId)}\n${message}\n\nSetup context: Read connections.creation.inspect for request ${creationId} ${context}`;

const context =
  "and guides.read topic connector-creation. Continue this existing request; do not create a duplicate. Save clarified needs, capability mappings and connector/account/setup links on it. Preserve requested access and target timing. If custom source settings exist, keep their transport, executable/base URL and authentication choice; resolve auto authentication from documentation. Never request credentials in chat. Establish a bounded read-only identity probe when authentication requires one, and explain unsupported operations rather than silently dropping them. The user is in the Connections setup workspace, which contains review, authentication, app access and trial controls. Ask follow-up questions here; do not ask the user to switch to Ask or another page. Never approve access, activate a definition, confirm a result or execute an external write on the user's behalf.";

/** The text of a message without all that was added to it. */
export function writtenText(text: string): string {
  const [written = ''] = text.split(/\n\n(?:Fixed setup|Setup) context:/, 1);
  return written.split('\n').slice(1).join('\n');
}

export const CONTINUE = 'Continue this saved setup.';
export const VERIFY = 'Verify this connection using the saved task: ';

/** `writtenText` for a conversation that is about other things too. */
export const withoutContext = (text: string): string =>
  /^\[Connection setup [^\]\n]+\]\n/.test(text) ? shownText({ role: 'user', text }) : (requestIn(text) ?? text);

/** In Markdown, where another line by itself goes on with the paragraph. */
const HARD_BREAK = '  \n';

/** What the user reads. Long instructions to the assistant are told in a few words. */
export function shownText({ role, text }: Message): string {
  if (role === 'assistant') return text;
  const written = writtenText(text);
  if (written.startsWith(CONTINUE)) return 'Set up this connection using my requirements and documentation.';
  if (!written.startsWith(VERIFY)) return written.replaceAll(/(?<!\n)\n(?!\n)/g, HARD_BREAK);
  const [task] = written
    .slice(VERIFY.length)
    .split(/\. (?:Ask for a concrete target if missing|Test target supplied by the user)/, 1);
  return `Try the task: ${task}`;
}
