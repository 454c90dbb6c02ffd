/**
 * Builds the fixed mail, calendar and file records that answers about a person's Google data are
 * cut from. Small helpers fill in the fields that records of one kind share, so the exported lists
 * spell out little more than what differs. The long text appears in its message only as a size and
 * an attachment id; its words lie in `attachments` under that id.
 */
const base64 = (text: string) => Buffer.from(text).toString('base64url');
const header = (name: string, value: string) => ({ name, value });

const people = [header('From', 'Mira <mira@north.example>'), header('To', 'ana@north.example')];
/**
 * `size` counts the characters of the text, not the length of its base64 form.
 */
const part = (mimeType: string) => (text: string) => ({
  mimeType,
  filename: '',
  body: { size: text.length, data: base64(text) },
});
const [plain, html] = [part('text/plain'), part('text/html')];

/**
 * `payload` is spread last, so a `body` of its own replaces the empty one. All messages share one
 * `internalDate`: their order comes from the list alone.
 */
const message = (id: string, threadId: string, subject: string, payload: object) => ({
  ...{ id, threadId, labelIds: ['INBOX'], snippet: `${subject} …`, internalDate: '1798790400000', sizeEstimate: 900 },
  payload: { filename: '', headers: [...people, header('Subject', subject)], body: { size: 0 }, ...payload },
});

/**
 * 34 characters 4,000 times make 136,000.
 */
const longText = 'All that was said, word for word. '.repeat(4_000);

/** What a person has at Google: the latest mail comes first. */
export const messages = [
  message('m1', 't1', 'Offer for the harbour', {
    mimeType: 'multipart/mixed',
    parts: [
      {
        mimeType: 'multipart/alternative',
        filename: '',
        parts: [plain('The harbour costs 4,200 euros.'), html('<p>The harbour costs <b>4,200</b> euros.</p>')],
      },
      { mimeType: 'application/pdf', filename: 'offer.pdf', body: { size: 70_000, attachmentId: 'pdf' } },
    ],
  }),
  message('m2', 't1', 'Re: Offer for the harbour', html('<style>p{}</style><p>Too much.</p><p>Ana &amp; Co</p>')),
  message('m3', 't2', 'Minutes', {
    mimeType: 'text/plain',
    body: { size: longText.length, attachmentId: 'long' },
  }),
];

/** The bytes that do not come with their message. */
export const attachments: Readonly<Record<string, string>> = { long: longText };

/**
 * Each event ends at the moment it starts, so only `start` decides whether it lies in a range.
 */
export const events = [
  ['e1', 'Board meeting', '2027-01-05T09:00:00Z'],
  ['e2', 'Dentist', '2027-01-08T15:00:00Z'],
  ['e3', 'Launch', '2027-02-01T08:00:00Z'],
].map(([id, summary, dateTime]) => ({ id, summary, start: { dateTime }, end: { dateTime }, etag: '"1"' }));

/**
 * A number as `content` claims a size without holding the bytes: `512 * 2 ** 20` gives the size
 * "536870912" and empty content. Google's own document types get no size at all.
 */
const file = (id: string, name: string, mimeType: string, content: string | number, isShared = false) => ({
  ...{ id, name, mimeType, isShared },
  ...(mimeType.includes('google-apps') ? {} : { size: String(typeof content === 'number' ? content : content.length) }),
  content: typeof content === 'number' ? '' : content,
});

/** One lies in a shared drive, and is found only by who asks for those. */
export const files = [
  file('d1', 'Plan', 'application/vnd.google-apps.document', 'The plan: open the harbour in May.', true),
  file('d2', 'notes.md', 'text/markdown', '# Notes'),
  file('d3', 'Numbers', 'application/vnd.google-apps.spreadsheet', ''),
  file('d4', 'dump.json', 'application/json', 512 * 2 ** 20),
  file('d5', 'photo.jpg', 'image/jpeg', 40_000),
];
