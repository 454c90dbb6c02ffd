import { STATUS_CODES } from 'node:http';
import { isRecord, readJson } from '../json.js';

type Json = Record<string, unknown>;

/** What an error of a provider or of its package says, as far as it says it. */
export interface ErrorReport {
  status?: number;
  code?: string;
  message?: string;
  retryAfterMs?: number;
}

export function readReport(error: unknown): ErrorReport {
  if (!isRecord(error)) return { message: String(error) };
  // An answer that began well and broke later still carries its first status.
  const status = typeof error.statusCode === 'number' && error.statusCode >= 300 ? error.statusCode : undefined;
  const body = typeof error.responseBody === 'string' ? readBody(error.responseBody) : undefined;
  if (error.name === 'AI_APICallError' && !status && body === undefined && isRecord(error.cause)) {
    return readReport(error.cause); // the package only says that something went wrong
  }
  // A package that does not know the shape of an answer hands it over: often it is an error in other words.
  const said = readSaid(body ?? ('value' in error ? error.value : error));
  const after = retryAfter(isRecord(error.responseHeaders) ? error.responseHeaders : {});
  return {
    ...said,
    message: said.message ?? (status ? STATUS_CODES[status] : undefined),
    ...(status !== undefined && { status }),
    ...(after !== undefined && { retryAfterMs: after }),
  };
}

/** Providers add kinds of events to their formats. One that tells of no error changes nothing in an answer. */
export function isUnknownEvent(error: unknown): boolean {
  if (!isRecord(error) || error.name !== 'AI_TypeValidationError') return false;
  const event = isRecord(error.value) ? error.value : {};
  return !event.error && event.type !== 'error' && readSaid(event).message === undefined;
}

function readBody(text: string): unknown {
  const isPage = text.trimStart().startsWith('<'); // it says nothing that the status does not
  return readJson(text) ?? (isPage ? {} : { message: text });
}

/** Finds code and message in the shapes that the providers have for an error, outermost first. */
function readSaid(value: unknown, depth = 0): ErrorReport {
  if (typeof value === 'string') return { message: value };
  if (Array.isArray(value)) return readSaid(value[0], depth + 1);
  if (!isRecord(value) || depth > 4) return {};
  const response = isRecord(value.response) ? value.response : undefined;
  const raw = isRecord(value.metadata) ? value.metadata.raw : undefined; // what a gateway was told by the provider behind
  const nested = value.error ?? response?.error ?? value.detail ?? value.data;
  const inner = readSaid(nested ?? (typeof raw === 'string' ? readBody(raw) : raw), depth + 1);
  const message = value.message ?? value.msg;
  const code = [value.code, value.type, value.status].find(
    (part) => typeof part === 'string' && !/^\d*$|^error$/.test(part),
  );
  const number = Number(value.code);
  const seconds = value.resets_in_seconds ?? retryDelay(value.details);
  return {
    ...(typeof message === 'string' && message && { message }),
    ...(typeof code === 'string' && { code }),
    ...(number >= 400 && number < 600 && { status: number }),
    ...(typeof seconds === 'number' && { retryAfterMs: seconds * 1000 }),
    ...inner,
  };
}

/** Google tells the wait inside the body: {"@type": "…RetryInfo", "retryDelay": "17s"}. */
function retryDelay(details: unknown): number | undefined {
  if (!Array.isArray(details)) return undefined;
  const found = details.find((detail) => isRecord(detail) && typeof detail.retryDelay === 'string');
  return found && Number.parseFloat(found.retryDelay);
}

function retryAfter(headers: Json): number | undefined {
  const milliseconds = Number(headers['retry-after-ms'] ?? Number.NaN);
  if (milliseconds >= 0) return milliseconds;
  const value = headers['retry-after'];
  if (typeof value !== 'string') return undefined;
  const wait = /^[\d.]+$/.test(value) ? Number(value) * 1000 : Date.parse(value) - Date.now();
  return Number.isFinite(wait) ? Math.max(0, Math.round(wait)) : undefined;
}
