import type { DatabaseEngine } from '../../contracts/connections/database.js';
import { DatabaseError } from './database-error.js';

/** SQL Server has no read-only session, so nothing that writes, runs code, changes the session or waits may get there. */
const refusedBySqlServer = new Set(
  `insert update delete merge into exec execute create alter drop truncate grant deny revoke openrowset openquery
  opendatasource bulk next use set waitfor dbcc backup restore shutdown kill reconfigure checkpoint revert setuser
  writetext updatetext`.split(/\s+/),
);

/** Functions that read files, also on other computers, to which a name made of data would carry that data. */
const filesOfSqlServer =
  /(?<!\w)(?:fn_(?:trace_gettable|get_audit_file|xe_file_target_read_file|dump_dblog\w*)|dm_os_(?:file_exists|enumerate_filesystem))(?!\w)/i;

/**
 * PostgreSQL's read-only transaction does not hold these back: they write through a connection of their own, ask other
 * servers, deal with this one and its files, or run a text as SQL that nobody has looked at.
 */
const refusedByPostgres = new RegExp(
  `^(?:${String.raw`dblink\w* lo_(creat|create|export|from_bytea|import|put|truncate|truncate64|unlink) lowrite
  pg_file_(rename|sync|unlink|write) pg_read_(binary_)?file pg_stat_file pg_ls_\w+
  pg_(cancel|terminate)_backend pg_reload_conf pg_rotate_logfile\w* pg_promote pg_switch_(wal|xlog)
  pg_wal_replay_(pause|resume) pg_(start|stop)_backup pg_backup_(start|stop) pg_stat_\w*reset\w*
  pg_(create|drop|copy)_\w+ pg_logical_(emit|slot_get)_\w+ pg_replication_slot_advance
  pg_replication_origin_(?!status$)\w+ (query|cursor)_to_xml\w* ts_stat ts_rewrite crosstab\w*
  connectby xpath_table http_(get|post|put|patch|delete|head)`
    .split(/\s+/)
    .join('|')})$`,
);

/** Refuses whatever is not one single SELECT or WITH statement. The statement itself is never changed. */
export function checkSql(sql: string, engine: DatabaseEngine): void {
  const words = scan(sql, engine, '\'"`[');
  if (engine === 'postgresql') {
    // To PostgreSQL a bracket is an index and a back-tick an operator, and what follows them is no quotation.
    const names = scan(sql, engine, '\'"');
    if (names.includes('uescape')) refuse('use-parameters-for-escaped-values');
    const asksServer = names.some((name, at) => name === 'http' && names[at + 1] === '(');
    if (asksServer || names.some((name) => refusedByPostgres.test(name))) refuse('readonly-select-required');
  }
  // Names in full width mean the same there.
  if (engine === 'mssql' && filesOfSqlServer.test(sql.normalize('NFKC'))) refuse('readonly-select-required');
  if (engine === 'mssql' && words.some((word) => refusedBySqlServer.has(word))) refuse('readonly-select-required');

  const statement = sql.replace(/^(?:\s|--[^\n]*(?:\n|$)|\/\*[\s\S]*?\*\/)+/, '');
  if (!/^(?:select|with)(?!\w)/i.test(statement)) refuse('readonly-select-required');
}

/**
 * Goes over one statement, and gives its words outside comments and quotes in lower case, with each opening bracket.
 * PostgreSQL's include quoted names.
 */
function scan(sql: string, engine: DatabaseEngine, quotes: string): string[] {
  const isPostgres = engine === 'postgresql';
  const words: string[] = [];
  let at = 0;
  let isOver = false;
  const take = (pattern: RegExp) => {
    pattern.lastIndex = at;
    const [text] = pattern.exec(sql) ?? [];
    at += text?.length ?? 0;
    return text;
  };

  while (at < sql.length) {
    if (take(/\s+/y)) continue;
    const comment = take(/--[^\n]*/y);
    if (comment) {
      // The servers end the comment there.
      if (engine !== 'sqlite' && /\r(?!$)/.test(comment)) refuse('readonly-select-required');
      continue;
    }
    if (sql.startsWith('/*', at)) {
      at = endOfComment(sql, at);
      continue;
    }
    if (isOver) refuse('single-statement-required');
    if (take(/;/y)) {
      isOver = true;
      continue;
    }
    const quote = sql.charAt(at);
    if (quotes.includes(quote)) {
      const end = endOfQuote(sql, at, quote === '[' ? ']' : quote);
      if (isPostgres && quote === '"') words.push(sql.slice(at + 1, end - 1));
      at = end;
      continue;
    }
    const word = take(isPostgres ? /[a-z_\x80-\uffff][\w$\x80-\uffff]*/iy : /[a-z_]\w*/iy);
    if (word) {
      words.push(word.toLowerCase());
      continue;
    }
    const dollars = isPostgres && take(/\$(?:[a-z_\x80-\uffff][\w\x80-\uffff]*)?\$/iy);
    if (dollars) {
      const end = sql.indexOf(dollars, at);
      // Whether a quotation begins right behind a number or another one is a matter of the server's version.
      if (end < 0 || /[\d$]/.test(sql.charAt(at - dollars.length - 1))) refuse('invalid-sql');
      at = end + dollars.length;
      continue;
    }
    if (quote === '(') words.push(quote);
    at += 1;
  }
  return words;
}

/** Comments lie within comments. */
function endOfComment(sql: string, start: number): number {
  let depth = 0;
  for (const { 0: mark, index } of sql.slice(start).matchAll(/\/\*|\*\//g)) {
    depth += mark === '/*' ? 1 : -1;
    if (depth === 0) return start + index + mark.length;
  }
  return refuse('invalid-sql');
}

function endOfQuote(sql: string, start: number, closing: string): number {
  for (let at = start + 1; at < sql.length; at += 1) {
    const character = sql.charAt(at);
    if (character === '\\') refuse('use-parameters-for-escaped-values');
    if (character !== closing) continue;
    if (sql.charAt(at + 1) !== closing) return at + 1;
    at += 1;
  }
  return refuse('invalid-sql');
}

function refuse(code: string): never {
  throw new DatabaseError(code);
}
