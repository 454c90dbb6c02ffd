import { z } from 'zod';
import {
  ChatFilesSchema,
  ChatImagesSchema,
  MAX_CHAT_FILE_BYTES,
  MAX_CHAT_FILES,
  MAX_CHAT_IMAGE_BYTES,
  MAX_CHAT_IMAGES,
} from '../../contracts/executions/attachments.js';
import { isRecord } from '../../contracts/json.js';
import { MAX_JSON_BYTES, MAX_PROMPT_CHARS } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';

/** The size of an attachment in Base64, with its name and type. */
const attachment = (bytes: number): number => 4 * Math.ceil(bytes / 3) + 1_024;

/** A character of the prompt takes six bytes at most. */
const MAX_REQUEST_BYTES =
  MAX_JSON_BYTES +
  (6 * MAX_PROMPT_CHARS + 32) +
  MAX_CHAT_IMAGES * attachment(MAX_CHAT_IMAGE_BYTES) +
  MAX_CHAT_FILES * attachment(MAX_CHAT_FILE_BYTES);

const isPrompt = (value: unknown) => typeof value === 'string' && value.length <= MAX_PROMPT_CHARS;

/** Only a message to an agent may be larger than what other ways in take, by its prompt, images and files. */
export function validDesktopRequestSize(request: unknown): boolean {
  if (!isRecord(request) || request.operation !== 'execution.start' || !isRecord(request.input)) {
    return jsonBytes(request) <= MAX_JSON_BYTES;
  }
  const { images, files, prompt, ...input } = request.input;
  if (prompt !== undefined && !isPrompt(prompt)) return false;
  const attached = Attachments.safeParse({ images, files }).data;
  if (!attached) return jsonBytes(request) <= MAX_JSON_BYTES;

  // Written out once more, megabytes of Base64 would hold everything up. Their length is their size.
  const contents = [...(attached.images ?? []), ...(attached.files ?? [])].map(({ data }) => data.length);
  const light = { ...request.input, images: withoutData(attached.images), files: withoutData(attached.files) };
  const size = contents.reduce((sum, length) => sum + length, jsonBytes({ ...request, input: light }));
  if (size <= MAX_JSON_BYTES) return true;
  return size <= MAX_REQUEST_BYTES && isPrompt(prompt) && jsonBytes({ ...request, input }) <= MAX_JSON_BYTES;
}

const Attachments = z.object({ images: ChatImagesSchema.optional(), files: ChatFilesSchema.optional() });

const withoutData = (attachments: readonly { data: string }[] | undefined) =>
  attachments?.map((attachment) => ({ ...attachment, data: '' }));
