import { compareTexts } from '../../../kernel/collation.js';

const SKILL = /^skills\/([^/]+)\/SKILL\.md$/;
const DRAFT = /^skills\/_drafts\/([^/]*)\.md$/;

export type MemoryEntry = Readonly<Record<string, unknown>>;

/** An agent's texts while a review works on them. Nothing of it is on disk. */
export class InMemoryAgentWorkspace {
  #prompt = '';
  readonly #skills = new Map<string, string>();
  readonly #drafts = new Map<string, string>();
  readonly #memories = new Map<string, MemoryEntry[]>();
  readonly #others = new Map<string, string>();

  static fromAgentResources(resources: ReadonlyMap<string, string>): InMemoryAgentWorkspace {
    const workspace = new InMemoryAgentWorkspace();
    for (const [path, text] of resources) {
      const draft = DRAFT.exec(path)?.[1];
      const skill = SKILL.exec(path)?.[1];
      if (path === 'AGENTS.md') workspace.writePrompt(text);
      else if (draft !== undefined) workspace.writeDraft(draft, text);
      else if (skill !== undefined && skill !== '_drafts') workspace.writeSkill(skill, text);
      else workspace.#others.set(path, text);
    }
    return workspace;
  }

  /** Drafts and memories have no place in it, and neither have empty instructions. */
  toAgentResources(): Map<string, string> {
    const resources = new Map(this.#others);
    if (this.#prompt !== '') resources.set('AGENTS.md', this.#prompt);
    for (const [name, text] of this.#skills) resources.set(skillPath(name), text);
    return resources;
  }

  clone(): InMemoryAgentWorkspace {
    const copy = new InMemoryAgentWorkspace();
    copy.#prompt = this.#prompt;
    for (const [name, text] of this.#skills) copy.#skills.set(name, text);
    for (const [name, text] of this.#drafts) copy.#drafts.set(name, text);
    for (const [category, entries] of this.#memories) {
      copy.#memories.set(
        category,
        entries.map((entry) => ({ ...entry })),
      );
    }
    for (const [path, text] of this.#others) copy.#others.set(path, text);
    return copy;
  }

  readPrompt(): string {
    return this.#prompt;
  }

  writePrompt(text: string): void {
    this.#prompt = text;
  }

  listSkills(): { readonly name: string; readonly description: string; readonly path: string }[] {
    const names = [...this.#skills.keys()].sort(); // by code units, unlike the drafts
    return names.map((name) => ({
      name,
      description: parseSkillFrontmatterDescription(this.readSkill(name), name),
      path: skillPath(name),
    }));
  }

  /** Empty when there is no such skill. */
  readSkill(name: string): string {
    return this.#skills.get(name) ?? '';
  }

  writeSkill(name: string, text: string): void {
    this.#skills.set(name, text);
  }

  deleteSkill(name: string): void {
    this.#skills.delete(name);
  }

  listDrafts(): { readonly name: string; readonly content: string }[] {
    const drafts = [...this.#drafts].map(([name, content]) => ({ name, content }));
    return drafts.sort((left, right) => compareTexts(left.name, right.name));
  }

  writeDraft(name: string, text: string): void {
    this.#drafts.set(name, text);
  }

  addMemory(entry: MemoryEntry, category = 'episodic'): void {
    this.#memories.set(category, [...this.getCategoryMemories(category), { ...entry }]);
  }

  getMemoryCategories(): string[] {
    return [...this.#memories.keys()].sort();
  }

  getCategoryMemories(category: string): readonly MemoryEntry[] {
    return this.#memories.get(category) ?? [];
  }

  setCategoryMemories(category: string, entries: readonly MemoryEntry[]): void {
    this.#memories.set(category, [...entries]);
  }
}

const skillPath = (name: string): string => `skills/${name}/SKILL.md`;

/** What the text says of itself between its first two lines of hyphens, as it is written there: nobody reads it as YAML. */
export function parseSkillFrontmatterDescription(text: string, fallback: string): string {
  const [before, frontmatter, after] = text.split('---', 3);
  if (before !== '' || frontmatter === undefined || after === undefined) return fallback;
  const key = 'description:';
  const line = frontmatter
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line.startsWith(key));
  return line?.slice(key.length).trim() ?? fallback;
}
