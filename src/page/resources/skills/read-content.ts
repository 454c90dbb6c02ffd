import type { Bridge } from '../../shared/bridge.js';
import { pagesOf } from '../../shared/read-pages.js';

/** A file of one version of a skill. */
export interface SkillContent {
  id: string;
  version: string;
  path: string;
  /** All files of that version. */
  paths: string[];
  text: string;
}

/** The whole text, or none of it. */
export async function readContent(api: Bridge, id: string, version = '', path = 'SKILL.md'): Promise<SkillContent> {
  const content: SkillContent = { id, version, path, paths: [], text: '' };
  for await (const page of pagesOf(api, 'skills.library.read', { id, version, path, offset: 0 })) {
    content.text += page.content;
    content.paths = page.paths;
  }
  return content;
}
