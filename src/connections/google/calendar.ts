import { z } from 'zod';
import type { ConnectionReadSchema } from '../../contracts/connections/reads.js';
import { Refusal } from '../../contracts/operation.js';
import { calendarAddress } from './addresses.js';
import { type Found, foundJson } from './found.js';
import type { GoogleRequests } from './google-requests.js';

type Read<Action extends string> = Extract<ConnectionReadSchema, { action: Action }>;

const text = z.string().optional();
const TimeSchema = z.object({ date: text, dateTime: text, timeZone: text }).optional();
const PersonSchema = z.object({ email: text, displayName: text });

const CalendarsSchema = z.object({
  nextPageToken: text,
  items: z
    .array(
      z.object({
        id: z.string(),
        summary: text,
        summaryOverride: text,
        description: text,
        timeZone: text,
        accessRole: text,
        primary: z.boolean().optional(),
      }),
    )
    .default([]),
});
const EventsSchema = z.object({
  nextPageToken: text,
  timeZone: text,
  items: z
    .array(
      z.object({
        id: z.string(),
        status: text,
        summary: text,
        description: text,
        location: text,
        start: TimeSchema,
        end: TimeSchema,
        organizer: PersonSchema.optional(),
        attendees: z.array(PersonSchema.extend({ responseStatus: text, optional: z.boolean().optional() })).optional(),
        hangoutLink: text,
        htmlLink: text,
        recurringEventId: text,
      }),
    )
    .default([]),
});

export async function listCalendars(
  requests: GoogleRequests,
  { limit, pageToken }: Read<'calendar.list'>,
): Promise<Found> {
  const url = calendarAddress(['users', 'me', 'calendarList'], { maxResults: limit, pageToken });
  const { items: calendars, nextPageToken } = await requests.json(CalendarsSchema, url);
  return foundJson(url, { calendars }, { nextPageToken });
}

/** Each repetition of an event is one of its own. */
export async function listEvents(requests: GoogleRequests, request: Read<'calendar.events'>): Promise<Found> {
  const { calendarId, query, timeMin, timeMax, limit, pageToken } = request;
  if (Date.parse(timeMax) <= Date.parse(timeMin)) {
    throw new Refusal('INVALID_REQUEST', 'timeMax must be later than timeMin.', ['timeMax']);
  }
  const url = calendarAddress(['calendars', calendarId, 'events'], {
    timeMin,
    timeMax,
    q: query,
    singleEvents: true,
    orderBy: 'startTime',
    maxResults: limit,
    pageToken,
  });
  const { items: events, timeZone, nextPageToken } = await requests.json(EventsSchema, url);
  return foundJson(url, { timeZone, events }, { nextPageToken });
}
