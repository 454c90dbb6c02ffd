import type { Disposal } from '../kernel/disposal.js';

/** What the application must know of a service to live with it. `null` says that there is nothing to know. */
export interface Care<Service> {
  /** Ends it when the application quits. The last opened ends first. */
  readonly close: ((service: Service) => unknown) | null;
  /** Whether it is at work in the workspace folder, which it would lose. */
  readonly isBusy: ((service: Service) => boolean) | null;
}

declare const listed: unique symbol;
/** Only the two functions below make one, so a service whose end nobody has thought of does not compile. */
export type Listed<Service> = Service extends undefined ? Service : Service & { readonly [listed]: true };

/** The services that have to be asked and closed. */
export class Roster {
  readonly #questions: (() => boolean)[] = [];

  constructor(private readonly parts: Disposal) {}

  add<Service>(name: string, service: Service, { close, isBusy }: Care<Service>): Listed<Service> {
    if (close) this.parts.own(name, service, close);
    if (isBusy) this.#questions.push(() => isBusy(service));
    return service as Listed<Service>;
  }

  isBusy(): boolean {
    return this.#questions.some((isBusy) => isBusy());
  }
}

/** For a service that only answers: nothing of it goes on by itself, and its files are complete after every answer. */
export const quiet = <Service>(service: Service): Listed<Service> => service as Listed<Service>;
