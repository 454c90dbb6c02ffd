import type { ToolResult } from '@ulmira/pi-runtime';
import { isRecord } from '../contracts/json.js';

const names = String.raw`(?:[\p{L}\p{N}_\s.,*=]|"[\p{L}\p{N}_ ]+"|\[[\p{L}\p{N}_ ]+\]|${'`[\\p{L}\\p{N}_ ]+`'})+?`;
/** Nothing but names of columns and tables, up to the conditions: no text, function or parameter is in the answer. */
const namesAlone = new RegExp(
  String.raw`^\s*select\s${names}\sfrom\s${names}(?:\s(?:where|order|limit)\s|;?\s*$)`,
  'iu',
);
const canCompose = /\b(?:select|union|intersect|except|with|values|into|for)\b/i;
/** Some tables of the server hold the questions that were asked. */
const ofServer = /\b(?:pg_|sys\b|sysprocesses|information_schema)/i;

/** Whether a question to a database shows values as they are kept there. What is hard to tell counts as made up. */
const asksForKeptValues = (sql: string): boolean =>
  namesAlone.test(sql) && !canCompose.test(sql.replace(/^\s*select/i, '')) && !ofServer.test(sql);

/** The answers of databases in which no text can be the agent's own. */
export class KeptValues {
  readonly #cursors = new Set<unknown>();

  /** The rows of an answer, as far as they count. */
  in(toolName: string, { sql, cursor }: Readonly<Record<string, unknown>>, { details }: ToolResult): string {
    const isKept =
      toolName === 'database_query'
        ? asksForKeptValues(String(sql))
        : toolName === 'database_result' && this.#cursors.has(cursor);
    const data = isKept && isRecord(details) ? details.data : undefined;
    if (!isRecord(data)) return '';
    if (data.nextCursor) this.#cursors.add(data.nextCursor);
    return JSON.stringify(data.rows);
  }
}
