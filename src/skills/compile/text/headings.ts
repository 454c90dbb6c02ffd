import { cutText } from '../../../kernel/text.js';
import { slugKey } from '../keys.js';

/** The text of a manual below one heading. */
export interface Passage {
  readonly family: string;
  familySummary: string;
  readonly subSlug: string;
  readonly title: string;
  readonly startOffset: number;
  readonly lines: string[];
}

/**
 * Cuts a text at its headings: the first two levels begin a family, the next two a passage of it. Nothing else of Markdown
 * is read, so a comment in a fenced shell script is a heading too.
 */
export function passagesOf(text: string): Passage[] {
  const passages: Passage[] = [];
  let family = { key: 'general', title: 'General Reference', summary: 'General reference and overview' };
  const begin = (subSlug: string, subTitle: string, startOffset: number): Passage => {
    const title = `${family.title} — ${subTitle}`;
    const passage = { family: family.key, familySummary: family.summary, subSlug, title, startOffset, lines: [] };
    passages.push(passage);
    return passage;
  };

  let offset = 0;
  for (const line of text.split('\n')) {
    const heading = headingOf(line);
    if (heading && heading.level <= 2) {
      family = { key: slugKey(heading.text, 'sec'), title: heading.text, summary: heading.text };
      begin('overview', 'Overview', offset);
    } else if (heading) {
      begin(slugKey(heading.text, 'sub'), heading.text, offset);
    }
    const passage = passages.at(-1) ?? begin('overview', 'Overview', offset);
    passage.lines.push(line);
    if (!heading && family.summary === family.title) {
      const words = line.trim();
      if (words.length > 15 && !/^[#|]/.test(words)) {
        family.summary = `${family.title}: ${cutText(words, { units: 65 })}`;
        passage.familySummary = family.summary;
      }
    }
    offset += line.length + 1;
  }
  return passages.filter(({ lines }) => lines.some((line) => line.trim()));
}

function headingOf(line: string): { level: number; text: string } | undefined {
  const level = /^#{1,4}(?=\s)/.exec(line)?.[0].length;
  const text = level && line.slice(level).trim();
  return text ? { level, text } : undefined;
}
