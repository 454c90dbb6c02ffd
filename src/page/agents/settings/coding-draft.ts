/*
 * Turns the saved coding settings into plain texts for a form, and those texts back into what the
 * schema accepts. Lists become one entry per line on the way out and are split again on the way
 * in.
 */
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { PiCodingSchema } from '../../../contracts/agents/agent-configuration.js';
import { phrase, t } from '../../shared/language/translate.js';
import { FieldFault } from '../../shared/settings/field-fault.js';

/** A coding workspace as it is typed, with one source on each line. */
export interface CodingDraft {
  enabled: boolean;
  projectDirectory: string;
  packages: string;
  skills: string;
  extensions: string;
}

/**
 * An agent without coding settings gives a disabled draft with empty texts, so the fields have a
 * string to show from the start.
 */
export const codingDraft = ({ coding }: Pick<AgentRecordSchema, 'coding'>): CodingDraft => ({
  enabled: coding != null,
  projectDirectory: coding?.projectDirectory ?? '',
  packages: coding?.packages.join('\n') ?? '',
  skills: coding?.skills.join('\n') ?? '',
  extensions: coding?.extensions.join('\n') ?? '',
});

const linesOf = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/** By the names of their fields. */
export const codingLabels = {
  projectDirectory: phrase('Project directory'),
  packages: phrase('Pi packages'),
  skills: phrase('Additional skill paths'),
  extensions: phrase('Additional extension paths'),
} as const;

/** What would be saved. It throws which field breaks which rule. */
export function codingOf({ enabled, projectDirectory, packages, skills, extensions }: CodingDraft) {
  // Switched off means null, whatever is still typed in the fields, so a faulty text there cannot
  // block saving.
  if (!enabled) return null;
  const { data, error } = PiCodingSchema.safeParse({
    projectDirectory,
    packages: linesOf(packages),
    skills: linesOf(skills),
    extensions: linesOf(extensions),
  });
  if (data) return data;
  // The first issue picks the field. For a fault in the second package the path begins with
  // 'packages', which is also the key of its label.
  const field = error.issues[0]?.path[0] as keyof typeof codingLabels;
  // One field can break several rules; the last of its issues gives the message.
  const fault = error.issues.findLast(({ path }) => path[0] === field);
  throw new FieldFault(field, `${t(codingLabels[field])}: ${fault?.message}`);
}
