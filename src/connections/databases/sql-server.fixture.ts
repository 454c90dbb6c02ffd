import { createServer, type Socket } from 'node:net';
import { onTestFinished } from 'vitest';

/** The kinds of messages that a client sends. */
const PRELOGIN = 0x12;
const LOGIN = 0x10;
const STATEMENT = 0x03;
const ATTENTION = 0x06;

const u16 = (value: number) => [value & 0xff, value >> 8];
const short = (text: string) => [text.length, ...Buffer.from(text, 'utf16le')];
/** `status` 0x20 confirms that a statement was cancelled. */
const done = (status = 0) => [0xfd, ...u16(status), ...Array(10).fill(0)];
const noEncryption = [...[0, 0, 11, 0, 6], ...[1, 0, 17, 0, 1], 0xff, ...[16, 0, 0, 0, 0, 0], 2];
const welcome = [0xad, ...u16(18), 1, 0x74, 0, 0, 4, ...short('Test'), ...[16, 0, 0, 0], ...done()];

const refusal = (number: number) => [0xaa, ...u16(14), ...u16(number), 0, 0, 1, 14, ...Array(8).fill(0)];

const text = {
  info: [0xe7, ...u16(200), 0, 0, 0, 0, 0],
  value: (of: string) => [...u16(of.length * 2), ...Buffer.from(of, 'utf16le')],
};
const columns = (...described: [name: string, info: number[]][]) => [
  ...[0x81, ...u16(described.length)],
  ...described.flatMap(([name, info]) => [0, 0, 0, 0, 0, 0, ...info, ...short(name)]),
];

/** What the server answers to the one statement. Without an end, it waits to be told to stop. */
export const answers = {
  rows: [
    ...columns(['id', [0x38]], ['title', text.info]),
    ...[0xd1, 7, 0, 0, 0, ...text.value('Émile')],
    ...[0xd1, 8, 0, 0, 0, 0xff, 0xff],
    ...done(),
  ],
  endless: [...columns(['id', [0x38]]), ...[0xd1, 7, 0, 0, 0], ...[0xd1, 8, 0, 0, 0]],
  money: columns(['price', [0x6a, 5, 9, 2]]),
  silence: [],
};

/** To a sign-in for a database that is not there: the reason first, then that it has failed. */
export const unknownDatabase = [...refusal(4060), ...refusal(18456), ...done()];

/** Speaks as much of the protocol as one statement needs, without encryption. `heard` are the kinds of messages it got. */
export async function startSqlServer(answer: readonly number[], greeting: readonly number[] = welcome) {
  const heard: number[] = [];
  const send = (socket: Socket, body: readonly number[], isLast = true) => {
    const length = body.length + 8;
    socket.write(Buffer.from([4, Number(isLast), length >> 8, length & 0xff, 0, 0, 1, 0, ...body]));
  };
  const answerTo = (socket: Socket, kind: number) => {
    if (kind === PRELOGIN) return send(socket, noEncryption);
    if (kind === LOGIN) return send(socket, greeting);
    if (kind === STATEMENT) return answer.length > 0 && send(socket, answer, answer.at(-13) === 0xfd);
    send(socket, done());
    if (kind === ATTENTION) send(socket, done(0x20));
  };
  const server = createServer((socket) => {
    let received = Buffer.alloc(0);
    socket.on('error', () => {});
    socket.on('data', (chunk) => {
      received = Buffer.concat([received, chunk]);
      while (received.length >= 8 && received.length >= received.readUInt16BE(2)) {
        const kind = received[0] ?? 0;
        const isLast = received[1] === 1;
        received = received.subarray(received.readUInt16BE(2));
        if (!isLast) continue;
        heard.push(kind);
        answerTo(socket, kind);
      }
    });
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  onTestFinished(() => void server.close());
  return { port: (server.address() as { port: number }).port, heard };
}
