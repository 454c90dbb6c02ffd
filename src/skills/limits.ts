const MAX_FILES = 128;
export const MAX_SKILL_BYTES = 4 * 2 ** 20;

export function refuseLargeSkill(bytes: number, files = 0): void {
  if (bytes > MAX_SKILL_BYTES || files > MAX_FILES) throw new Error('Skill exceeds 128 files or 4 MiB.');
}
