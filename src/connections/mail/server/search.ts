import type { ImapFlow } from 'imapflow';
import type { MailInput, MailSearchSchema, MailSummarySchema } from '../../../contracts/connections/mail.js';
import { jsonBytes } from '../../../contracts/request.js';
import { cutText } from '../../../kernel/text.js';
import { MailError } from '../mail-error.js';
import { type ImapServer, openMailbox, withImap } from './imap.js';
import { readHeaders } from './mail-source.js';

const MAX_POSITIONS = 2_000;
const MAX_BYTES = 6_500;

/** Where a search goes on: below this UID, in the mailbox as it was known then. */
export interface SearchPlace {
  readonly before: number;
  readonly validity: string;
}

export type SearchFilters = Omit<MailInput<'mail.search'>, 'id' | 'cursor'>;
export type SearchAnswer = Omit<MailSearchSchema, 'nextCursor' | 'truncated'> & { readonly next: SearchPlace | null };

/** Looks through one stretch of the mailbox, from the newest message down. */
export const searchMailbox = (
  server: ImapServer,
  { mailbox, limit, ...filters }: SearchFilters,
  place: SearchPlace | null,
): Promise<SearchAnswer> =>
  withImap(server, async (client) => {
    const { uidNext, uidValidity } = await openMailbox(client, mailbox);
    const validity = String(uidValidity);
    if (place && place.validity !== validity) {
      throw new MailError('Mail cursor expired or mailbox changed. Search again.');
    }
    const ceiling = Math.min(place?.before ?? uidNext, uidNext);
    const floor = Math.max(1, ceiling - MAX_POSITIONS);
    const found = ceiling > 1 ? await findMessages(client, { first: floor, last: ceiling - 1 }, filters) : [];
    const selected = found.slice(0, limit);
    const summaries = selected.length > 0 ? await summarize(client, selected) : [];
    const messages = [...summaries];
    while (jsonBytes(messages) > MAX_BYTES) messages.pop();

    const isCut = messages.length < summaries.length;
    const last = isCut ? messages.at(-1)?.uid : found.length > selected.length ? selected.at(-1) : undefined;
    const before = last ?? (floor > 1 ? floor : undefined);
    return {
      mailbox,
      uidValidity: validity,
      messages,
      searchedUidRange: `${floor}:${Math.max(floor, ceiling - 1)}`,
      next: before === undefined ? null : { before, validity },
    };
  });

/** From the newest down. */
async function findMessages(
  client: ImapFlow,
  { first, last }: { first: number; last: number },
  { from, subject, since, unseen }: Omit<SearchFilters, 'mailbox' | 'limit'>,
): Promise<number[]> {
  client.capabilities.delete('WITHIN'); // with it the client counts seconds back instead of calendar days
  const seen = unseen === undefined ? {} : { seen: !unseen };
  const found = await client.search({ uid: `${first}:${last}`, from, subject, since, ...seen }, { uid: true });
  if (!Array.isArray(found)) throw new Error('The server refused the search.'); // which does not mean that nothing matches
  return found.filter((uid) => uid >= first && uid <= last).sort((left, right) => right - left);
}

async function summarize(client: ImapFlow, uids: readonly number[]): Promise<MailSummarySchema[]> {
  const query = { envelope: true, headers: ['subject'], size: true };
  const summaries: MailSummarySchema[] = [];
  for (const { uid, envelope, headers, size = 0 } of await client.fetchAll([...uids].join(','), query, { uid: true })) {
    // Servers also tell of other messages meanwhile, and of flags alone.
    if (!envelope || !uids.includes(uid)) continue;
    const { subject = '' } = await readHeaders(headers);
    const senders = (envelope.from ?? []).map(({ address = '' }) => address).join(', ');
    summaries.push({
      uid,
      subject: cutText(subject, { units: 300 }),
      from: cutText(senders, { units: 320 }),
      date: envelope.date ? cutText(String(envelope.date), { units: 100 }) : null,
      size,
    });
  }
  return summaries.sort((left, right) => right.uid - left.uid);
}
