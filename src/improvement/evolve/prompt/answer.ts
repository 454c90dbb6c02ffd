import { isRecord, readJson } from '../../../contracts/json.js';
import type { HighProfileAnswer } from '../high-profile.js';

/** Reads the model's answer, also when it stands in a fence or between sentences. Undefined when there is none in it. */
export function parseHighProfileEvolveOutput(answer: string): HighProfileAnswer | undefined {
  const text = answer.trim();
  const candidates = [unfenced(text), text, text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)];
  for (const candidate of candidates) {
    const found = readJson(candidate);
    if (!isRecord(found) || typeof found.reviewSummary !== 'string') continue;
    const { reviewSummary, reviewOnly, updatedAgentsMd, writeSkills, deleteSkills } = found;
    const hasInstructions = typeof updatedAgentsMd === 'string' && updatedAgentsMd.trim() !== '';
    return {
      reviewSummary: reviewSummary.trim(),
      reviewOnly: Boolean(reviewOnly), // in doubt, nothing is changed
      updatedAgentsMd: hasInstructions ? updatedAgentsMd : null,
      ...(isRecord(writeSkills) && { writeSkills }),
      ...(Array.isArray(deleteSkills) && { deleteSkills: deleteSkills.filter((name) => typeof name === 'string') }),
    };
  }
  return undefined;
}

/** The text between the first backticks and the last, where it begins and ends with them. */
function unfenced(text: string): string {
  const isFenced = text.length >= 6 && text.startsWith('```') && text.endsWith('```');
  return isFenced ? text.slice(3, -3).replace(/^json/i, '').trim() : '';
}
