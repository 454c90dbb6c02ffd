import type { SyslogDialect } from '../../../contracts/network/syslog-rules.js';

export type Attributes = Readonly<Record<string, string>>;

/** A rule that gives messages of one form a type and attributes. */
export interface Pattern {
  readonly id: string;
  readonly version: 1;
  readonly source: SyslogDialect;
  readonly eventType: string;
  readonly description: string;
  /** Of the whole message. Every named group becomes an attribute. */
  readonly regex: RegExp;
  /** What every match says beside its groups. */
  readonly attributes: Attributes;
  /** Words to find the rule by. */
  readonly terms: readonly string[];
  readonly tags: readonly [string];
  /** Puts captured values into their usual form; null when they are not what the rule expects. */
  readonly extract?: (captured: Attributes) => Attributes | null;
  readonly example: string;
}

export const tagsOf = (eventType: string): readonly [string] => [eventType.split('.', 1)[0] ?? eventType];
