import { isUtf8 } from 'node:buffer';
import { z } from 'zod';
import type { ConnectionReadSchema } from '../../contracts/connections/reads.js';
import { ConnectionReadError } from '../errors.js';
import { driveAddress } from './addresses.js';
import { type Found, foundJson } from './found.js';
import type { GoogleRequests } from './google-requests.js';

type Read<Action extends string> = Extract<ConnectionReadSchema, { action: Action }>;

/** The longest text; results of reads are never longer. */
const MAX_BYTES = 8 * 2 ** 20;

const text = z.string().optional();
const fields = 'id,name,mimeType,modifiedTime,size,webViewLink,owners(displayName,emailAddress)';
const FileSchema = z.object({
  id: z.string(),
  name: text,
  mimeType: z.string(),
  modifiedTime: text,
  size: text,
  webViewLink: text,
  owners: z.array(z.object({ displayName: text, emailAddress: text })).optional(),
});
const FilesSchema = z.object({
  files: z.array(FileSchema).default([]),
  nextPageToken: text,
  incompleteSearch: z.boolean().optional(),
});

/** Files of shared drives are there only for who asks for them. */
const everywhere = { supportsAllDrives: true };

/** Google's own documents have no bytes, but can be had as texts. */
const exported = ['application/vnd.google-apps.document', 'application/vnd.google-apps.presentation'];
const isText = (mimeType: string) => mimeType.startsWith('text/') || mimeType === 'application/json';

export async function searchFiles(
  requests: GoogleRequests,
  { query, limit, pageToken }: Read<'drive.search'>,
): Promise<Found> {
  const url = driveAddress([], {
    q: query || undefined,
    pageSize: limit,
    pageToken,
    ...everywhere,
    includeItemsFromAllDrives: true,
    fields: `nextPageToken,incompleteSearch,files(${fields})`,
  });
  const { files, nextPageToken, incompleteSearch: partial = false } = await requests.json(FilesSchema, url);
  return foundJson(url, { files }, { nextPageToken, partial });
}

export async function describeFile(requests: GoogleRequests, { fileId }: Read<'drive.metadata'>): Promise<Found> {
  const url = driveAddress([fileId], { fields, ...everywhere });
  return foundJson(url, await requests.json(FileSchema, url));
}

/** Looks first at what the file is: nothing is fetched that cannot be read. */
export async function readFileText(requests: GoogleRequests, { fileId }: Read<'drive.content'>): Promise<Found> {
  const { mimeType, size = '0' } = await requests.json(FileSchema, driveAddress([fileId], { fields, ...everywhere }));
  const isExported = exported.includes(mimeType);
  if (!isExported && !isText(mimeType)) throw new ConnectionReadError('unsupported-format');
  if (Number(size) > MAX_BYTES) throw new ConnectionReadError('too-large');
  const source = isExported
    ? driveAddress([fileId, 'export'], { mimeType: 'text/plain' })
    : driveAddress([fileId], { alt: 'media', ...everywhere });
  const bytes = await requests.bytes(source, MAX_BYTES);
  if (!isUtf8(bytes)) throw new ConnectionReadError('unsupported-format');
  return { source, format: 'text', content: bytes.toString().replace(/^\ufeff/, '') };
}
