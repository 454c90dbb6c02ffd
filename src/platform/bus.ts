import type { EventEmitter } from 'node:events';
import { createConnection, type Socket } from 'node:net';
import { CodedError } from '../kernel/errors.js';

/** A value with its type, as D-Bus writes it. */
export type Variant = readonly [signature: string, value: unknown];

export interface BusCall {
  destination: string;
  path: string;
  interface: string;
  member: string;
  signature?: string;
  body?: readonly unknown[];
}

/** What a program offers on the bus at one path, under one name. */
export interface BusInterface {
  properties(): Readonly<Record<string, Variant>>;
  methods: Readonly<Record<string, BusMethod>>;
}

/** Gives the values of the reply, whose types `reply` names. */
export interface BusMethod {
  reply?: string;
  call(...args: unknown[]): readonly unknown[];
}

export class BusError extends CodedError {}

const CALL = 1;
const RETURN = 2;
const ERROR = 3;
const SIGNAL = 4;

interface Message {
  type: number;
  flags?: number;
  serial?: number;
  replySerial?: number;
  destination?: string;
  sender?: string;
  path?: string;
  interface?: string;
  member?: string;
  errorName?: string;
  signature?: string;
  body?: readonly unknown[];
}

/** The part of the library that is used: the wire format. Its own dispatch throws at calls which it does not expect. */
interface Wire extends EventEmitter {
  message(message: Message): void;
}
interface Library {
  default: { createConnection(options: { stream: Socket }): Wire };
}

const ANSWER_MS = 10_000;
const NO_REPLY = 1;
const daemon = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

interface Reply {
  resolve: (body: readonly unknown[]) => void;
  reject: (error: BusError) => void;
}

/** A connection to one of the message buses of the Linux desktop. */
export class Bus {
  readonly #replies = new Map<number, Reply>();
  readonly #listeners = new Map<string, (...body: unknown[]) => void>();
  readonly #objects = new Map<string, BusInterface>();
  #serial = 0;

  private constructor(
    private readonly socket: Socket,
    private readonly wire: Wire,
  ) {
    wire.on('message', (message: Message) => this.#receive(message));
    for (const event of ['error', 'end']) wire.on(event, () => this.close());
  }

  static session(): Promise<Bus | undefined> {
    return Bus.open(process.env.DBUS_SESSION_BUS_ADDRESS);
  }

  static system(): Promise<Bus | undefined> {
    return Bus.open(process.env.DBUS_SYSTEM_BUS_ADDRESS ?? 'unix:path=/run/dbus/system_bus_socket');
  }

  /** Undefined when there is no such bus, or when it does not let this program in. */
  static async open(address: string | undefined): Promise<Bus | undefined> {
    const [, kind, name] = /^unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(address ?? '') ?? [];
    if (!name) return undefined;
    const { default: dbus } = (await import('@homebridge/dbus-native')) as unknown as Library;
    const path = decodeURIComponent(name);
    const socket = createConnection(kind === 'abstract' ? `\0${path}` : path);
    const bus = new Bus(socket, dbus.createConnection({ stream: socket }));
    try {
      await bus.call({ ...daemon, member: 'Hello' });
      return bus;
    } catch {
      return undefined;
    }
  }

  /** Gives the values of the answer. Fails with a `BusError`, also when no answer comes. */
  call(call: BusCall): Promise<readonly unknown[]> {
    return new Promise((resolve, reject) => {
      this.socket.ref();
      const serial = this.#send({ type: CALL, ...call });
      const late = () => this.#replies.get(serial)?.reject(new BusError('no-answer', `${call.member}: no answer`));
      const timer = setTimeout(late, ANSWER_MS);
      const settled = () => {
        clearTimeout(timer);
        this.#replies.delete(serial);
        if (this.#replies.size === 0) this.socket.unref(); // to follow the desktop is no reason to keep running
      };
      this.#replies.set(serial, {
        resolve: (body) => {
          settled();
          resolve(body);
        },
        reject: (error) => {
          settled();
          reject(error);
        },
      });
    });
  }

  /** Whether a program answers to this name, or would be started for it. */
  async offers(name: string): Promise<boolean> {
    const lists = ['ListNames', 'ListActivatableNames'].map((member) => this.call({ ...daemon, member }));
    return (await Promise.all(lists)).some(([names]) => (names as string[]).includes(name));
  }

  async property({ destination, path, interface: name }: Omit<BusCall, 'member'>, property: string): Promise<unknown> {
    const call = { destination, path, interface: 'org.freedesktop.DBus.Properties', member: 'Get' };
    const [variant] = await this.call({ ...call, signature: 'ss', body: [name, property] });
    return (variant as [type: unknown, value: [unknown]])[1][0];
  }

  /** Follows one signal; a second listener for it takes the place of the first. */
  async listen(signal: Omit<BusCall, 'destination'>, listener: (...body: unknown[]) => void): Promise<void> {
    this.#listeners.set(nameOf(signal), listener);
    const { path, interface: name, member } = signal;
    const rule = `type='signal',path='${path}',interface='${name}',member='${member}'`;
    await this.call({ ...daemon, member: 'AddMatch', signature: 's', body: [rule] });
  }

  /** Answers the calls of other programs. */
  serve(path: string, name: string, object: BusInterface): void {
    this.#objects.set(`${path} ${name}`, object);
  }

  signal(signal: Omit<BusCall, 'destination'>): void {
    this.#send({ type: SIGNAL, ...signal });
  }

  close(): void {
    this.socket.destroy();
    for (const { reject } of this.#replies.values()) reject(new BusError('closed', 'The bus has closed.'));
  }

  #send(message: Omit<Message, 'serial'>): number {
    const serial = ++this.#serial;
    if (!this.socket.destroyed) this.wire.message({ ...message, serial });
    return serial;
  }

  #receive(message: Message): void {
    const { type, replySerial = 0, errorName = '', body = [] } = message;
    if (type === RETURN) this.#replies.get(replySerial)?.resolve(body);
    if (type === ERROR) this.#replies.get(replySerial)?.reject(new BusError(errorName, String(body[0] ?? errorName)));
    if (type === SIGNAL) this.#listeners.get(nameOf(message))?.(...body);
    if (type === CALL) this.#answer(message);
  }

  #answer(message: Message): void {
    const { serial: replySerial, sender: destination, flags = 0 } = message;
    const reply = { replySerial, destination };
    try {
      const { signature, body } = this.#perform(message);
      if (flags & NO_REPLY) return;
      this.#send({ type: RETURN, ...reply, ...(signature ? { signature, body } : {}) });
    } catch (error) {
      // Whatever another program asks for, the answer is an error and never the end of this one.
      const body = [error instanceof Error ? error.message : 'failed'];
      this.#send({ type: ERROR, ...reply, errorName: 'org.freedesktop.DBus.Error.Failed', signature: 's', body });
    }
  }

  #perform({ path, interface: name = '', member = '', body = [] }: Message): Pick<Message, 'signature' | 'body'> {
    if (name === 'org.freedesktop.DBus.Properties') {
      const properties = this.#object(path, String(body[0])).properties();
      if (member === 'GetAll') return { signature: 'a{sv}', body: [Object.entries(properties)] };
      const value = properties[String(body[1])];
      if (member !== 'Get' || !value) throw new BusError('unknown', `No property ${body[1]}`);
      return { signature: 'v', body: [value] };
    }
    const method = this.#object(path, name).methods[member];
    if (!method) throw new BusError('unknown', `No method ${member}`);
    return { signature: method.reply, body: method.call(...body) };
  }

  #object(path = '', name: string): BusInterface {
    const object = this.#objects.get(`${path} ${name}`);
    if (!object) throw new BusError('unknown', `No ${name} at ${path}`);
    return object;
  }
}

const nameOf = ({ path, interface: name, member }: Pick<Message, 'path' | 'interface' | 'member'>): string =>
  `${path} ${name}.${member}`;
