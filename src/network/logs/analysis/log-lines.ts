import type { ParsedLine } from './event.js';
import { embeddedMessage, fromPriority } from './message-parts.js';

/** As syslog has always written it, or as most systems write it to their files today. */
const TIME =
  /[A-Z][a-z]{2} {1,2}\d{1,2}(?: \d{4})? \d\d:\d\d:\d\d(?:\.\d{1,9})?|\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:[.,]\d{1,9})?(?:Z|[+-]\d\d:?\d\d)/;
const HEADER = new RegExp(`^(?:<(\\d{1,3})>)?(${TIME.source}) (\\S{1,255}) (.*)$`, 's');
/** Of RFC 5424, up to the structured data. */
const NEWER_HEADER = /^<(\d{1,3})>1 (\S{1,64}) (\S{1,255}) (\S{1,48}) \S{1,128} \S{1,32} (.*)$/s;
/** A number alone is how some switches count their messages. */
const TAG = /^(?!\d+[[:])([\w.-]+)(?:\[\d+\])?:(.*)$/s;
/** One element after the other, or "-" for none. Within quotes, a backslash keeps what follows from ending them. */
const STRUCTURED_DATA = /^(?:-|(?:\[(?:[^"\]]|"(?:[^"\\]|\\.)*")*\])+)(?: |$)/s;

/** journalctl writes the further lines of a message below its beginning, and no header is shorter than this. */
const FURTHER_LINE = /^ {20,}(?=\S)/;

/** A line of a log file, after the one `above` it. What is written in no known way stays as it is. */
export function parseLine(line: string, above?: ParsedLine): ParsedLine {
  if (above?.parseState === 'parsed' && FURTHER_LINE.test(line)) {
    const message = line.trim();
    return { ...above, raw: line, message: above.app === undefined ? message : `${above.app}: ${message}` };
  }
  const parsed = parseOlder(line) ?? parseNewer(line);
  return parsed ? { raw: line, parseState: 'parsed', ...parsed } : { raw: line, parseState: 'invalid', message: line };
}

type Parts = Omit<ParsedLine, 'raw' | 'parseState'>;

function parseOlder(line: string): Parts | undefined {
  const [, priority, timestampText, hostname, text = ''] = HEADER.exec(line) ?? [];
  const importance = priority === undefined ? {} : fromPriority(Number(priority));
  if (timestampText === undefined || !importance) return undefined;
  const [, app, message] = TAG.exec(text) ?? [];
  const parts = { ...importance, timestampText, hostname, app };
  const embedded = message?.startsWith(' ') && embeddedMessage(app, message.slice(1));
  return { ...parts, ...(embedded || { message: app === undefined ? text : `${app}:${message}` }) };
}

function parseNewer(line: string): Parts | undefined {
  const [, priority, timestampText, hostname, name, rest = ''] = NEWER_HEADER.exec(line) ?? [];
  const importance = fromPriority(Number(priority));
  const [data] = STRUCTURED_DATA.exec(rest) ?? [];
  if (!importance || data === undefined) return undefined;
  const app = orNone(name);
  const message = rest.slice(data.length).replace(/^\uFEFF/, '');
  const parts = { ...importance, timestampText: orNone(timestampText), hostname: orNone(hostname), app };
  return { ...parts, ...(embeddedMessage(app, message) ?? withTag(app, message)) };
}

const orNone = (field: string | undefined) => (field === '-' ? undefined : field);

/** Where the program's name is a field of its own: some rules expect it before the message. */
export const withTag = (app: string | undefined, message: string): Pick<ParsedLine, 'message' | 'taggedMessage'> => ({
  message,
  ...(app !== undefined && { taggedMessage: `${app}: ${message}` }),
});
