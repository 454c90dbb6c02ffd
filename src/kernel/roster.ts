import type { Disposal } from './disposal.js';

/** What every service is opened on. */
export interface Ground {
  /** The data directory. */
  readonly directory: string;
  readonly roster: Roster;
}

/** What the application must know of a service to live with it. `null` says that there is nothing to know. */
export interface Care<Service> {
  /** Ends the service when the application quits. The last opened ends first. */
  readonly close: ((service: Service) => unknown) | null;
  /** Whether the service works in the workspace folder, which it would lose by a change of it. */
  readonly holdsWorkspace: ((service: Service) => boolean) | null;
  /** Whether quitting would stop work that the user waits for. */
  readonly isAtWork: ((service: Service) => boolean) | null;
}

declare const listed: unique symbol;
/** Only `Roster.add` and `quiet` make one, so a service that nobody has thought to care for does not compile. */
export type Listed<Service> = Service extends undefined | ((...input: never) => unknown)
  ? Service
  : Service & { readonly [listed]: true };

/** What a service gives to all others. */
export type Opened<Members> = { readonly [Name in keyof Members]: Listed<Members[Name]> };

/** The services that have to be asked and closed. */
export class Roster {
  readonly #care: Care<void>[] = [];

  constructor(private readonly parts: Disposal) {}

  add<Service>(name: string, service: Service, care: Care<Service>): Listed<Service> {
    const { close, holdsWorkspace, isAtWork } = care;
    if (close) this.parts.own(name, service, close);
    this.#care.push({
      close: null,
      holdsWorkspace: holdsWorkspace && (() => holdsWorkspace(service)),
      isAtWork: isAtWork && (() => isAtWork(service)),
    });
    return service as Listed<Service>;
  }

  holdsWorkspace(): boolean {
    return this.#care.some(({ holdsWorkspace }) => holdsWorkspace?.());
  }

  isAtWork(): boolean {
    return this.#care.some(({ isAtWork }) => isAtWork?.());
  }
}

/** For a service that only answers: nothing of it goes on by itself, and its files are complete after every answer. */
export const quiet = <Service>(service: Service): Listed<Service> => service as Listed<Service>;
