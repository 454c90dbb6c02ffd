import { Braces, FileText, FolderOpen, type LucideIcon, SquareTerminal } from 'lucide-react';
import type { SkillCreationMethodSchema } from '../../../contracts/skills/skills.js';
import { phrase } from '../../shared/language/translate.js';

interface Described {
  /** Of the skill's name, as it is. */
  name: string;
  purpose: string;
}

interface CreationMethod {
  icon: LucideIcon;
  title: string;
  hint: string;
  /** The field for the source. Its placeholder is the same in every language. */
  source: string;
  placeholder: string;
  /** Examples for what the user can say of a skill that does not describe itself. */
  examples?: Described;
  /** The text itself can stand in place of what the source leads to. */
  takesText?: true;
}

/** What a skill can be made of, in the order shown. */
export const creationMethods: Readonly<Record<SkillCreationMethodSchema, CreationMethod>> = {
  folder: {
    icon: FolderOpen,
    title: phrase('1. From existing folder'),
    hint: phrase('Copy and validate a skill folder containing SKILL.md'),
    source: phrase('Skill URL or folder'),
    placeholder: '/path/to/skill-folder or https://…/SKILL.md',
  },
  cli: {
    icon: SquareTerminal,
    title: phrase('2. From CLI'),
    hint: phrase('Custom connection skill from CLI --help + optional credential + low-profile test'),
    source: phrase('CLI executable'),
    placeholder: 'gh, kubectl, aws, or /usr/local/bin/tool',
    examples: {
      name: 'use-gh',
      purpose: phrase('e.g. Access GitHub repos, issues, and PRs (or manage internal switches)'),
    },
  },
  document: {
    icon: FileText,
    title: phrase('3. From Document'),
    hint: phrase('Custom connection skill from manual/doc + optional credential + low-profile test'),
    source: phrase('Document file or URL'),
    placeholder: '/path/to/manual.md or https://…/manual.md',
    examples: {
      name: 'operations-manual',
      purpose: phrase('e.g. Troubleshoot core network router alarms and SOPs'),
    },
    takesText: true,
  },
  api: {
    icon: Braces,
    title: phrase('4. From API'),
    hint: phrase('Custom connection skill from OpenAPI/API spec + optional credential + low-profile test'),
    source: phrase('OpenAPI / API file or URL'),
    placeholder: '/path/to/openapi.json or https://…/openapi.json',
    examples: { name: 'openai-api', purpose: phrase('e.g. Query customer orders and billing REST API') },
    takesText: true,
  },
};

export const creationMethodIds = Object.keys(creationMethods) as SkillCreationMethodSchema[];
