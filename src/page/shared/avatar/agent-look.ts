const tones = ['slate', 'teal', 'violet', 'rose', 'orange', 'green'] as const;
type Tone = (typeof tones)[number];

/** The colour of an agent, on every screen and in every run: FNV-1a over the characters of its id. */
export function agentTone(id: string): Tone {
  let hash = 2_166_136_261;
  for (const character of id) hash = Math.imul(hash ^ (character.codePointAt(0) as number), 16_777_619);
  return tones[(hash >>> 0) % tones.length] as Tone;
}

/** A whole character that can be seen, never half of one. */
export const initialOf = (name: string): string => Array.from(name.replace(invisible, ''))[0]?.toUpperCase() ?? '?';

const invisible = /^[\s\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}]+/u;
