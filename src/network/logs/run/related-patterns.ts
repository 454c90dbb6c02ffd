import type { Related } from '../../../contracts/network/syslog-analysis.js';
import { compareTexts } from '../../../kernel/collation.js';
import type { SyslogCandidate } from '../analysis/candidates.js';
import type { CatalogEntry } from '../catalogue/listing.js';

const SHOWN = 4;
/** What a rule that the analysis found counts more than a word. */
const FOUND = 20;

type Form = Pick<SyslogCandidate, 'source' | 'app' | 'template' | 'relatedPatternIds'>;

/** The rules that share the most words with the candidate. Whoever proposes one of its own has to have seen them. */
export function relatedPatterns(candidate: Form, catalog: readonly CatalogEntry[]): Related {
  const asked = words(`${candidate.app} ${candidate.template}`);
  const scored = catalog
    .filter(({ source }) => source === candidate.source)
    .map((entry) => {
      const own = words([entry.id, entry.description, entry.example, ...entry.terms].join(' '));
      const common = [...asked].filter((word) => own.has(word)).length;
      return { entry, score: common + (candidate.relatedPatternIds.includes(entry.id) ? FOUND : 0) };
    })
    .filter(({ score }) => score > 0)
    .sort((left, right) => right.score - left.score || compareTexts(left.entry.id, right.entry.id));
  return {
    searched: catalog.length,
    eligible: scored.length,
    returned: Math.min(SHOWN, scored.length),
    complete: scored.length <= SHOWN,
    method: 'lexical overlap across full catalog in source dialect; ranking is not semantic proof of absence',
    patterns: scored.slice(0, SHOWN).map(({ entry: { id, eventType, description, example, fields } }) => ({
      id,
      eventType,
      description,
      example,
      fields: [...fields],
    })),
  };
}

const words = (text: string): Set<string> =>
  new Set(
    text
      .toLowerCase()
      .split(/[^a-z0-9]+/)
      .filter(({ length }) => length > 2),
  );
